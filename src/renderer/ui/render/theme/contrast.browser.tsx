/*
 * Measures in a real browser whether the interface's texts stand out enough from what lies under
 * them, for the preset colours, for many brand colours and for many backgrounds. Each test sets
 * the theme and puts colours on the document's element with `choose`; `findUnreadable` then reads
 * the resulting variables through a probe element, paints them on one pixel and compares the
 * contrast. It returns a description of each pair that falls short, so a test expects an empty
 * list. The order matters: colours have to be chosen before they are read.
 */
import { expect, onTestFinished, test } from 'vitest'
import { INTERFACE_COLOR_PRESETS } from '../../../../shared/settings/interface-colors'
import { toHex } from './contrast'
import { getReadableTexts, getScheme } from './readable-texts'
import { showOnPage } from './test-page'

const tints = ['primary', 'secondary', 'tertiary', 'gray', 'brand', 'success', 'warning', 'error']
const allBackgrounds = ['primary', 'secondary', 'tertiary', 'frame', 'raised'].map(name => `background-${name}`)
const filled = ['brand', 'success', 'warning', 'error']

const signals = { success: '#237a3b', warning: '#9c560e', error: '#c92f2b' }

/**
 * A single pixel shared by all measurements, read back after each painting; the option tells the
 * browser to expect that.
 */
const canvas = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })

/** How a colour really comes out, with what lies under it. */
function paint(layers: readonly string[]): number[] {
  if (!canvas) throw new Error('No canvas')
  // Layers go from the bottom up and the pixel isn't cleared first, so the lowest has to be
  // opaque, or the colour of the previous call would shine through.
  for (const layer of layers) {
    canvas.fillStyle = layer
    canvas.fillRect(0, 0, 1, 1)
  }
  return [...canvas.getImageData(0, 0, 1, 1).data.slice(0, 3)]
}

function contrast(a: readonly number[], b: readonly number[]): number {
  // Relative luminance as WCAG builds it: each channel is made linear, then weighted by how bright
  // it looks. White gives 1 and black 0.
  const luminance = (color: readonly number[]) => {
    const [r = 0, g = 0, b = 0] = color.map(part => {
      const value = part / 255
      return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
    })
    return 0.2126 * r + 0.7152 * g + 0.0722 * b
  }
  // Sorted so that the order of the arguments doesn't matter. Black and white give 1.05 / 0.05 =
  // 21, equal colours give 1.
  const [dark = 0, light = 0] = [luminance(a), luminance(b)].sort((x, y) => x - y)
  return (light + 0.05) / (dark + 0.05)
}

/** What the variables give an element right now. */
function readColors(parent: Element = document.body): (name: string) => string {
  // The probe inherits the variables that hold inside its parent, so the same name can give
  // another colour in another surface.
  const probe = parent.appendChild(document.createElement('i'))
  const known = new Map<string, string>()
  onTestFinished(() => probe.remove())
  // Remembers the first answer for each name. After a change of colours a new reader is needed,
  // which is why `findUnreadable` makes one on each call.
  return name => {
    const value = known.get(name)
    if (value) return value
    probe.style.color = `var(--parlane-${name})`
    known.set(name, getComputedStyle(probe).color)
    return known.get(name) ?? ''
  }
}

function findUnreadable(
  tints: readonly string[],
  filled: readonly string[],
  backgrounds = allBackgrounds,
  parent?: Element,
): string[] {
  const color = readColors(parent)
  const found: string[] = []
  const check = (text: string, ...under: string[]) => {
    // The text is painted over the same layers that it is compared with, so a translucent colour
    // counts as it is really seen.
    const below = under.map(color)
    const ratio = contrast(paint([...below, color(text)]), paint(below))
    // The minimum of WCAG's level AA: 4.5 for normal text, 3 for the lines of controls. A ratio of
    // 4.49 is a fault for a tint but not for a line.
    const needed = text.startsWith('line') ? 3 : 4.5
    if (ratio < needed) found.push(`${text} on ${under.join(' + ')}: ${ratio.toFixed(2)}`)
  }
  check('line-control', 'background-primary')
  for (const tint of tints) {
    for (const background of backgrounds) {
      check(`tint-${tint}`, background)
      check(`tint-${tint}`, background, 'background-hover')
    }
  }
  // On a selected background just the primary tint is checked, and not where the page is secondary
  // or tertiary.
  for (const background of backgrounds.filter(name => !/secondary|tertiary/.test(name)))
    check('tint-primary', background, 'background-selected')
  for (const name of filled) {
    check(`on-${name}`, `fill-${name}`)
    check(`tint-${name}`, 'background-primary', `wash-${name}`)
  }
  return found
}

/** As the settings do: on the document's element, for as long as the test runs. */
function choose(colors: Record<string, string>) {
  const names: Record<string, string> = {
    backgroundPrimary: 'background-primary',
    backgroundSecondary: 'background-secondary',
    backgroundTertiary: 'background-tertiary',
    brand: 'brand',
  }
  const { style } = document.documentElement
  // Set inline, which wins over ordinary rules of the style sheets. A later call in the same test
  // overwrites the values, and they are removed when it ends.
  for (const [key, value] of Object.entries(colors)) {
    style.setProperty(`--parlane-${names[key]}`, value)
    onTestFinished(() => void style.removeProperty(`--parlane-${names[key]}`))
  }
}

test.each(
  INTERFACE_COLOR_PRESETS.flatMap(preset =>
    (['light', 'dark'] as const).map(scheme => [preset.label, scheme, preset.colors[scheme]] as const),
  ),
)('every text of "%s" can be read on every background, %s', async (_, colorScheme, colors) => {
  showOnPage(<p>text</p>, { colorScheme })
  // The theme reaches the document's element some time after rendering; colours read earlier could
  // belong to the other scheme.
  await expect.poll(() => document.documentElement.dataset.theme).toBe(colorScheme)
  choose(colors)
  expect(findUnreadable(tints, filled)).toEqual([])
})

test.each(['light', 'dark'] as const)(
  'whatever brand colour people choose, its texts can be read, %s',
  async scheme => {
    showOnPage(<p>text</p>, { colorScheme: scheme })
    await expect.poll(() => document.documentElement.dataset.theme).toBe(scheme)
    const found = new Set<string>()
    // Twelve hues in five lightnesses make 60 brand colours. Faults are gathered with their hue
    // and lightness, so that one run names each of them.
    for (let hue = 0; hue < 360; hue += 30)
      for (const lightness of [5, 30, 50, 70, 90]) {
        choose({ brand: `hsl(${hue} 90% ${lightness}%)` })
        for (const fault of findUnreadable(['brand'], ['brand'])) found.add(`${hue} ${lightness} ${fault}`)
      }
    expect([...found]).toEqual([])
  },
)

/** A grey or a colour, and for the other two backgrounds what is most unlike it, and what lies between. */
const palettes = [
  ...Array.from({ length: 16 }, (_, step) => [step * 17, step * 17, step * 17] as const),
  ...[0, 60, 128, 200, 255].flatMap(part => [
    [255, part, 0] as const,
    [part, 0, 255] as const,
    [0, 255, part] as const,
  ]),
].map(page => ({
  backgroundPrimary: toHex(page),
  backgroundSecondary: toHex([255 - page[0], 255 - page[1], 255 - page[2]]),
  backgroundTertiary: toHex([128 - page[0] / 4, 128, 128 + page[2] / 4]),
}))

test.each(['#228be6', '#000000', '#fefefe', '#ffe000'])(
  'whatever backgrounds people choose, texts can be read on each, also beside the brand colour %s',
  brand => {
    // Elements with a background of their own. The probe is placed inside them later, so rules
    // that change the variables there are measured too.
    const surfaces = ['secondary', 'tertiary'].map(name => {
      const surface = document.body.appendChild(document.createElement('div'))
      surface.className = `bg-background-${name}`
      onTestFinished(() => surface.remove())
      return surface
    })
    const sheet = document.head.appendChild(document.createElement('style'))
    onTestFinished(() => sheet.remove())
    const found = new Set<string>()
    showOnPage(<p>text</p>)
    for (const colors of palettes) {
      // The scheme follows from the chosen background instead of being given, and is set by hand,
      // so nothing has to be waited for in the loop.
      const scheme = getScheme(colors.backgroundPrimary)
      document.documentElement.dataset.theme = scheme
      choose({ ...colors, brand })
      // Replaces the rules of the previous palette; they are computed from the same colours that
      // `choose` has just set.
      sheet.textContent = getReadableTexts({ ...colors, brand }, signals)
      // The frame is checked in the dark scheme only.
      const page = ['background-primary', 'background-raised', ...(scheme === 'dark' ? ['background-frame'] : [])]
      const faults = [
        ...findUnreadable(tints, filled, page),
        ...surfaces.flatMap(surface => findUnreadable(tints, filled, ['background-primary'], surface)),
      ]
      for (const fault of faults) found.add(`${Object.values(colors)}: ${fault}`)
    }
    expect([...found]).toEqual([])
  },
)
