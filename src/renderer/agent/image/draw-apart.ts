// Drawings can be made so that a kilobyte takes minutes to draw. The browser gives a framed page without rights a process
// of its own, so that only this page waits, and no longer than we want.
import { limitAsync } from 'es-toolkit'

interface Drawing {
  address: string
  width: number
  height: number
  /** A colour; none leaves it transparent. */
  ground?: string
}
type Reply = { picture: string } | { error: string }

/** A busy machine takes seconds even for a simple drawing. */
const LONGEST_WAIT_MILLISECONDS = 10_000

/** The drawing itself may be sound. */
export class DrawingTimeLimitError extends Error {
  override readonly name = 'DrawingTimeLimitError'
}

/** The picture as the data URL of a PNG. One after the other, as each has a process. */
export const drawApart = limitAsync(draw, 1)

async function draw(drawing: Drawing): Promise<string> {
  const frame = document.createElement('iframe')
  frame.sandbox.value = 'allow-scripts'
  frame.src = new URL('./drawing-frame.html', import.meta.url).href
  frame.hidden = true
  const { port1, port2 } = new MessageChannel()
  try {
    const reply = await new Promise<Reply>((resolve, reject) => {
      port1.onmessage = ({ data }: MessageEvent<Reply>) => resolve(data)
      frame.onload = () => {
        frame.contentWindow?.postMessage(null, '*', [port2])
        port1.postMessage(drawing)
        setTimeout(() => reject(new DrawingTimeLimitError('The drawing takes too long')), LONGEST_WAIT_MILLISECONDS)
      }
      document.body.append(frame)
    })
    if ('error' in reply) throw new Error(reply.error)
    return reply.picture
  } finally {
    port1.close()
    frame.remove()
  }
}
