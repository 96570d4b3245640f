import { useIsSmallScreen } from '../../theme/screen-size'
import type { ActionMenuProps } from './action-menu-items'
import { ContextualActionMenu } from './contextual-action-menu'
import { DesktopActionMenu } from './desktop-action-menu'
import { MobileActionMenu } from './mobile-action-menu'

/** The one menu for what can be done with an item: a drop-down, on a small screen a sheet from below. */
export function ActionMenu({
  type = 'auto',
  ...props
}: ActionMenuProps & { type?: 'auto' | 'desktop' | 'mobile' | 'contextual' }) {
  const small = useIsSmallScreen()
  if (type === 'contextual') return <ContextualActionMenu {...props} />
  if (type === 'mobile' || (type === 'auto' && small)) return <MobileActionMenu {...props} />
  return <DesktopActionMenu {...props} />
}
