/** The body as it can cross to the main process. */
export async function serializeRequestBody(body: RequestInit['body']): Promise<string | Uint8Array | undefined> {
  if (body === undefined || body === null) return undefined
  if (typeof body === 'string') return body
  if (body instanceof URLSearchParams) return body.toString()
  if (body instanceof Blob) return new Uint8Array(await body.arrayBuffer())
  if (body instanceof ArrayBuffer) return new Uint8Array(body)
  if (ArrayBuffer.isView(body)) return new Uint8Array(body.buffer, body.byteOffset, body.byteLength).slice()
  throw new Error(`Unsupported desktop direct request body: ${body.constructor.name}`)
}

/** In characters. Packing a piece takes a few milliseconds. */
const PIECE = 512 * 1024

/**
 * A long text, such as one with pictures, in a form that the browser sends by itself: the text as such would hold up the
 * page until it has left. The page has its turn between two pieces.
 */
export async function packRequestBody<Body>(body: Body): Promise<Body | Blob> {
  if (typeof body !== 'string' || body.length <= PIECE) return body
  const pieces: Blob[] = []
  for (let start = 0, end: number; start < body.length; start = end) {
    end = start + PIECE
    if (/[\ud800-\udbff]/.test(body.charAt(end - 1))) end-- // half an emoji would arrive as something else
    pieces.push(new Blob([body.slice(start, end)]))
    await new Promise(resolve => setTimeout(resolve))
  }
  return new Blob(pieces)
}
