/** Counts tokens beside the page. The latest text goes first: a long count stands still while a newer one is made. */
import { createIncrementalCounter } from 'gpt-tokenizer/encoding/cl100k_base'
import { createDeepSeekCounter } from './deepseek-tokens'
import type { TokenizerType } from './tokenizer-type'

export interface TokenizerRequest {
  id: number
  /** Many short ones cost the page as little as one. */
  texts: readonly string[]
  tokenizerType: TokenizerType
}

/** One count for each text. */
export type TokenizerReply = { id: number; tokens: number[] } | { id: number; error: string }

interface Count {
  request: TokenizerRequest
  /** Of the texts that are done. */
  tokens: number[]
  /** For the text after these, up to a position in it. */
  counter: { append(piece: string): number }
  position: number
}

/** Takes some hundredths of a second. */
const PIECE_LENGTH = 65_536

const counts: Count[] = []

self.addEventListener('message', ({ data: request }: MessageEvent<TokenizerRequest>) => {
  counts.push({ request, tokens: [], counter: createCounter(request.tokenizerType), position: 0 })
  if (counts.length === 1) countOn()
})

function createCounter(tokenizerType: TokenizerType) {
  // People write "<|endoftext|>" too, and then it is a text like any other.
  return tokenizerType === 'deepseek'
    ? createDeepSeekCounter()
    : createIncrementalCounter({ disallowedSpecial: new Set() })
}

function countOn(): void {
  const count = counts.at(-1)
  const reply = count && countPiece(count)
  if (reply) {
    counts.pop()
    self.postMessage(reply)
  }
  if (counts.length > 0) setTimeout(countOn) // Newer requests are heard in between.
}

/** The reply, once all texts are counted. */
function countPiece(count: Count): TokenizerReply | undefined {
  const { id, texts, tokenizerType } = count.request
  try {
    for (let length = 0; length < PIECE_LENGTH; ) {
      const text = texts[count.tokens.length]
      if (text === undefined) return { id, tokens: count.tokens }
      const end = findPieceEnd(text, count.position + PIECE_LENGTH)
      const tokens = count.counter.append(text.slice(count.position, end))
      length += end - count.position
      count.position = end
      if (end < text.length) continue
      if (text && tokens === 0) throw new Error('Draft tokenizer returned no tokens for non-empty input')
      count.tokens.push(tokens)
      count.counter = createCounter(tokenizerType)
      count.position = 0
    }
    return count.tokens.length === texts.length ? { id, tokens: count.tokens } : undefined
  } catch (error) {
    return { id, error: error instanceof Error ? error.message : String(error) }
  }
}

/** Not between the two halves of a character. */
function findPieceEnd(text: string, position: number): number {
  const unit = text.charCodeAt(position)
  return Math.min(text.length, unit >= 0xdc00 && unit <= 0xdfff ? position + 1 : position)
}
