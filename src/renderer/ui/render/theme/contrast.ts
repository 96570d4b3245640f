// How well people can read one colour on another, by the rules of the web (WCAG).

type Rgb = readonly [red: number, green: number, blue: number]

/** Takes "#" and six hexadecimal digits. */
export function toRgb(color: string): Rgb {
  const part = (start: number) => Number.parseInt(color.slice(start, start + 2), 16)
  return [part(1), part(3), part(5)]
}

export const WHITE: Rgb = [255, 255, 255]
export const BLACK: Rgb = [0, 0, 0]

/** From 0, black, to 1, white. */
export function getLuminance(color: Rgb): number {
  const [red, green, blue] = color.map(part => {
    const value = part / 255
    return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
  }) as unknown as Rgb
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** One over the other, as the browser paints a colour that lets some of what lies below it through. */
export function paintOver(below: Rgb, above: Rgb, opacity: number): Rgb {
  return below.map((part, index) => part + ((above[index] ?? 0) - part) * opacity) as unknown as Rgb
}

/** Black or white, whichever can be read better: at least 4.58 to 1 on any colour. */
export function getStrongestText(background: Rgb): Rgb {
  return getLuminance(background) > 0.1791 ? BLACK : WHITE
}
