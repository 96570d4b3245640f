import NiceModal from '@ebay/nice-modal-react'
import { useEffect } from 'react'
import { platform } from '../../../platform/desktop/platform'
import { useLanguage, useSettingsStore, useTheme } from '../../../platform/settings/current-settings'
import { switchTheme } from '../../../platform/ui-state/switch-theme'
import { useUIStore } from '../../../platform/ui-state/ui-store'
import { ThemeProvider } from '../../render/theme/theme-provider'
import { useI18nEffect } from '../screen/interface-language'
import { useShortcut } from '../shortcuts/use-shortcut'
import { Root } from './root'

/** What holds for every screen: language, colours, type, keys and dialogs. */
export function RootRouteComponent() {
  const theme = useTheme()
  useI18nEffect()
  useShortcut()
  useEffect(() => {
    void switchTheme(theme)
    return platform.onSystemThemeChange(() => void switchTheme(theme))
  }, [theme])
  return (
    <ThemeProvider
      colorScheme={useUIStore(ui => ui.realTheme)}
      dir={useLanguage() === 'ar' ? 'rtl' : 'ltr'}
      fontSize={useSettingsStore(settings => settings.fontSize)}
    >
      <NiceModal.Provider>
        <Root />
      </NiceModal.Provider>
    </ThemeProvider>
  )
}
