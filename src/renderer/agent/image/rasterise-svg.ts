import { decodeBase64Text } from '../../core/base64'
import { isDrawable, svgHasUnsafeResources } from './svg-safety'

/** Drawings look sharp at twice their size. */
const SCALE = 2

interface RasterOptions {
  maxOutputDimension?: number
  /** For drawings of a model: refuses all that could reach beyond the drawing itself. */
  strictResourceIsolation?: boolean
}

/** The drawing of a data URL as the data URL of a PNG. */
export async function svgToPngBase64(dataUrl: string, options: RasterOptions = {}): Promise<string> {
  const document = parseSvgDataUrl(dataUrl)
  if (options.strictResourceIsolation && svgHasUnsafeResources(document))
    throw new Error('SVG contains resources that are not supported for safe rasterization')

  const image = new Image()
  image.src = dataUrl
  await image.decode()
  const [, , boxWidth = 0, boxHeight = 0] =
    document.documentElement
      .getAttribute('viewBox')
      ?.trim()
      .split(/[\s,]+/)
      .map(Number) ?? []
  const hasBox = boxWidth > 0 && boxHeight > 0
  const { width, height } = calculateSvgRasterSize(
    hasBox ? Math.max(boxWidth, image.width) : image.width,
    hasBox ? Math.max(boxHeight, image.height) : image.height,
    options,
  )
  const canvas = window.document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d')
  if (!context) throw new Error('cannot get canvas context')
  context.drawImage(image, 0, 0, width, height)
  return canvas.toDataURL('image/png')
}

/** Fails for a drawing that names others, is no XML, or would never be drawn to its end. */
export function parseSvgDataUrl(dataUrl: string): Document {
  const start = dataUrl.indexOf(',') + 1
  if (!dataUrl.slice(0, start).endsWith(';base64,')) throw new Error('SVG must be a base64 data URL')
  return parseSvg(decodeBase64Text(dataUrl.slice(start)))
}

export function parseSvg(text: string): Document {
  if (/<!doctype|<\?xml-stylesheet/i.test(text)) throw new Error('SVG external document declarations are not supported')
  const document = new DOMParser().parseFromString(text, 'image/svg+xml')
  if (document.querySelector('parsererror')) throw new Error('SVG is not valid XML')
  if (!isDrawable(document)) throw new Error('SVG repeats too many elements')
  return document
}

export function calculateSvgRasterSize(width: number, height: number, { maxOutputDimension }: RasterOptions = {}) {
  if (!(width > 0 && height > 0 && Number.isFinite(width) && Number.isFinite(height)))
    throw new Error('SVG has invalid dimensions')
  const limit = maxOutputDimension ?? Number.POSITIVE_INFINITY
  if (!(limit > 0)) throw new Error('SVG raster limit must be positive')
  const scale = Math.min(SCALE, limit / width, limit / height)
  return { width: Math.max(1, Math.floor(width * scale)), height: Math.max(1, Math.floor(height * scale)) }
}
