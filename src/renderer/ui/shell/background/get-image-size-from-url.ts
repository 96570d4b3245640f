/**
 * Loads a picture into an image element that is not on the page and reads its natural size. Load,
 * error, time limit and abort compete to answer, and whichever comes first goes through settle,
 * which takes away the timer and the listeners of the others.
 */
const GENERATED_IMAGE_LOAD_TIMEOUT_MS = 30_000

/** The size of a picture from any address that an image can load, in pixels. */
export function getImageSizeFromUrl(url: string, signal?: AbortSignal): Promise<{ width: number; height: number }> {
  return new Promise((resolve, reject) => {
    const createAbortError = () => new DOMException('Image loading aborted', 'AbortError')
    // A signal that was aborted earlier sends no further event, so a listener alone would miss it.
    if (signal?.aborted) {
      reject(createAbortError())
      return
    }
    const image = new Image()
    image.crossOrigin = 'anonymous'
    const settle = () => {
      clearTimeout(timer)
      signal?.removeEventListener('abort', abort)
      image.onload = null
      image.onerror = null
    }
    const fail = (error: Error) => {
      settle()
      image.removeAttribute('src') // ends the download
      reject(error)
    }
    const abort = () => fail(createAbortError())
    const timer = setTimeout(() => fail(new Error('Image loading timed out')), GENERATED_IMAGE_LOAD_TIMEOUT_MS)
    signal?.addEventListener('abort', abort, { once: true })
    image.onerror = () => fail(new Error('Failed to load image'))
    image.onload = () => {
      settle()
      resolve({ width: image.naturalWidth, height: image.naturalHeight })
    }
    image.src = url
  })
}
