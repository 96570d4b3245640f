// A long text becomes blocks that a model reads, and these become small chunks that are searched.
import { flatMapAsync } from 'es-toolkit'
import { splitIntoPages } from '../../../shared/files/page-markers'
import { CarrowDocument } from '../retrieval/documents/carrow-document'
import type { Document } from '../retrieval/documents/document'

/** A block of structured text is closed once it is so long; plain text is cut into blocks of at most this. */
const PARENT_TARGET_CHARS = 1600
/**
 * Segments longer than this are cut first, and a block closes before a segment that would take it
 * beyond.
 */
const PARENT_HARD_CAP_CHARS = 2400
/**
 * About 112 tokens by the estimate below, since 448 / 4 = 112.
 */
const CHILD_SIZE_CHARS = 448
const CHILD_OVERLAP_CHARS = 64
const PLAIN_PARENT_OVERLAP_CHARS = 0
const STRUCTURED_CHUNKING_EXTENSIONS = new Set('md mdx json jsonl ts tsx js jsx py go'.split(' '))

/**
 * `parentOrder` equals the index in the returned array, and chunks use it to name their block.
 */
export interface ParentInput {
  parentOrder: number
  /** The heading above it, or its page. */
  sectionPath?: string
  text: string
  tokenEstimate: number
  charCount: number
}

export interface ChildInput {
  parentOrder: number
  /** Its place in the whole text. */
  chunkOrder: number
  sectionPath?: string
  rawText: string
  tokenEstimate: number
}

interface Segment {
  text: string
  sectionPath?: string
}

/**
 * Chunks are cut from the finished blocks and not from the whole text, so a chunk lies within one
 * block.
 */
export async function buildAttachmentChunks(
  text: string,
  filename: string,
): Promise<{ parents: ParentInput[]; children: ChildInput[] }> {
  const isStructured = selectAttachmentChunkingPipeline(filename) === 'structured'
  const parents = await (isStructured ? buildStructuredParentBlocks(text) : buildPlainParentBlocks(text))
  return { parents, children: await buildChildChunks(parents) }
}

export function selectAttachmentChunkingPipeline(filename: string): 'structured' | 'plain' {
  // The part behind the last dot counts: "notes.v2.MD" gives "md". A name without a dot gives the
  // empty string and is cut as plain text.
  const [, extension = ''] = /\.([^.]*)$/.exec(filename.toLowerCase()) ?? []
  return STRUCTURED_CHUNKING_EXTENSIONS.has(extension) ? 'structured' : 'plain'
}

/** What is embedded: a chunk alone often doesn't say what it is about. */
export function buildEmbeddedText(filename: string, sectionPath: string | undefined, text: string): string {
  return `[${sectionPath ? `${filename} > ${sectionPath}` : filename}]\n${text}`
}

/** Cuts at headings and empty lines, and around code, lists and tables. */
export function splitIntoStructuralSegments(text: string): Segment[] {
  const segments: Segment[] = []
  let block: string[] = []
  // Stays in force until the next heading. Levels are not nested: "### B" under "# A" gives "B".
  let sectionPath: string | undefined
  let isInFence = false
  let lastKind: LineKind = 'default'
  // Uses the section that holds at this moment, so it must run before a new heading sets
  // `sectionPath`. Blocks of mere whitespace are dropped.
  const flushBlock = () => {
    const text = block.join('\n').trim()
    if (text) segments.push({ text, sectionPath })
    block = []
    lastKind = 'default'
  }
  for (const line of text.replaceAll('\r\n', '\n').split('\n')) {
    if (line.trimStart().startsWith('```')) {
      // The opening fence closes what stood before it, and the closing one is pushed before the
      // flush, so both fence lines stay with their code.
      if (!isInFence) flushBlock()
      block.push(line)
      if (isInFence) flushBlock()
      isInFence = !isInFence
    } else if (isInFence) {
      // Nothing is examined inside a fence, so a `# note` in code is no heading and an empty line
      // doesn't cut.
      block.push(line)
    } else if (isHeadingLine(line)) {
      flushBlock()
      sectionPath = extractHeading(line)
      block.push(line)
    } else if (!line.trim()) {
      flushBlock()
    } else {
      const kind = kindOf(line)
      // Plain lines never cause a cut to what follows: "a", "|b|" stays one segment, so a table
      // keeps its introduction. "|b|", "a" gives two, as the table has set `lastKind`.
      if (lastKind !== 'default' && kind !== lastKind) flushBlock()
      block.push(line)
      lastKind = kind
    }
  }
  // Stores the last block, also when a fence was never closed.
  flushBlock()
  return segments
}

/**
 * Packs segments into blocks in their order, without splitting any that `splitOversizedSegment`
 * has left whole.
 */
async function buildStructuredParentBlocks(text: string): Promise<ParentInput[]> {
  const parents: ParentInput[] = []
  let pending: string[] = []
  let sectionPath: string | undefined
  let length = 0
  const close = () => {
    const text = pending.join('\n\n').trim()
    if (text) parents.push(toParent(text, parents.length, sectionPath))
    pending = []
    length = 0
  }
  const segments = await flatMapAsync(splitIntoStructuralSegments(text), splitOversizedSegment)
  for (const segment of segments) {
    // With 1000 characters pending, a segment of 1500 would make 2500, so the block closes at 1000
    // and the segment opens the next. `length` leaves out the two line breaks between segments, so
    // the joined text can be slightly longer than the cap.
    if (pending.length && length + segment.text.length > PARENT_HARD_CAP_CHARS) close()
    // A block bears the section of its first segment, even if later ones stand under other
    // headings.
    if (!pending.length) sectionPath = segment.sectionPath
    pending.push(segment.text)
    length += segment.text.length
    // 1500 and 900 make 2400, which the cap still admits; the block then closes here, being past
    // 1600.
    if (length >= PARENT_TARGET_CHARS) close()
  }
  close()
  return parents
}

async function splitOversizedSegment({ text, sectionPath }: Segment): Promise<Segment[]> {
  if (text.length <= PARENT_HARD_CAP_CHARS) return [{ text, sectionPath }]
  const pieces = await cut(CarrowDocument.fromText(text), PARENT_HARD_CAP_CHARS, 0)
  return pieces.map(({ text }) => ({ text, sectionPath }))
}

async function buildPlainParentBlocks(text: string): Promise<ParentInput[]> {
  // The section travels as metadata through the cut, so a block can still tell its page.
  const pages = splitIntoPages(text).map(({ text, sectionPath }) => ({ text, metadata: { sectionPath } }))
  const blocks = await cut(new CarrowDocument(pages, 'text'), PARENT_TARGET_CHARS, PLAIN_PARENT_OVERLAP_CHARS)
  return blocks.map(({ text, metadata }, index) =>
    toParent(text, index, (metadata as Pick<Segment, 'sectionPath'>).sectionPath),
  )
}

async function buildChildChunks(parents: readonly ParentInput[]): Promise<ChildInput[]> {
  const blocks = parents.map(({ text, parentOrder, sectionPath }) => ({ text, metadata: { parentOrder, sectionPath } }))
  const chunks = await cut(new CarrowDocument(blocks, 'text'), CHILD_SIZE_CHARS, CHILD_OVERLAP_CHARS)
  // The index runs on across blocks, so `chunkOrder` has no gaps where a new block starts.
  return chunks.map(({ text, metadata }, chunkOrder) => ({
    ...(metadata as Pick<ParentInput, 'parentOrder' | 'sectionPath'>),
    chunkOrder,
    rawText: text,
    tokenEstimate: estimateTokenCount(text),
  }))
}

const toParent = (text: string, parentOrder: number, sectionPath?: string): ParentInput => ({
  ...{ parentOrder, sectionPath, text },
  tokenEstimate: estimateTokenCount(text),
  charCount: text.length,
})

/**
 * Trims the chunks and drops empty ones before callers number them, which keeps their orders free
 * of gaps.
 */
async function cut(document: CarrowDocument, maxSize: number, overlap: number): Promise<Document[]> {
  const chunks = await document.chunk({ strategy: 'recursive', maxSize, overlap })
  for (const chunk of chunks) chunk.text = chunk.text.trim()
  return chunks.filter(({ text }) => text)
}

/**
 * Four characters count as one token, rounded up: 449 characters give 113.
 */
const estimateTokenCount = (text: string) => Math.ceil(text.length / 4)

/**
 * Matches "## Two" and "3.1) Scope", but not "#tag", which lacks the space, nor "3.1 Scope", which
 * lacks a dot or bracket behind the number.
 */
const HEADING = /^(?:#{1,6}|\d+(?:\.\d+)*[.)])\s+(?=\S)/
type LineKind = 'default' | 'table' | 'list'

const isHeadingLine = (line: string) => HEADING.test(line.trim())
const extractHeading = (line: string) => line.trim().replace(HEADING, '')

function kindOf(line: string): LineKind {
  const text = line.trim()
  // One bar in a line of three or more characters is enough: "a|b" is a table line, "||" is not.
  if (text.length > 2 && text.includes('|')) return 'table'
  return /^\s*(?:[-*+]|\d+[.)])\s/.test(line) ? 'list' : 'default'
}
