/** Counts tokens beside the page. The latest text goes first: a long count stands still while a newer one is made. */
import { createIncrementalCounter } from 'gpt-tokenizer/encoding/cl100k_base'
import { createDeepSeekCounter } from './deepseek-tokens'
import type { TokenizerType } from './tokenizer-type'

export interface TokenizerRequest {
  id: number
  text: string
  tokenizerType: TokenizerType
}

export type TokenizerReply = { id: number; tokens: number } | { id: number; error: string }

interface Count {
  request: TokenizerRequest
  counter: { append(piece: string): number }
  position: number
}

/** Takes some hundredths of a second. */
const PIECE_LENGTH = 65_536

const counts: Count[] = []

self.addEventListener('message', ({ data: request }: MessageEvent<TokenizerRequest>) => {
  counts.push({ request, counter: createCounter(request.tokenizerType), position: 0 })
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

/** The reply, once the whole text is counted. */
function countPiece(count: Count): TokenizerReply | undefined {
  const { request, counter } = count
  const { id, text } = request
  try {
    const end = findPieceEnd(text, count.position + PIECE_LENGTH)
    const tokens = counter.append(text.slice(count.position, end))
    count.position = end
    if (end < text.length) return undefined
    if (text && tokens === 0) throw new Error('Draft tokenizer returned no tokens for non-empty input')
    return { id, tokens }
  } catch (error) {
    return { id, error: error instanceof Error ? error.message : String(error) }
  }
}

/** Not between the two halves of a character. */
function findPieceEnd(text: string, position: number): number {
  const unit = text.charCodeAt(position)
  return Math.min(text.length, unit >= 0xdc00 && unit <= 0xdfff ? position + 1 : position)
}
