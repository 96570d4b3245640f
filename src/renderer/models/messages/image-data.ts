/** Gives the picture of a storage key as a data URL or a web address. */
export type ImageLoader = (storageKey: string) => Promise<string | null | undefined>

export interface ImageData {
  /** Or the web address of the picture, which the service then fetches itself. */
  base64Data: string
  mediaType: string
}

const HEADER = /^data:image\/[^;,]+;base64,/

/** Nothing when the picture is gone or can't be read: the message then goes out without it. */
export async function resolveImageData(storageKey: string, load: ImageLoader): Promise<ImageData | null> {
  try {
    const text = await load(storageKey)
    if (!text) return null
    const mediaType = /^data:([^;]*);/.exec(text)?.[1] || 'image/png'
    return { base64Data: text.replace(HEADER, ''), mediaType }
  } catch {
    return null
  }
}
