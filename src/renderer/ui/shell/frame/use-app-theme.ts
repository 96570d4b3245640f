/*
 * Brings the chosen theme and colours to the document and returns the design for the theme
 * provider. The theme is switched first; the mode that results is read from the UI store and picks
 * the set of colours. These go to the document element as custom properties, and a style sheet for
 * the texts is added where the backgrounds call for it. The work on the document is done in layout
 * effects, in the order in which they stand.
 */
import { useLayoutEffect, useMemo } from 'react'
import {
  getDefaultInterfaceColors,
  type InterfaceColorMode,
  type InterfaceColors,
} from '../../../../shared/settings/interface-colors'
import { platform } from '../../../platform/desktop/platform'
import { useLanguage, useSettingsStore, useTheme } from '../../../platform/settings/current-settings'
import { switchTheme } from '../../../platform/ui-state/switch-theme'
import { useUIStore } from '../../../platform/ui-state/ui-store'
import { getReadableTexts, getScheme } from '../../render/theme/readable-texts'
import { getThemeDesign } from '../../render/theme/theme-design'

/** Keeps the document in the colours that people chose, before each picture is drawn. */
export function useAppTheme() {
  const theme = useTheme()
  // Follows the system while this theme holds. What the platform returns ends the subscription, so
  // a listener with the former theme doesn't stay behind.
  useLayoutEffect(() => {
    void switchTheme(theme)
    return platform.onSystemThemeChange(() => void switchTheme(theme))
  }, [theme])

  const mode = useUIStore(ui => ui.realTheme)
  const language = useLanguage()
  const chosenColors = useSettingsStore(settings => settings.interfaceColors)
  // Without chosen colours the defaults apply. The memo keeps the same object between drawings, on
  // which the effects below depend.
  const colors = useMemo(() => (chosenColors ?? getDefaultInterfaceColors())[mode], [chosenColors, mode])
  // Judged by the background itself and not by the mode, since people can choose any colour for
  // either.
  const scheme = getScheme(colors.backgroundPrimary)
  // The scheme is spread in last, so it wins over one that the design may bring along.
  const design = useMemo(
    () => ({ ...getThemeDesign(mode, language, colors.brand), scheme }),
    [mode, language, colors, scheme],
  )

  useLayoutEffect(() => {
    const { style } = document.documentElement
    style.setProperty('--parlane-background-primary', colors.backgroundPrimary)
    style.setProperty('--parlane-background-secondary', colors.backgroundSecondary)
    style.setProperty('--parlane-background-tertiary', colors.backgroundTertiary)
    style.setProperty('--parlane-brand', design.brand)
  }, [colors, design])
  useReadableTexts(colors, design.brand)
  return design
}

/** Backgrounds on which the theme's texts can't be read get texts of their own. */
function useReadableTexts(colors: InterfaceColors[InterfaceColorMode], brand: string): void {
  useLayoutEffect(() => {
    // Computed styles give the signal colours as they now stand in the document, after the effect
    // above has set its properties.
    const theme = getComputedStyle(document.documentElement)
    const readSignal = (name: string) => theme.getPropertyValue(`--parlane-fill-${name}`)
    const signals = { success: readSignal('success'), warning: readSignal('warning'), error: readSignal('error') }
    const texts = getReadableTexts({ ...colors, brand }, signals)
    if (!texts) return undefined
    // Each run has a sheet of its own, removed before the next run and on unmounting, so old rules
    // don't pile up.
    const sheet = document.head.appendChild(document.createElement('style'))
    sheet.textContent = texts
    return () => sheet.remove()
  }, [colors, brand])
}
