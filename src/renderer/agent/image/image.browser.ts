/*
 * Builds picture headers byte by byte and drawings as text, then checks what the header readers,
 * the type guesses, the SVG checks and the rasteriser make of them. Header cases hold just the
 * bytes a reader looks at, and some stop early to show that a cut file yields nothing. Finished
 * drawings are loaded into an Image and measured, which takes a real browser page. The last case
 * leans on the time limit of drawApart and watches the page while it waits.
 */
import { expect, test } from 'vitest'
import { encodeBase64 } from '../../../shared/base64'
import { mediaTypeFromExtension, mediaTypeFromMagicBytes } from './media-type'
import { readRasterImageBounds } from './raster-bounds'
import { calculateSvgRasterSize, parseSvg, svgToPngBase64 } from './rasterise-svg'
import { hasUnsafeSvgResourceValue, svgHasUnsafeResources } from './svg-safety'

// Headers of pictures

const bytes = (...parts: (string | number[])[]) =>
  Uint8Array.from(parts.flatMap(part => (typeof part === 'string' ? [...part].map(c => c.charCodeAt(0)) : part)))
const zeros = (count: number) => Array<number>(count).fill(0)
/**
 * Lowest byte first: little(640) gives [128, 2]. The shift keeps the sign, so little(-600, 4)
 * gives the two's complement that the BMP case needs for its negative height.
 */
const little = (value: number, length = 2) => Array.from({ length }, (_, index) => (value >> (8 * index)) & 255)
const big = (value: number, length = 2) => little(value, length).reverse()

/**
 * Left serves as top as well, and width as height. Then come flags of 0 for no colour table, the
 * code size 2, and one data block of a single byte, closed by 0.
 */
const gifFrame = (left: number, width: number) =>
  [0x2c, ...little(left), ...little(left), ...little(width), ...little(width), 0, 2, 1, 9, 0] as number[]
/**
 * The canvas is 100 × 100 and its flags are 0, so no colour table follows and the first block
 * starts at byte 13.
 */
const gif = (...blocks: number[][]) => bytes('GIF89a', little(100), little(100), [0, 0, 0], ...blocks)

test.each([
  ['image/png', bytes('\x89PNG', zeros(12), big(3, 4), big(2, 4)), [3, 2, 6]],
  ['image/png', bytes('\x89PNG', zeros(12), big(3, 4), big(2, 3)), null],
  ['image/png', bytes('\x89PNG', zeros(20)), null],
  ['image/bmp', bytes('BM', zeros(16), little(7, 4), little(-600, 4)), [7, 600, 4200]],
  // Filling bytes, a segment to skip, and a progressive frame.
  [
    'image/jpeg',
    bytes(big(0xffd8), [255, 255, 0xe0], big(4), [1, 2], [255, 0xc2], big(9), [8], big(20), big(30), [1, 1]),
    [30, 20, 600],
  ],
  ['image/jpeg', bytes(big(0xffd8), [255, 0xda], big(4), [1, 2]), null],
  ['image/gif', gif([0x21, 0xf9, 1, 0, 0], gifFrame(50, 100), [0x3b]), [150, 150, 22_500]],
  ['image/gif', gif(gifFrame(0, 5000), [0x3b]), [5000, 5000, 25_000_000]],
  ['image/gif', gif(gifFrame(0, 10)), null],
  ['image/webp', bytes('RIFF', zeros(4), 'WEBPVP8X', zeros(8), little(16_383, 3), little(9, 3)), [16_384, 10, 163_840]],
  ['image/webp', bytes('RIFF', zeros(4), 'WEBPVP8L', zeros(4), [0x2f], little(99 + (49 << 14), 4)), [100, 50, 5000]],
  [
    'image/webp',
    bytes('RIFF', zeros(4), 'WEBPVP8 ', zeros(7), '\x9d\x01\x2a', little(640), little(480)),
    [640, 480, 307_200],
  ],
  ['image/webp', bytes('RIFF', zeros(4), 'WEBPVP8 ', zeros(14)), null],
  ['text/plain', bytes('GIF89a'), null],
] as const)('%s %#: the header tells the size, or nothing', (type, file, expected) => {
  // Expected values are width, height and pixels. The last number is given apart because a GIF can
  // count more than its canvas: a frame of 100 at 50 makes 150 × 150.
  const bounds = expected && { maxWidth: expected[0], maxHeight: expected[1], maxPixels: expected[2] }
  expect(readRasterImageBounds(file, type) ?? null).toEqual(bounds)
})

test('a picture is known by its first bytes, else by its name', () => {
  // The 10 among the size bytes is a line feed, which the dot in the WebP pattern must match as
  // well.
  expect(mediaTypeFromMagicBytes(bytes('RIFF', [1, 10, 2, 3], 'WEBP'))).toBe('image/webp')
  // The signature is right, but four bytes are fewer than the twelve that are asked for.
  expect(mediaTypeFromMagicBytes(bytes('\x89PNG'))).toBeUndefined()
  expect(['a.JPG', 'a.b/README', 'x.svg', 'README'].map(mediaTypeFromExtension)).toEqual([
    'image/jpeg',
    undefined,
    'image/svg+xml',
    undefined,
  ])
})

// Drawings

const svg = (content: string, attributes = '') =>
  `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" ${attributes}>${content}</svg>`
const toDataUrl = (text: string) => `data:image/svg+xml;base64,${encodeBase64(new TextEncoder().encode(text))}`

test.each([
  ['a gradient of its own', '<linearGradient id="g"/><rect fill="url(#g)"/>', false],
  ['a symbol of its own', `<symbol id="s"/><use xlink:href="#s"/><use href="#s" style="fill: url('#g')"/>`, false],
  ['a link to a place in it', '<a href="#s"><text>é</text></a>', false],
  ['a picture', '<image href="https://a.example/x.png"/>', true],
  ['another document', '<use href="x.svg#s"/>', true],
  ['a script', '<script/>', true],
  ['a handler', '<rect onload="run()"/>', true],
  ['a fill from elsewhere', '<rect fill="url(x.png)"/>', true],
  ['a hidden address', '<rect style="fill: u\\72l(x)"/>', true],
  ['a style that loads', '<style>@import "x.css"</style>', true],
  ['a page inside', '<g><div xmlns="http://www.w3.org/1999/xhtml"/></g>', true],
])('a drawing with %s', (_, content, isUnsafe) => {
  expect(svgHasUnsafeResources(parseSvg(svg(content)))).toBe(isUnsafe)
})

test('an address in capitals is an address, too', () => {
  expect(hasUnsafeSvgResourceValue('URL (x)')).toBe(true)
  expect(hasUnsafeSvgResourceValue('url( "#g" )')).toBe(false)
})

test('a small drawing that would never be drawn to its end is refused', () => {
  // Every level uses the one below ten times, so 60 use elements stand for a million paths at the
  // sixth level. Two levels make only 100 and must still pass.
  const nested = Array.from(
    { length: 6 },
    (_, level) => `<g id="l${level + 1}">${`<use href="#l${level}"/>`.repeat(10)}</g>`,
  )
  expect(() => parseSvg(svg(`<path id="l0"/>${nested.join('')}`))).toThrow('repeats too many')
  // A group that uses itself has no end at all, however short its text.
  expect(() => parseSvg(svg('<g id="a"><use href="#a"/></g>'))).toThrow('repeats too many')
  expect(() => parseSvg(svg(`<path id="l0"/>${nested.slice(0, 2).join('')}`))).not.toThrow()
  expect(() => parseSvg('<!DOCTYPE svg><svg/>')).toThrow('declarations')
  expect(() => parseSvg('<svg>')).toThrow('not valid XML')
})

test('a drawing becomes a picture of twice its size, within the limit', async () => {
  const drawing = toDataUrl(svg('<rect width="100" height="50" fill="#f00"/>', 'width="100" height="50"'))
  const image = new Image()
  image.src = await svgToPngBase64(drawing, { strictResourceIsolation: true })
  await image.decode()
  expect([image.width, image.height]).toEqual([200, 100])
  // The limit wins over doubling here: the scale is the least of 2, 1568 / 4000 and 1568 / 2000,
  // so 0.392.
  expect(calculateSvgRasterSize(4000, 2000, { maxOutputDimension: 1568 })).toEqual({ width: 1568, height: 784 })
  await expect(svgToPngBase64(toDataUrl(svg('<image/>')), { strictResourceIsolation: true })).rejects.toThrow('safe')
  await expect(svgToPngBase64('data:image/svg+xml,<svg/>')).rejects.toThrow('base64 data URL')
})

// A percentage counts as no length. So height 100 on a grid of 100 × 50 gives 200 × 100, doubled
// to 400 × 200. A drawing of 50 × 50 on a grid of 100 × 200 grows by 2, the smaller ratio, and
// ends at 200 × 200. Without a grid the missing side comes from 300 × 150.
test.each([
  // [what it says of its size, that of the picture, which is twice as large]
  ['width="400" viewBox="0 0 24 12"', [800, 400]],
  ['height="100" width="50%" viewBox="0 0 100 50"', [400, 200]],
  ['viewBox="0 0 24 24"', [300, 300]],
  ['viewBox="0 0 4000 2000"', [8000, 4000]],
  ['width="50" height="50" viewBox="0 0 100 200"', [200, 200]],
  ['width="24" height="24" viewBox="0 0 24 24"', [48, 48]],
  ['width="90"', [180, 300]],
  ['', [600, 300]],
])('a drawing with %j keeps its proportions', async (attributes, size) => {
  const image = new Image()
  image.src = await svgToPngBase64(toDataUrl(svg('', attributes)))
  await image.decode()
  expect([image.width, image.height]).toEqual(size)
})

test('a drawing that would take minutes ends, and the page goes on meanwhile', async () => {
  // A middle marker sits on each point but the first and last, so 2998 points with 300 translucent
  // circles each make about 900,000 circles from a short text.
  const points = Array.from({ length: 3000 }, (_, index) => `${index % 100},${(index * 7) % 100}`).join(' ')
  const marker = `<marker id="m" markerWidth="100" markerHeight="100">${'<circle r="50" opacity=".1"/>'.repeat(300)}</marker>`
  const heavy = svg(
    `${marker}<polyline points="${points}" marker-mid="url(#m)"/>`,
    'width="2000" viewBox="0 0 100 100"',
  )
  let isDone = false
  const drawing = svgToPngBase64(toDataUrl(heavy)).finally(() => {
    isDone = true
  })
  // The rejection comes while the loop below still runs and nobody awaits the drawing. This
  // handler keeps it from being reported as unhandled; the promise itself still rejects for the
  // check further down.
  drawing.catch(() => {})
  let longestStop = 0
  // The timer asks for 10 ms, so a much longer gap between two rounds means that the page itself
  // was held up.
  for (let last = performance.now(); !isDone; ) {
    await new Promise(resolve => setTimeout(resolve, 10))
    longestStop = Math.max(longestStop, performance.now() - last)
    last = performance.now()
  }
  await expect(drawing).rejects.toThrow('too long')
  expect(longestStop).toBeLessThan(5000) // On a busy machine every page stops for a while.
})
