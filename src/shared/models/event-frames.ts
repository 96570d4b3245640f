// Services stream their answers as event frames, each ended by a blank line. These helpers look at the frames
// on their way to the SDK.

export interface FrameBoundary {
  index: number
  length: number
}

export function findSseFrameBoundary(text: string): FrameBoundary | undefined {
  const index = text.search(/\r\n\r\n|\n\n/)
  return index < 0 ? undefined : { index, length: text[index] === '\r' ? 4 : 2 }
}

/** The text of the frame's data lines; nothing for a frame without any. */
export function getSseEventData(frame: string): string | undefined {
  const data = frame
    .split(/\r?\n/)
    .filter(line => line === 'data' || line.startsWith('data:'))
    .map(line => line.slice('data:'.length).replace(/^ /, ''))
  return data.length ? data.join('\n') : undefined
}

/**
 * Passes the stream on while `endAt` looks at each frame before it goes: a text, also an empty one, ends the stream in
 * the frame's place, and an error fails it there. The last frame may be one that no blank line ended.
 */
export function watchFrames(
  body: ReadableStream<Uint8Array>,
  endAt: (frame: string) => string | undefined,
): ReadableStream<Uint8Array> {
  const reader = body.getReader()
  const frames = readFrames(reader, endAt)
  const encoder = new TextEncoder()
  return new ReadableStream<Uint8Array>({
    // Runs only when nothing waits to be read: a failure would drop it.
    async pull(controller) {
      const { done, value } = await frames.next()
      if (done) controller.close()
      else controller.enqueue(encoder.encode(value))
    },
    cancel: reason => reader.cancel(reason),
  })
}

async function* readFrames(
  reader: ReadableStreamDefaultReader<Uint8Array>,
  endAt: (frame: string) => string | undefined,
): AsyncGenerator<string, void> {
  const decoder = new TextDecoder()
  const buffer = new FrameBuffer()
  try {
    for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
      const frames = buffer.add(decoder.decode(chunk.value, { stream: true }))
      // What came together goes on together: behind this every piece passes through many streams.
      let passed = ''
      let end: string | undefined
      let failure: { error: unknown } | undefined
      try {
        for (const frame of frames) {
          end = endAt(frame)
          passed += end ?? frame
          if (end !== undefined) break
        }
      } catch (error) {
        failure = { error }
      }
      if (passed) yield passed
      if (failure) throw failure.error
      if (end !== undefined) return
    }
    const rest = buffer.end(decoder.decode())
    if (rest) yield endAt(rest) ?? rest
  } finally {
    // The service may keep the connection open for as long as it likes. There is nobody left to tell of a failure.
    reader.cancel().catch(() => {})
  }
}

/** The same answer with another body. */
export function withBody(response: Response, body: ReadableStream<Uint8Array>): Response {
  const { status, headers } = response // The words beside a status may be in an alphabet that `Response` refuses.
  return new Response(body, { status, headers })
}

/** A frame can hold a whole picture, so text that was searched once is not searched again. */
class FrameBuffer {
  private searched = ''
  /** The last characters may be the beginning of a boundary. */
  private open = ''

  add(text: string): string[] {
    const frames: string[] = []
    this.open += text
    for (let found = findSseFrameBoundary(this.open); found; found = findSseFrameBoundary(this.open)) {
      const end = found.index + found.length
      frames.push(this.searched + this.open.slice(0, end))
      this.searched = ''
      this.open = this.open.slice(end)
    }
    this.searched += this.open.slice(0, -3)
    this.open = this.open.slice(-3)
    return frames
  }

  end(text: string): string {
    return this.searched + this.open + text
  }
}
