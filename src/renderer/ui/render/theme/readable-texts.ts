// Texts that can be read on whatever backgrounds people choose. The theme's own texts are made for light pages or for
// dark ones; any other background gets texts, lines and hints of colour from here, and is a small theme of its own.
import type { InterfaceColorMode, InterfaceColors } from '../../../../shared/settings/interface-colors'
import {
  BLACK,
  getContrast,
  getLuminance,
  getStrongestText,
  paintOver,
  type Rgb,
  toHex,
  toRgb,
  WHITE,
} from './contrast'
import { kitTones } from './theme'

type Palette = InterfaceColors[InterfaceColorMode]
/** The strong surfaces that say how something went. Pale ones, and texts, take their colour from them. */
export type Signals = Readonly<Record<'success' | 'warning' | 'error', string>>

/** What lies on the two backgrounds beside the page's. The sidebar does so on a light page only. */
const SURFACES = {
  backgroundSecondary: [
    '.bg-background-secondary',
    '.message[data-layout="bubble"]:not([data-side="end"], [data-failed]) .message-body',
    '.message[data-layout="left"]:not([data-message-role="assistant"]) .message-body',
    '.diagram-button',
    '.mantine-SegmentedControl-root',
  ],
  backgroundTertiary: ['.bg-background-tertiary', '.avatar:not([data-role="assistant"])'],
} as const

/** The highlighter's colours are made for these. */
const CODE = { light: '#fafafa', dark: '#282c34' }

/** Whether texts are dark or light follows the page, not what people call its mode. */
export function getScheme(page: string): 'light' | 'dark' {
  return getStrongestText(toRgb(page)) === BLACK ? 'light' : 'dark'
}

/** A style sheet for the backgrounds on which the theme's texts can't be read; empty where all is well. */
export function getReadableTexts(colors: Palette, signals: Signals): string {
  const scheme = getScheme(colors.backgroundPrimary)
  const isPageReadable = carriesTexts(colors.backgroundPrimary, scheme)
  const names = (['backgroundSecondary', 'backgroundTertiary'] as const).filter(
    name => !isPageReadable || !carriesTexts(colors[name], scheme),
  )
  if (!names.length) return ''
  const rules = names.map(name => {
    const sidebar = name === 'backgroundSecondary' && scheme === 'light' ? ['.sidebar'] : []
    return makeTheme([...SURFACES[name], ...sidebar], colors[name], colors.brand, signals)
  })
  rules.push(makeTheme(['.code-block:not([data-scheme])'], CODE[scheme], colors.brand, signals))
  if (!isPageReadable) {
    const page = colors.backgroundPrimary
    rules.unshift(
      write(':root:root:root', [
        ...getTexts(page, colors.brand, signals),
        ['--parlane-background-raised', page],
        ...(scheme === 'dark' ? [['--parlane-background-frame', page] as const] : []),
      ]),
    )
  }
  return rules.join('\n')
}

/** For elements with this background: all that lies in them has it, too, and texts that can be read on it. */
function makeTheme(selectors: readonly string[], background: string, brand: string, signals: Signals): string {
  const selector = `:is(${selectors.join()})`
  const backgrounds = ['primary', 'secondary', 'tertiary', 'frame', 'raised'].map(
    name => [`--parlane-background-${name}`, background] as const,
  )
  // An element that names a colour for its text keeps it.
  return `${write(selector, [...getTexts(background, brand, signals), ...backgrounds, ...Object.entries(kitTones())])}
    @layer base { ${selector} { color: var(--parlane-tint-primary) } }`
}

/** How much of a picture may show through the page, whatever is on it, so that texts can still be read: 0 to 1. */
export function getPictureShare(page: string): number {
  const background = toRgb(page)
  const strongest = getStrongestText(background)
  const scheme = getScheme(page)
  if (!carriesTexts(page, scheme)) return hasRoom(background) ? SHADE : 0
  // The worst picture is as dark as the texts, or as light.
  const isReadable = (share: number) => {
    const luminance = getLuminance(paintOver(background, strongest, share))
    return scheme === 'light' ? luminance >= 0.66 : luminance <= 0.071
  }
  return [0.18, 0.16, 0.14, 0.12, 0.1, 0.08, 0.06, 0.04, 0.02].find(isReadable) ?? 0
}

/** With what lies between the two: the row under the pointer, a pale surface. */
function carriesTexts(background: string, scheme: 'light' | 'dark'): boolean {
  const color = toRgb(background)
  if (scheme === 'dark') return getLuminance(color) <= 0.056
  return getLuminance(color) >= 0.73 && Math.min(...color) >= 0xd0 // red can't be read on a strong green
}

/** How far a row under the pointer, or a pale surface, may come towards the colour of the text. */
const SHADE = 0.14
const hasRoom = (background: Rgb) => {
  const strongest = getStrongestText(background)
  return getContrast(paintOver(background, strongest, SHADE), strongest) >= 5
}

type Declaration = readonly [name: string, value: string]

function getTexts(color: string, brand: string, signals: Signals): Declaration[] {
  const background = toRgb(color)
  const strongest = getStrongestText(background)
  // Where hardly anything can be read, a row under the pointer goes away from the text's colour, not towards it.
  const isRoomy = hasRoom(background)
  const below = isRoomy ? paintOver(background, strongest, SHADE) : background
  const shade = isRoomy ? strongest : strongest === BLACK ? WHITE : BLACK

  const isReadable = (text: Rgb, contrast = 4.6) => getContrast(text, below) >= contrast
  /** As much of the colour as can be read. */
  const tint = (base: Rgb, contrast?: number) => {
    const shares = Array.from({ length: 20 }, (_, index) => index / 20)
    const share = shares.find(share => isReadable(paintOver(base, strongest, share), contrast)) ?? 1
    return toHex(paintOver(base, strongest, share))
  }
  const veil = (base: Rgb, opacity: number) => `rgb(${base.map(Math.round).join(' ')} / ${opacity})`
  const line = [0.4, 0.5, 0.6, 0.7, 0.8].find(
    opacity => getContrast(paintOver(background, strongest, opacity), background) >= 3.1,
  )
  const signal = (name: string, base: Rgb): Declaration[] => [
    [`--parlane-tint-${name}`, tint(base)],
    [`--parlane-wash-${name}`, isRoomy ? veil(base, 0.12) : veil(shade, 0.12)],
  ]
  const quiet = tint(background, 6)
  return [
    ['color-scheme', strongest === BLACK ? 'light' : 'dark'],
    ['--parlane-tint-primary', tint(background, 14)],
    ['--parlane-tint-secondary', tint(background, 8)],
    ['--parlane-tint-tertiary', quiet],
    ['--parlane-tint-gray', quiet],
    ...signal('brand', toRgb(brand)),
    ...Object.entries(signals).flatMap(([name, base]) => signal(name, toRgb(base))),
    ['--parlane-background-hover', veil(shade, isRoomy ? 0.06 : 0.12)],
    ['--parlane-background-selected', veil(shade, isRoomy ? 0.12 : 0.2)],
    ['--parlane-line', veil(strongest, 0.15)],
    ['--parlane-line-button', veil(strongest, 0.3)],
    ['--parlane-line-control', veil(strongest, line ?? 0.9)],
    ['--parlane-focus-ring', `0 0 0 2px ${color}, 0 0 0 4px var(--parlane-tint-brand)`],
  ]
}

const write = (selector: string, declarations: readonly Declaration[]) =>
  `${selector} { ${declarations.map(([name, value]) => `${name}: ${value}`).join('; ')} }`
