/*
 * Holds what the ways of cutting text share: the size limits, the merging of small pieces into
 * chunks and the making of documents. A subclass supplies `splitText`, which `createDocuments`
 * calls for each text, giving every chunk its own copy of that text's metadata.
 * `splitTextWithRegex` yields pieces that `mergeSplits` can put together up to `maxSize`. The
 * sizes already warned about are shared by all instances in the process.
 */
import { getLogger } from '../../../logging/logger'
import type { SizeOptions } from './chunk-options'
import { Document, type Metadata } from './document'

const log = getLogger('retrieval')
/** One line for each size is enough: a long text can have thousands of such chunks. */
const reportedSizes = new Set<number>()

/** Cuts texts into chunks of a limited size that share a little text with their neighbours. */
export abstract class TextTransformer {
  protected readonly maxSize: number
  protected readonly overlap: number
  /**
   * The unit of `maxSize` and `overlap`: characters by default, tokens where a subclass counts
   * those.
   */
  protected readonly lengthFunction: (text: string) => number
  protected readonly keepSeparator: boolean | 'start' | 'end'
  private readonly stripWhitespace: boolean
  private addStartIndex: boolean

  constructor(options: SizeOptions = {}) {
    const { maxSize = 4000, overlap = 200, keepSeparator = false, addStartIndex = false } = options
    if (overlap > maxSize) {
      throw new Error(`Got a larger chunk overlap (${overlap}) than chunk size (${maxSize}), should be smaller.`)
    }
    this.maxSize = maxSize
    this.overlap = overlap
    this.lengthFunction = options.lengthFunction ?? (text => text.length)
    this.keepSeparator = keepSeparator
    this.addStartIndex = addStartIndex
    this.stripWhitespace = options.stripWhitespace ?? true
  }

  abstract splitText(text: string): string[]

  setAddStartIndex(isWanted: boolean): void {
    this.addStartIndex = isWanted
  }

  createDocuments(texts: readonly string[], metadatas: readonly Metadata[] = []): Document[] {
    return texts.flatMap((text, index) => {
      let end = 0
      return this.splitText(text).map(chunk => {
        const metadata = { ...metadatas[index] }
        if (this.addStartIndex) {
          // Searching from the start would find an earlier repetition. With 'ab ab' cut into two
          // 'ab' and no overlap, the second search begins at 2 and finds 3, not 0. Going back by
          // the overlap allows for text that both chunks share.
          const start = text.indexOf(chunk, Math.max(0, end - this.overlap))
          end = start + chunk.length
          metadata.startIndex = start
        }
        return new Document({ text: chunk, metadata })
      })
    })
  }

  transformDocuments(documents: readonly Document[]): Document[] {
    return this.createDocuments(
      documents.map(({ text }) => text),
      documents.map(({ metadata }) => metadata),
    )
  }

  splitDocuments(documents: readonly Document[]): Document[] {
    return this.transformDocuments(documents)
  }

  /** Nothing when no text is left. */
  protected joinDocs(pieces: readonly string[], separator: string): string | undefined {
    const text = pieces.join(separator)
    return (this.stripWhitespace ? text.trim() : text) || undefined
  }

  /** Puts small pieces together, as many as fit; the last ones of a chunk open the next. */
  protected mergeSplits(pieces: readonly string[], separator: string): string[] {
    const gap = separator ? this.lengthFunction(separator) : 0
    const chunks: string[] = []
    let group: { piece: string; length: number }[] = []
    let total = 0
    const close = () => {
      const text = this.joinDocs(
        group.map(({ piece }) => piece),
        separator,
      )
      if (text) chunks.push(text)
    }
    for (const piece of pieces) {
      const length = this.lengthFunction(piece)
      // `total` counts the pieces and the gaps between them. An empty group is never closed here,
      // so a piece that is too long by itself still gets in.
      if (group.length && total + gap + length > this.maxSize) {
        if (total > this.maxSize) this.reportLongChunk(total)
        close()
        const kept: typeof group = []
        total = 0
        // Must come after `close`, as it reverses the group in place. With pieces 'aa', 'bb',
        // 'cc', a space between, `maxSize` 5 and `overlap` 2, 'cc' would make 8, so 'aa bb' is
        // closed; 'bb' is kept and 'aa' no longer fits, which gives 'bb cc' next. Without the test
        // for a zero overlap, pieces of length 0 would be carried over.
        for (const last of group.reverse()) {
          if (!this.overlap || total + last.length > this.overlap) break
          total += last.length + (kept.length ? gap : 0)
          kept.push(last)
        }
        group = kept.reverse()
      }
      total += length + (group.length ? gap : 0)
      group.push({ piece, length })
    }
    close()
    return chunks
  }

  private reportLongChunk(size: number): void {
    if (reportedSizes.has(this.maxSize)) return
    reportedSizes.add(this.maxSize)
    log.warn(`Created a chunk of size ${size}, which is longer than the specified ${this.maxSize}`)
  }
}

/** An empty pattern cuts between characters. A separator that is kept ends its piece or, otherwise, begins the next. */
export function splitTextWithRegex(text: string, pattern: string, keep: boolean | 'start' | 'end' = false): string[] {
  if (!pattern) return [...text] // never within a character, whose halves would be no text
  const pieces: string[] = []
  let kept = ''
  let end = 0
  const add = (piece: string) => {
    if (piece) pieces.push(kept + piece)
  }
  // `matchAll` throws without the 'g' flag. For 'a,b' cut at ',', 'end' gives 'a,' and 'b', while
  // true or 'start' gives 'a' and ',b'.
  for (const { 0: separator, index } of text.matchAll(new RegExp(pattern, 'g'))) {
    const piece = text.slice(end, index)
    end = index + separator.length
    add(keep === 'end' ? piece + separator : piece)
    if (keep && keep !== 'end') kept = separator
  }
  add(text.slice(end))
  return pieces
}

/**
 * Lets a plain text serve as a pattern: 'a.b' becomes 'a\.b' and matches no other character in
 * place of the dot.
 */
export const escapePattern = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
