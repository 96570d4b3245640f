import {
  getDefaultInterfaceColors,
  type InterfaceColorMode,
  resolveInterfaceBrandColor,
} from '../../../../shared/settings/interface-colors'
import type { Language } from '../../../../shared/settings/languages'

/** What mode, language and brand colour decide, for code that can't ask the style sheet. */
export function getThemeDesign(
  mode: InterfaceColorMode,
  language: Language,
  brand = getDefaultInterfaceColors()[mode].brand,
) {
  return {
    mode,
    brand: resolveInterfaceBrandColor(brand, mode),
    direction: language === 'ar' ? 'rtl' : 'ltr',
    /** The smallest width of each class of windows, in pixels. */
    breakpoints: { xs: 0, sm: 640, md: 900, lg: 1200, xl: 1536 },
  } as const
}
