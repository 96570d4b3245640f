import NiceModal from '@ebay/nice-modal-react'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { ErrorBoundary } from '../../render/frame/error-boundary'
import { ThemeProvider } from '../../render/theme/theme-provider'
import { useI18nEffect } from '../screen/interface-language'
import { useShortcut } from '../shortcuts/use-shortcut'
import { Root } from './root'
import { useAppTheme } from './use-app-theme'

/** What holds for every screen: language, colours, type, keys and dialogs. */
export function RootRouteComponent() {
  useI18nEffect()
  useShortcut()
  const { scheme, direction } = useAppTheme()
  return (
    <ThemeProvider colorScheme={scheme} dir={direction} fontSize={useSettingsStore(settings => settings.fontSize)}>
      <NiceModal.Provider>
        <ErrorBoundary>
          <Root />
        </ErrorBoundary>
      </NiceModal.Provider>
    </ThemeProvider>
  )
}
