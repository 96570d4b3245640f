// Scales a picture beside the page, which the largest ones would hold up.

export interface DrawRequest {
  source: Blob
  width: number
  height: number
  type: string
  quality: number
}
export type DrawReply = { picture: Blob } | { error: string }

// A rejection in here would not raise the worker's error event on the page, so a failure travels
// as an ordinary reply; without one the page would go on waiting.
addEventListener('message', async ({ data }: MessageEvent<DrawRequest>) => {
  const reply: DrawReply = await draw(data).then(
    picture => ({ picture }),
    error => ({ error: String(error) }),
  )
  postMessage(reply)
})

async function draw({ source, width, height, type, quality }: DrawRequest): Promise<Blob> {
  // Scaling happens while decoding, so the bitmap already fits the canvas and is drawn at 0, 0
  // unscaled.
  const image = await createImageBitmap(source, { resizeWidth: width, resizeHeight: height, resizeQuality: 'high' })
  const canvas = new OffscreenCanvas(width, height)
  canvas.getContext('2d')?.drawImage(image, 0, 0)
  return canvas.convertToBlob({ type, quality })
}
