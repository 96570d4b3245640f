/*
 * Cuts text into sentences and packs them into chunks up to a target size, with maxSize as the
 * limit for adding another. Whole sentences from the end of one chunk can be repeated at the start
 * of the next. A sentence too long for a chunk is handled apart, first by words and then by
 * characters, as far as the options permit. Sentence ends are found by a pattern that looks at
 * what follows the mark and at the word before it.
 */
import { getLogger } from '../../../logging/logger'
import type { OptionsOf } from './chunk-options'
import { TextTransformer } from './text-transformer'

const log = getLogger('retrieval')

/** Keeps sentences whole as long as they fit. */
export class SentenceTransformer extends TextTransformer {
  private readonly targetSize: number
  private readonly sentenceEnders: ReadonlySet<string>
  private readonly fallbackToWords: boolean
  private readonly fallbackToCharacters: boolean

  constructor({ maxSize, overlap = 0, ...options }: OptionsOf<'sentence'>) {
    // Held below maxSize: an overlap of 12 with maxSize 10 becomes 9.
    super({ ...options, maxSize, overlap: Math.min(overlap, maxSize - 1) })
    // A chunk is closed once it reaches this size: with maxSize 50 that is 40.
    this.targetSize = options.targetSize ?? Math.floor(maxSize * 0.8)
    this.sentenceEnders = new Set(options.sentenceEnders ?? ['.', '!', '?'])
    this.fallbackToWords = options.fallbackToWords ?? true
    this.fallbackToCharacters = options.fallbackToCharacters ?? true
  }

  splitText(text: string): string[] {
    const chunks: string[] = []
    let group: string[] = []
    /** The first sentences of a group may only be repeated from the one before. */
    let repeated = 0
    // Writes a group only if it has something new; otherwise the last call could give a chunk of
    // mere repetition.
    const close = () => {
      if (group.length > repeated) chunks.push(group.join(' '))
      group = this.takeOverlap(group)
      repeated = group.length
    }
    for (const sentence of this.findSentences(text)) {
      const length = this.lengthFunction(sentence)
      if (length > this.maxSize) {
        // What came before is written first to keep the order. The overlap is then dropped, so the
        // pieces of a long sentence share nothing with their neighbours.
        close()
        group = []
        repeated = 0
        chunks.push(...this.splitSentence(sentence))
        continue
      }
      if (group.length && this.sizeOf([...group, sentence]) > this.maxSize) close()
      group.push(sentence)
      // Counting characters with maxSize 20 and target 16, "One two." and "Three four." make 8 + 1
      // + 11 = 20, which still fits and closes the chunk.
      if (this.sizeOf(group) >= this.targetSize) close()
    }
    close()
    return chunks.filter(chunk => chunk.trim())
  }

  private findSentences(text: string): string[] {
    const sentences: string[] = []
    let start = 0
    for (let end = 1; end <= text.length; end++) {
      if (!this.sentenceEnders.has(text.charAt(end - 1)) || !isSentenceEnd(text, start, end)) continue
      sentences.push(text.slice(start, end))
      start = end
    }
    // What follows the last sentence end is kept as a sentence too, unless it is blank.
    return [...sentences, text.slice(start)].map(sentence => sentence.trim()).filter(Boolean)
  }

  /**
   * Counts the joining spaces as well and expects at least one sentence.
   */
  private sizeOf(sentences: readonly string[]): number {
    const sizes = sentences.map(this.lengthFunction)
    return sizes.reduce((total, size) => total + size, 0) + (sentences.length - 1) * this.lengthFunction(' ')
  }

  private takeOverlap(group: readonly string[]): string[] {
    let first = group.length
    // Adds whole sentences from the back while they fit. With sizes 8, 5 and 6 and an overlap of
    // 12, the last two are taken: 5 + 1 + 6 = 12.
    while (this.overlap && first > 0 && this.sizeOf(group.slice(first - 1)) <= this.overlap) first--
    return group.slice(first)
  }

  private splitSentence(sentence: string): string[] {
    const pieces = this.fallbackToWords ? this.joinFitting(sentence.split(/\s+/), ' ') : []
    // A single piece means that words did not help, so characters come next.
    if (pieces.length > 1) return pieces
    // Spreading goes by code points, so an emoji is not cut in half.
    if (this.fallbackToCharacters) return this.joinFitting([...sentence], '')
    log.warn(`Sentence exceeds maxSize (${this.maxSize}) and fallbacks are disabled: "${sentence.slice(0, 50)}..."`)
    return [sentence]
  }

  private joinFitting(parts: readonly string[], joint: string): string[] {
    const pieces: string[] = []
    let current = ''
    for (const part of parts) {
      const longer = current ? `${current}${joint}${part}` : part
      if (this.lengthFunction(longer) <= this.maxSize) {
        current = longer
        continue
      }
      if (current) pieces.push(current)
      // Only true when joining words. For characters the joint is empty, which keeps the call
      // below from repeating itself without end.
      const isTooLong = joint && this.lengthFunction(part) > this.maxSize
      // With maxSize 5, "ab abcdefgh c" gives "ab", "abcde", "fgh" and "c": the word after a
      // divided one starts afresh.
      if (isTooLong) pieces.push(...(this.fallbackToCharacters ? this.joinFitting([...part], '') : [part]))
      current = isTooLong ? '' : part
    }
    return current ? [...pieces, current] : pieces
  }
}

function isSentenceEnd(text: string, start: number, end: number): boolean {
  // The pattern is shared and sticky: it matches only at lastIndex, which must be set before each
  // use.
  NEXT_SENTENCE.lastIndex = end
  const next = NEXT_SENTENCE.exec(text)
  if (!next) return false
  const lastWord =
    text
      .slice(start, end - 1)
      .split(/\s+/)
      .at(-1) ?? ''
  // At the end of the text nothing is captured and the sentence ends, even after "Dr". Before a
  // capital the last word decides, so "Dr. Smith" stays together. "3.50" and a following small
  // letter did not match at all.
  return !next[1] || !ABBREVIATION.test(lastWord)
}

const NEXT_SENTENCE = /\s+([A-Z])|\s*$/y
/** What stands before a dot that ends no sentence: titles, initials, numbers and hours. */
const ABBREVIATION = /^(?:Dr|Mr|Mrs|Ms|Prof|Sr|Jr|[A-Z](?:\.[A-Z])*|[a-z](?:\.[a-z])*|\d+|[AaPp]\.?[Mm])$/
