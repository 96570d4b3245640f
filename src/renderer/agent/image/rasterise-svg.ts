import { decodeBase64Text, encodeBase64 } from '../../../shared/base64'
import { drawApart } from './draw-apart'
import { isDrawable, svgHasUnsafeResources } from './svg-safety'

/** Drawings look sharp at twice their size. */
const SCALE = 2

interface RasterOptions {
  maxOutputDimension?: number
  /** For drawings of a model: refuses all that could reach beyond the drawing itself. */
  strictResourceIsolation?: boolean
}

/** The text of a drawing as a data URL. */
export const toSvgAddress = (svg: string) => `data:image/svg+xml;base64,${encodeBase64(new TextEncoder().encode(svg))}`

/** The drawing of a data URL as the data URL of a PNG. */
export async function svgToPngBase64(dataUrl: string, options: RasterOptions = {}): Promise<string> {
  const document = parseSvgDataUrl(dataUrl)
  if (options.strictResourceIsolation && svgHasUnsafeResources(document))
    throw new Error('SVG contains resources that are not supported for safe rasterization')

  const size = getSvgSize(document)
  return drawApart({ address: dataUrl, ...calculateSvgRasterSize(size.width, size.height, options) })
}

/** As large as the browser shows it; a small drawing on a fine grid counts as large as the grid. */
function getSvgSize({ documentElement }: Document): Size {
  const [, , ...sides] = (documentElement.getAttribute('viewBox') ?? '')
    .trim()
    .split(/[\s,]+/)
    .map(Number)
  const [boxWidth = 0, boxHeight = 0] = sides.every(side => side > 0) ? sides : []
  const grid = boxWidth && boxHeight ? { width: boxWidth, height: boxHeight } : undefined
  const named = documentElement instanceof SVGSVGElement ? documentElement : undefined
  const size = completeSize(readLength(named?.width), readLength(named?.height), grid)
  const growth = Math.max(1, Math.min(boxWidth / size.width, boxHeight / size.height))
  return { width: toWhole(size.width * growth), height: toWhole(size.height * growth) }
}

const toWhole = (side: number) => Math.max(1, Math.round(side))

/** What the browser takes when a drawing doesn't say how large it is. */
const STANDARD_SIZE = { width: 300, height: 150 }

/** A side that the drawing doesn't name follows from the other one and the proportions of the grid. */
function completeSize(width: number, height: number, grid: Size | undefined): Size {
  if (!grid || (width && height)) return { width: width || STANDARD_SIZE.width, height: height || STANDARD_SIZE.height }
  const scale =
    width || height
      ? Math.max(width / grid.width, height / grid.height)
      : Math.min(STANDARD_SIZE.width / grid.width, STANDARD_SIZE.height / grid.height)
  return { width: grid.width * scale, height: grid.height * scale }
}

/** In pixels. One that depends on the place around the drawing is none. */
function readLength(length: SVGAnimatedLength | undefined): number {
  if (!length || length.baseVal.unitType === SVGLength.SVG_LENGTHTYPE_PERCENTAGE) return 0
  return length.baseVal.value
}

/** Fails for a drawing that names others, is no XML, or would never be drawn to its end. */
export function parseSvgDataUrl(dataUrl: string): Document {
  const start = dataUrl.indexOf(',') + 1
  if (!dataUrl.slice(0, start).endsWith(';base64,')) throw new Error('SVG must be a base64 data URL')
  return parseSvg(decodeBase64Text(dataUrl.slice(start)))
}

export function parseSvg(text: string): Document {
  if (/<!doctype|<\?xml-stylesheet/i.test(text)) throw new Error('SVG external document declarations are not supported')
  return parseDrawing(text)
}

function parseDrawing(text: string): Document {
  const document = new DOMParser().parseFromString(text, 'image/svg+xml')
  if (document.querySelector('parsererror')) throw new Error('SVG is not valid XML')
  if (!isDrawable(document)) throw new Error('SVG repeats too many elements')
  return document
}

interface Size {
  width: number
  height: number
}

/** What the text of a drawing shows, as the data URL of a PNG. Where nothing is drawn the ground can be seen. */
export async function drawSvg(
  text: string,
  chooseSize: (width: number, height: number) => Size,
  ground?: string,
): Promise<string> {
  const { width, height } = getSvgSize(parseDrawing(text))
  return drawApart({ address: toSvgAddress(text), ground, ...chooseSize(width, height) })
}

export function calculateSvgRasterSize(width: number, height: number, { maxOutputDimension }: RasterOptions = {}) {
  if (!(width > 0 && height > 0 && Number.isFinite(width) && Number.isFinite(height)))
    throw new Error('SVG has invalid dimensions')
  const limit = maxOutputDimension ?? Number.POSITIVE_INFINITY
  if (!(limit > 0)) throw new Error('SVG raster limit must be positive')
  const scale = Math.min(SCALE, limit / width, limit / height)
  return { width: Math.max(1, Math.floor(width * scale)), height: Math.max(1, Math.floor(height * scale)) }
}
