// Pictures are scaled to what models accept before they are stored: no more would be looked at.
import { limitAsync } from 'es-toolkit'
import type { DrawReply, DrawRequest } from './draw-worker'
import { drawSvg } from './rasterise-svg'

export const LONGEST_SIDE = 1568
const LONGEST_SHORT_SIDE = 768

interface OutputOptions {
  outputType?: string
  /** Between 0 and 1. */
  quality?: number
  /** In pixels. Without it a picture becomes as small as models for texts look at it. */
  longestSide?: number
}

/** The picture of a file as a data URL, never larger than it was. */
export async function getImageBase64AndResize(file: File, options: OutputOptions = {}): Promise<string> {
  if (!file.type.startsWith('image/')) throw new Error('file is not an image')
  // Workers have nothing that reads drawings.
  const isDrawing = file.type === 'image/svg+xml'
  const { longestSide } = options
  const calculateSize = longestSide
    ? (width: number, height: number) => fitInside(width, height, longestSide)
    : calculateImageResizeSize
  const source = isDrawing ? await readDataUrl(await drawSvg(await file.text(), calculateSize)) : file
  const image = await loadImage(source)
  const { width, height } = calculateSize(image.naturalWidth, image.naturalHeight)
  const type = options.outputType ?? (file.type === 'image/jpeg' ? 'image/jpeg' : 'image/png')
  const quality = options.quality ?? (type === 'image/jpeg' ? 0.9 : 1)
  return readAsDataUrl(await drawInTurn({ source, width, height, type, quality }))
}

/** One after the other, and each in a worker of its own that gives all its memory back: a photo can take 130 MB. */
const drawInTurn = limitAsync(draw, 1)

async function draw(request: DrawRequest): Promise<Blob> {
  const worker = new Worker(new URL('./draw-worker.ts', import.meta.url), { type: 'module', name: 'draw' })
  try {
    const reply = await new Promise<DrawReply>(resolve => {
      worker.addEventListener('message', ({ data }: MessageEvent<DrawReply>) => resolve(data))
      worker.addEventListener('error', ({ message }) => resolve({ error: message || 'The worker failed' }))
      worker.postMessage(request)
    })
    if ('error' in reply) throw new Error(reply.error)
    return reply.picture
  } finally {
    worker.terminate()
  }
}

export function calculateImageResizeSize(width: number, height: number): { width: number; height: number } {
  const inside = fitInside(width, height, LONGEST_SIDE)
  const short = Math.min(inside.width, inside.height)
  return short > LONGEST_SHORT_SIDE ? scaleSize(inside.width, inside.height, LONGEST_SHORT_SIDE / short) : inside
}

function fitInside(width: number, height: number, side: number) {
  if (!(width > 0 && height > 0 && Number.isFinite(width) && Number.isFinite(height))) {
    throw new Error('Image has invalid dimensions')
  }
  return scaleSize(width, height, Math.min(1, side / width, side / height))
}

function scaleSize(width: number, height: number, scale: number) {
  return { width: Math.max(1, Math.floor(width * scale)), height: Math.max(1, Math.floor(height * scale)) }
}

/** Reads no more than the size: decoding a photo would hold up the page. */
/** Fails for one that is damaged. */
export async function loadImage(file: Blob): Promise<HTMLImageElement> {
  const image = new Image()
  const address = URL.createObjectURL(file)
  try {
    await new Promise((resolve, reject) => {
      image.onload = resolve
      image.onerror = () => reject(new Error('The image cannot be decoded'))
      image.src = address
    })
    return image
  } finally {
    URL.revokeObjectURL(address)
  }
}

const readDataUrl = async (address: string) => (await fetch(address)).blob()

export function readAsDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })
}
