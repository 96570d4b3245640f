import { Anchor } from '@mantine/core'
import type { ReactNode } from 'react'
import { settingsNavigation } from '../../../platform/ui-state/settings-navigation'

interface SettingsLinkProps {
  path?: string
  onLeave?: () => void
  children?: ReactNode
}

/** Words of a notice that lead to the settings. They come from the text around the link. */
export function SettingsLink({ path, onLeave, children }: SettingsLinkProps) {
  const leave = () => {
    onLeave?.()
    settingsNavigation.navigateToSettings(path)
  }
  return (
    <Anchor inherit component="button" type="button" onClick={leave}>
      {children}
    </Anchor>
  )
}
