import { useLayoutEffect, useMemo } from 'react'
import { getDefaultInterfaceColors } from '../../../../shared/settings/interface-colors'
import { platform } from '../../../platform/desktop/platform'
import { useLanguage, useSettingsStore, useTheme } from '../../../platform/settings/current-settings'
import { switchTheme } from '../../../platform/ui-state/switch-theme'
import { useUIStore } from '../../../platform/ui-state/ui-store'
import { getThemeDesign } from '../../render/theme/theme-design'

/** Keeps the document in the colours that people chose, before each picture is drawn. */
export function useAppTheme() {
  const theme = useTheme()
  useLayoutEffect(() => {
    void switchTheme(theme)
    return platform.onSystemThemeChange(() => void switchTheme(theme))
  }, [theme])

  const mode = useUIStore(ui => ui.realTheme)
  const language = useLanguage()
  const chosenColors = useSettingsStore(settings => settings.interfaceColors)
  const colors = useMemo(() => (chosenColors ?? getDefaultInterfaceColors())[mode], [chosenColors, mode])
  const design = useMemo(() => getThemeDesign(mode, language, colors.brand), [mode, language, colors])

  useLayoutEffect(() => {
    const { style } = document.documentElement
    style.setProperty('--parlane-background-primary', colors.backgroundPrimary)
    style.setProperty('--parlane-background-secondary', colors.backgroundSecondary)
    style.setProperty('--parlane-background-tertiary', colors.backgroundTertiary)
    style.setProperty('--parlane-brand', design.brand)
  }, [colors, design])
  return design
}
