/**
 * Hands the component kit the program's scale and colours. The colours themselves, and when to use which, stand in
 * `ui/styles/tokens.css`; how single parts of the kit look stands in `ui/styles/kit.css`.
 */
import {
  type CSSVariablesResolver,
  createTheme,
  defaultVariantColorsResolver,
  type MantineColorsTuple,
  type MantineThemeOverride,
  rem,
  type VariantColorsResolver,
} from '@mantine/core'
import { translate } from '../../../locales/translate'
import { layers } from './layers'

const palettes = ['brand', 'gray', 'success', 'error', 'warning', 'primary', 'secondary', 'tertiary'] as const
type Palette = (typeof palettes)[number]

export function createUiKitTheme(scale = 1): MantineThemeOverride {
  const overlay = { color: 'var(--parlane-background-mask-overlay)', backgroundOpacity: 1 }
  return createTheme({
    scale,
    colors: Object.fromEntries(palettes.map(palette => [`parlane-${palette}`, tenTimes(tint(palette))])),
    primaryColor: 'parlane-brand',
    variantColorResolver: colorsOfVariant,
    respectReducedMotion: true,
    cursorType: 'pointer',

    breakpoints: { xs: '0em', sm: '40em', md: '56.25em', lg: '75em', xl: '96em' },
    fontFamily: 'var(--parlane-font)',
    fontFamilyMonospace: 'var(--parlane-font-mono)',
    fontSizes: sizes({ xxs: 0.625, xs: 0.75, sm: 0.875, md: 1, lg: 1.125, xl: 1.25 }),
    lineHeights: {
      xxs: '1.3',
      xs: '1.3333333333',
      sm: '1.4285714286',
      md: '1.5',
      lg: '1.5555555556',
      xl: '1.6',
    },
    headings: {
      fontFamily: 'var(--parlane-font)',
      fontWeight: 'Bold',
      sizes: {
        h1: { fontSize: size(2.5), lineHeight: '1.2' },
        h2: { fontSize: size(2), lineHeight: '1.25' },
        h3: { fontSize: size(1.5), lineHeight: '1.3333333333' },
        h4: { fontSize: size(1.125), lineHeight: '1.3333333333' },
        h5: { fontSize: size(1), lineHeight: '1.25' },
        h6: { fontSize: size(0.75), lineHeight: '1.3333333333' },
      },
    },
    radius: sizes({ xs: 0.125, sm: 0.25, md: 0.5, lg: 1, xl: 1.5, xxl: 2 }),
    defaultRadius: 'lg',
    spacing: sizes({ '3xs': 0.125, xxs: 0.25, xs: 0.5, sm: 0.75, md: 1, lg: 1.25, xl: 1.5, xxl: 2 }),
    shadows: {
      xs: 'var(--parlane-shadow-sm)',
      sm: 'var(--parlane-shadow-sm)',
      md: 'var(--parlane-shadow-md)',
      lg: 'var(--parlane-shadow-lg)',
      xl: 'var(--parlane-shadow-lg)',
    },

    components: {
      Text: { defaultProps: { size: 'sm', c: 'parlane-primary' } },
      Title: { defaultProps: { c: 'parlane-primary' } },
      Anchor: { defaultProps: { c: 'parlane-brand', underline: 'always' } },
      Button: { defaultProps: { color: 'parlane-brand', size: 'sm' } },
      ActionIcon: { defaultProps: { color: 'parlane-secondary', variant: 'subtle', radius: 'md' } },
      TextInput: { defaultProps: { size: 'sm' } },
      PasswordInput: { defaultProps: { size: 'sm' } },
      NumberInput: { defaultProps: { size: 'sm' } },
      Textarea: { defaultProps: { size: 'sm' } },
      Select: { defaultProps: { size: 'sm', allowDeselect: false } },
      NativeSelect: { defaultProps: { size: 'sm' } },
      Switch: { defaultProps: { size: 'sm', withThumbIndicator: false } },
      Badge: { defaultProps: { variant: 'light' } },
      Notification: { defaultProps: { withBorder: true } },
      Checkbox: { defaultProps: { size: 'sm', radius: 'sm' } },
      // A function, so that the label is in the language of the moment.
      CloseButton: { defaultProps: () => ({ 'aria-label': translate('Close') }) },
      Modal: {
        defaultProps: {
          zIndex: layers.dialog,
          centered: true,
          overlayProps: overlay,
          transitionProps: { transition: 'pop', duration: 160 },
        },
      },
      ModalRoot: { defaultProps: { zIndex: layers.dialog } },
      // A <header> in a dialog counts as one more header of the page.
      ModalHeader: { defaultProps: { role: 'none' } },
      DrawerHeader: { defaultProps: { role: 'none' } },
      Drawer: { defaultProps: { zIndex: layers.dialog, overlayProps: overlay } },
      DrawerRoot: { defaultProps: { zIndex: layers.dialog } },
      Combobox: { defaultProps: { shadow: 'md', zIndex: layers.list } },
      Avatar: { defaultProps: { color: 'parlane-secondary' } },
      Popover: { defaultProps: { zIndex: layers.popover, shadow: 'md' } },
      // The kit's hidden place for the first focus is no allowed child of a menu; without it the menu has the focus.
      Menu: { defaultProps: { zIndex: layers.popover, shadow: 'md', withInitialFocusPlaceholder: false } },
      Tooltip: { defaultProps: { zIndex: layers.tooltip, openDelay: 300, radius: 'md' } },
    },
  })
}

/** The kit sets its own tones for each scheme, which would win over variables set for both at once. */
export const kitVariables: CSSVariablesResolver = () => ({ variables: {}, light: kitTones(), dark: kitTones() })

/**
 * The kit derives pale, hover and text tones from the shades of a palette. Ours have one shade, so they are named here.
 * They follow the colours of whatever element they are set for.
 */
export function kitTones(): Record<string, string> {
  return {
    ...Object.fromEntries(palettes.flatMap(tonesOfPalette)),
    '--mantine-color-text': 'var(--parlane-tint-primary)',
    '--mantine-color-bright': 'var(--parlane-tint-primary)',
    '--mantine-color-body': 'var(--parlane-background-primary)',
    '--mantine-color-dimmed': 'var(--parlane-tint-tertiary)',
    '--mantine-color-placeholder': 'var(--parlane-tint-tertiary)',
    '--mantine-color-anchor': 'var(--parlane-tint-brand)',
    '--mantine-color-error': 'var(--parlane-tint-error)',
    '--mantine-color-success': 'var(--parlane-tint-success)',
    '--mantine-color-default': 'transparent',
    '--mantine-color-default-hover': 'var(--parlane-background-hover)',
    '--mantine-color-default-color': 'var(--parlane-tint-primary)',
    '--mantine-color-default-border': 'var(--parlane-line-button)',
    '--mantine-color-disabled': 'var(--parlane-background-hover)',
    '--mantine-color-disabled-color': 'var(--parlane-tint-tertiary)',
    '--mantine-color-disabled-border': 'var(--parlane-line)',
    ...neutrals('gray', [3, 5, 9, 14, 22, 45, 62, 72, 86, 94]),
    ...neutrals('dark', [88, 76, 62, 44, 22, 12, 5, 0, 0, 0]),
  }
}

const tint = (palette: Palette) => `var(--parlane-tint-${palette})`
const size = (rems: number) => rem(rems * 16)

function sizes<Step extends string>(steps: Record<Step, number>): Record<Step, string> {
  return Object.fromEntries(Object.entries<number>(steps).map(([step, rems]) => [step, size(rems)])) as Record<
    Step,
    string
  >
}

function tenTimes(color: string): MantineColorsTuple {
  return [color, color, color, color, color, color, color, color, color, color]
}

/** Colours with a surface of their own; the others are text colours that can fill a surface in an exception. */
const filled = new Set<Palette>(['brand', 'success', 'warning', 'error'])
const fillOf = (palette: Palette) => (filled.has(palette) ? `var(--parlane-fill-${palette})` : tint(palette))
const textOnFill = (palette: Palette) =>
  filled.has(palette) ? `var(--parlane-on-${palette})` : 'var(--parlane-background-primary)'

function tonesOfPalette(palette: Palette): [string, string][] {
  const name = `--mantine-color-parlane-${palette}`
  const pale = (percent: number) => `color-mix(in srgb, ${fillOf(palette)} ${percent}%, transparent)`
  return [
    [`${name}-text`, tint(palette)],
    [`${name}-filled`, fillOf(palette)],
    [`${name}-filled-hover`, `color-mix(in srgb, ${fillOf(palette)} 90%, black)`],
    [`${name}-light`, pale(11)],
    [`${name}-light-hover`, pale(17)],
    [`${name}-light-color`, tint(palette)],
    [`${name}-outline`, tint(palette)],
    [`${name}-outline-hover`, pale(7)],
  ]
}

/** The kit's own greys become steps between the page and its text, so they follow the colours people choose. */
function neutrals(name: 'gray' | 'dark', percents: number[]): Record<string, string> {
  return Object.fromEntries(
    percents.map((percent, shade) => [
      `--mantine-color-${name}-${shade}`,
      `color-mix(in srgb, var(--parlane-tint-primary) ${percent}%, var(--parlane-background-primary))`,
    ]),
  )
}

/** The kit writes white on every filled surface; ours know which text they carry. */
const colorsOfVariant: VariantColorsResolver = input => {
  const colors = defaultVariantColorsResolver(input)
  const palette = palettes.find(name => input.color === `parlane-${name}`)
  if (input.variant !== 'filled' || !palette) return colors
  return { ...colors, color: textOnFill(palette) }
}
