import { z } from 'zod'

const ColorSchema = z.string().regex(/^#[0-9a-f]{6}$/i)

const DEFAULT_COLORS = {
  light: {
    backgroundPrimary: '#ffffff',
    backgroundSecondary: '#f3f3f3',
    backgroundTertiary: '#dee2e6',
    brand: '#228be6',
  },
  dark: {
    backgroundPrimary: '#242424',
    backgroundSecondary: '#3b3b3b',
    backgroundTertiary: '#424242',
    brand: '#228be6',
  },
}

function colorSet(defaultBrand: string) {
  return z.object({
    backgroundPrimary: ColorSchema,
    backgroundSecondary: ColorSchema,
    backgroundTertiary: ColorSchema,
    brand: ColorSchema.default(defaultBrand),
  })
}

/** Colours of the interface for each mode. One bad colour gives the defaults, since half a palette is unreadable. */
export const InterfaceColorsSchema = z
  .object({ light: colorSet(DEFAULT_COLORS.light.brand), dark: colorSet(DEFAULT_COLORS.dark.brand) })
  .catch(getDefaultInterfaceColors)
export type InterfaceColors = z.infer<typeof InterfaceColorsSchema>
export type InterfaceColorMode = keyof InterfaceColors

export const InterfaceColorPresetSchema = z.object({
  id: z.string(),
  label: z.string(),
  colors: InterfaceColorsSchema,
})
export type InterfaceColorPreset = z.infer<typeof InterfaceColorPresetSchema>

/** Listed before the user's own. */
export const INTERFACE_COLOR_PRESETS: readonly InterfaceColorPreset[] = [
  { id: 'default', label: 'Default', colors: getDefaultInterfaceColors() },
  {
    id: 'claude-classic',
    label: 'Claude Classic',
    colors: {
      light: {
        backgroundPrimary: '#f7f6f2',
        backgroundSecondary: '#eeede7',
        backgroundTertiary: '#e2e1db',
        brand: '#d97757',
      },
      dark: {
        backgroundPrimary: '#262624',
        backgroundSecondary: '#333330',
        backgroundTertiary: '#41413d',
        brand: '#e89173',
      },
    },
  },
  {
    id: 'mist-blue',
    label: 'Mist Blue',
    colors: {
      light: {
        backgroundPrimary: '#f6f8fa',
        backgroundSecondary: '#eaf0f5',
        backgroundTertiary: '#d9e3ec',
        brand: '#5784aa',
      },
      dark: {
        backgroundPrimary: '#1c252e',
        backgroundSecondary: '#253240',
        backgroundTertiary: '#324252',
        brand: '#7fb3dd',
      },
    },
  },
]

export function getDefaultInterfaceColors(): InterfaceColors {
  return { light: { ...DEFAULT_COLORS.light }, dark: { ...DEFAULT_COLORS.dark } }
}

/** White text and marks stand on the brand colour, so it can't be white. */
export function isInterfaceBrandColorAllowed(color: string): boolean {
  return color.toLowerCase() !== '#ffffff'
}

export function resolveInterfaceBrandColor(color: string, mode: InterfaceColorMode): string {
  return isInterfaceBrandColorAllowed(color) ? color : DEFAULT_COLORS[mode].brand
}

export function resolveInterfaceBrandColors(colors: InterfaceColors): InterfaceColors {
  return {
    light: { ...colors.light, brand: resolveInterfaceBrandColor(colors.light.brand, 'light') },
    dark: { ...colors.dark, brand: resolveInterfaceBrandColor(colors.dark.brand, 'dark') },
  }
}

/** Appends the opacity, 0 to 1, to a colour of six digits. */
export function withColorOpacity(color: string, opacity: number): string {
  const alpha = Math.round(Math.min(1, Math.max(0, opacity)) * 255)
  return color + alpha.toString(16).padStart(2, '0')
}
