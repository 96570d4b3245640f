// How well people can read one colour on another, by the rules of the web (WCAG).

export type Rgb = readonly [red: number, green: number, blue: number]

export const WHITE: Rgb = [255, 255, 255]
export const BLACK: Rgb = [0, 0, 0]

/** Takes "#" and six hexadecimal digits. */
export function toRgb(color: string): Rgb {
  const part = (start: number) => Number.parseInt(color.slice(start, start + 2), 16)
  return [part(1), part(3), part(5)]
}

export function toHex(color: Rgb): string {
  return `#${color.map(part => Math.round(part).toString(16).padStart(2, '0')).join('')}`
}

/** From 0, black, to 1, white. */
export function getLuminance([red, green, blue]: Rgb): number {
  const toLinear = (part: number) => {
    const value = part / 255
    return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
  }
  return 0.2126 * toLinear(red) + 0.7152 * toLinear(green) + 0.0722 * toLinear(blue)
}

/** From 1, the same colour, to 21, black on white. Texts need 4.5, lines and signs 3. */
export function getContrast(one: Rgb, other: Rgb): number {
  const [dark = 0, light = 0] = [getLuminance(one), getLuminance(other)].sort((a, b) => a - b)
  return (light + 0.05) / (dark + 0.05)
}

/** One over the other, as the browser paints a colour that lets some of what lies below it through. */
export function paintOver(below: Rgb, above: Rgb, opacity: number): Rgb {
  const paint = (part: 0 | 1 | 2) => below[part] + (above[part] - below[part]) * opacity
  return [paint(0), paint(1), paint(2)]
}

/** Black or white, whichever can be read better: at least 4.58 to 1 on any colour. */
export function getStrongestText(background: Rgb): Rgb {
  return getLuminance(background) > 0.1791 ? BLACK : WHITE
}
