import { Anchor } from '@mantine/core'
import type { ReactNode } from 'react'
import { settingsNavigation } from '../../../platform/ui-state/settings-navigation'

/** Words of a notice that lead to the settings. They come from the text around the link. */
export function SettingsLink({ path, children }: { path?: string; children?: ReactNode }) {
  return (
    <Anchor inherit component="button" type="button" onClick={() => settingsNavigation.navigateToSettings(path)}>
      {children}
    </Anchor>
  )
}
