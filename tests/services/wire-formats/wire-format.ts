import type { IncomingHttpHeaders } from 'node:http'

/** How one published API reads a request and writes an answer. */
export interface WireFormat {
  /** Whether a request to this path speaks the format. */
  speaks(path: string): boolean
  read(path: string, body: RequestBody, headers: IncomingHttpHeaders): AskedFor
  /** Frames of one streamed answer; the writer remembers what is open. */
  stream(asked: AskedFor): FrameWriter
  whole(asked: AskedFor, parts: AnswerPart[], ending: Ending): unknown
  error(status: number, message: string): unknown
}

export type RequestBody = Record<string, unknown>

export interface AskedFor {
  modelId: string
  stream: boolean
  messages: AskedMessage[]
  toolNames: string[]
  /** The stream tells what the reply took in a frame of its own, for those who ask for that. */
  wantsUsageApart?: boolean
  /** The texts that are to become vectors; then nothing is asked in words. */
  embeds?: string[]
  /** So many pictures are wanted, and nothing in words. */
  paints?: { count: number; size: string }
}

export interface AskedMessage {
  role: 'system' | 'user' | 'assistant' | 'tool'
  text: string
  pictures: number
}

export type AnswerPart =
  | { type: 'text'; text: string }
  | { type: 'reasoning'; text: string }
  | { type: 'tool-call'; id: string; name: string; input: string }
  | { type: 'picture'; mediaType: string; base64: string }

export interface Ending {
  reason: 'stop' | 'tool-calls' | 'length' | 'content-filter'
  inputTokens: number
  outputTokens: number
}

export interface FrameWriter {
  begin(): Frames
  part(part: AnswerPart): Frames
  error(status: number, message: string): Frames
  end(ending: Ending): Frames
}

export type Frames = string | Uint8Array

export const dataFrame = (data: unknown) => `data: ${JSON.stringify(data)}\n\n`

export const namedFrame = (data: { type: string } & Record<string, unknown>) =>
  `event: ${data.type}\ndata: ${JSON.stringify(data)}\n\n`

export const asList = (value: unknown): RequestBody[] =>
  Array.isArray(value) ? value.filter(entry => typeof entry === 'object' && entry !== null) : []

export const asText = (value: unknown) => (typeof value === 'string' ? value : '')

/** Makes one part of each run of text or reasoning pieces. */
export function joinPieces(parts: AnswerPart[]): AnswerPart[] {
  const joined: AnswerPart[] = []
  for (const part of parts) {
    const last = joined.at(-1)
    if ((part.type === 'text' || part.type === 'reasoning') && last?.type === part.type) last.text += part.text
    else joined.push({ ...part })
  }
  return joined
}
