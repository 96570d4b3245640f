// Puts a picture onto the page's colour once, in the size of the window. The browser paints it anew with every step that
// people scroll: a photo that has to be scaled, and colours that run into each other, would cost frames each time.
import { withColorOpacity } from '../../../../shared/settings/interface-colors'

export interface Look {
  /** Of the page, which shows through. */
  color: string
  /** Of the picture: 0 to 1. */
  opacity: number
  /** As much of the picture may show where texts stand. */
  readable: number
  isFullWidth: boolean
}

/** Half of what messages take, and how far on they fade. In pixels, as the other sizes here. */
const HALF_COLUMN = 464
const FADE = 288
const TITLE = 56
const TITLE_END = 160

/** In parts of the screen's own pixels, so that nothing is scaled any more. */
export async function paintPicture(picture: Blob, look: Look, page: DOMRect, signal: AbortSignal): Promise<Blob> {
  const density = devicePixelRatio
  const [width, height] = [Math.ceil(innerWidth * density), Math.ceil(innerHeight * density)]
  const photo = await cover(picture, width, height)
  signal.throwIfAborted()
  const canvas = new OffscreenCanvas(width, height)
  const pen = canvas.getContext('2d')
  if (!pen) throw new Error('There is no canvas to paint on')
  pen.fillStyle = look.color
  pen.fillRect(0, 0, width, height)
  pen.globalAlpha = look.opacity
  pen.drawImage(photo, 0, 0)
  photo.close()
  pen.globalAlpha = 1
  pen.scale(density, density)

  const veil = (opacity: number) => withColorOpacity(look.color, opacity)
  const wash = look.opacity > look.readable ? 1 - look.readable / look.opacity : 0
  if (wash > 0) {
    const middle = page.left + page.width / 2
    const half = look.isFullWidth ? page.width : HALF_COLUMN
    const column = pen.createLinearGradient(middle - half - FADE, 0, middle + half + FADE, 0)
    const edge = FADE / (2 * (half + FADE))
    column.addColorStop(0, veil(0))
    column.addColorStop(edge, veil(wash))
    column.addColorStop(1 - edge, veil(wash))
    column.addColorStop(1, veil(0))
    pen.fillStyle = column
    pen.fillRect(0, 0, innerWidth, innerHeight)
  }
  const title = pen.createLinearGradient(0, TITLE, 0, TITLE_END)
  title.addColorStop(0, veil(1))
  title.addColorStop(1, veil(0))
  pen.fillStyle = title
  pen.fillRect(0, 0, innerWidth, TITLE_END)
  return canvas.convertToBlob({ type: 'image/jpeg', quality: 0.95 })
}

/** The middle of the picture, large enough to leave nothing free. Decoded and scaled beside the page's own work. */
async function cover(picture: Blob, width: number, height: number): Promise<ImageBitmap> {
  const whole = await createImageBitmap(picture)
  const scale = Math.max(width / whole.width, height / whole.height)
  const shown = (size: number) => Math.max(1, Math.round(size / scale))
  const left = Math.floor((whole.width - shown(width)) / 2)
  const top = Math.floor((whole.height - shown(height)) / 2)
  const options = { resizeWidth: width, resizeHeight: height, resizeQuality: 'medium' } as const
  try {
    return await createImageBitmap(whole, left, top, shown(width), shown(height), options)
  } finally {
    whole.close()
  }
}
