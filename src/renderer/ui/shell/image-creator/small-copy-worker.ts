// Draws a small copy of a picture beside the page.
import { decodeBase64, encodeBase64 } from '../../../../shared/base64'
import { blobToDataUrl } from '../../../core/images/image-sources'

export interface SmallCopyRequest {
  /** Of the stored picture. */
  address: string
  /** What its shorter side becomes, in pixels. */
  size: number
}
/** A data URL: a few kilobytes, which nobody has to release. Nothing when there is no picture. */
export type SmallCopy = string | undefined

addEventListener('message', async ({ data }: MessageEvent<SmallCopyRequest>) => {
  postMessage(await copy(data).catch(() => undefined))
})

async function copy({ address, size }: SmallCopyRequest): Promise<string> {
  const answer = await fetch(address)
  if (!answer.ok) throw new Error('The picture is gone')
  const picture = blobToDataUrl(await answer.text())
  const comma = picture.indexOf(',')
  const type = /^data:([^;,]+)/.exec(picture.slice(0, comma))?.[1]
  const image = await createImageBitmap(new Blob([decodeBase64(picture.slice(comma + 1))], { type }))
  const scale = Math.min(1, size / Math.min(image.width, image.height))
  const canvas = new OffscreenCanvas(Math.ceil(image.width * scale), Math.ceil(image.height * scale))
  const pen = canvas.getContext('2d')
  if (pen) pen.imageSmoothingQuality = 'high'
  pen?.drawImage(image, 0, 0, canvas.width, canvas.height)
  image.close()
  const small = await canvas.convertToBlob({ type: 'image/webp', quality: 0.85 })
  return `data:${small.type};base64,${encodeBase64(new Uint8Array(await small.arrayBuffer()))}`
}
