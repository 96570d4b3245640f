import { Menu, Popover } from '@mantine/core'
import { useTranslate } from '../../../../locales/translate'
import { useCloseUnderDialogs } from '../open-dialogs'
import { type ActionMenuProps, doubleCheckOf } from './action-menu-items'
import { DoubleCheckEntry, type EntryProps, keepInside, MenuEntries, PlainEntry } from './menu-entries'
import { useMenuAction } from './use-menu-action'

interface ContextualActionMenuProps extends ActionMenuProps {
  offset?: number
  /** False draws it where it stands in the page, so that it is cut off and moves with what holds it. */
  withinPortal?: boolean
}

/** What the menu stands at is no button for it, and must not be announced as one. */
const placeOnly = { withRoles: false }

/** Opened and closed by its owner alone: a click on what it belongs to means something else. */
export function ContextualActionMenu({
  children,
  items,
  title,
  opened = false,
  onChange = () => {},
  position = 'right-start',
  offset = 6,
  withinPortal = true,
  contentTestId,
}: ContextualActionMenuProps) {
  const t = useTranslate()
  const close = () => onChange(false)
  useCloseUnderDialogs(opened, close)
  return (
    <Menu
      {...placeOnly}
      opened={opened}
      onChange={onChange}
      position={position}
      offset={offset}
      withinPortal={withinPortal}
    >
      <Popover.Target>{children}</Popover.Target>
      <Menu.Dropdown miw={156} aria-label={title ?? t('More')} data-testid={contentTestId} {...keepInside}>
        {title && (
          <Menu.Label dir="auto" className="max-w-64 truncate">
            {title}
          </Menu.Label>
        )}
        <MenuEntries items={items} close={close} Plain={PlainMenuItem} DoubleCheck={ContextualDoubleCheckMenuItem} />
      </Menu.Dropdown>
    </Menu>
  )
}

function PlainMenuItem({ item, close }: EntryProps) {
  const { running, run } = useMenuAction(item)
  return <PlainEntry item={item} disabled={item.disabled || running} onClick={event => run(event).then(close)} />
}

export function ContextualDoubleCheckMenuItem(props: EntryProps) {
  const check = doubleCheckOf(props.item)
  return <DoubleCheckEntry {...props} color={check?.color ?? props.item.color} patience={check?.timeout} />
}
