/*
 * Wraps the whole program in two error boundaries, with the theme and the dialog provider between
 * them. A failure in the root goes to the inner one, which leaves theme and dialogs standing. A
 * failure in the hooks or providers goes to the outer one, whose fallback has to bring its own
 * theme, since the program's is gone by then. It therefore takes colours and direction from
 * sources that need none of the program's hooks.
 */
import NiceModal from '@ebay/nice-modal-react'
import { translationInstance } from '../../../locales/i18n'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { readInitialTheme } from '../../../platform/ui-state/initial-theme'
import { DefaultErrorFallback } from '../../render/frame/default-error-fallback'
import { ErrorBoundary, type ErrorFallbackProps } from '../../render/frame/error-boundary'
import { WindowControls } from '../../render/frame/window-controls'
import { ThemeProvider } from '../../render/theme/theme-provider'
import { useI18nEffect } from '../screen/interface-language'
import { useShortcut } from '../shortcuts/use-shortcut'
import { Root } from './root'
import { useAppTheme } from './use-app-theme'

export const RootRouteComponent = () => (
  <ErrorBoundary name="program" fallback={FailedProgram}>
    <Program />
  </ErrorBoundary>
)

/** What holds for every screen: language, colours, type, keys and dialogs. */
function Program() {
  // Called here, inside the outer boundary but above the inner one, so an error thrown while these
  // hooks run replaces the whole picture.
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

/** In the place of all that is drawn, dialogs and the title bar included. */
const FailedProgram = (failure: ErrorFallbackProps) => (
  <ThemeProvider colorScheme={readInitialTheme()} dir={translationInstance.dir()}>
    <header data-titlebar className="absolute inset-x-0 top-0 flex h-12 items-center justify-end pe-2">
      <WindowControls />
    </header>
    <DefaultErrorFallback {...failure} />
  </ThemeProvider>
)
