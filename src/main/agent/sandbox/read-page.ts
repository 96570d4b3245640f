import type { FileHandle } from 'node:fs/promises'
import { MAX_LINE_LENGTH, truncateLine } from '../../../shared/files/text-lines'
import type { ReadLines } from '../../../shared/files/tool-requests'

/** Of what comes back, written as JSON. */
const MAX_CONTENT_BYTES = 45_000

interface Page {
  /** From 1 on. */
  startLine: number
  limit: number
}

/** Some lines of a text of any size, no more of them than a model should get at once. */
export async function readPage(file: FileHandle, { startLine, limit }: Page, signal?: AbortSignal): Promise<ReadLines> {
  const lines: string[] = []
  let totalLines = 0
  let bytes = 0
  let isFull = false
  const take = (line: string) => {
    totalLines++
    if (totalLines < startLine || lines.length === limit || isFull) return
    const text = truncateLine(line)
    const cost = Buffer.byteLength(JSON.stringify(text)) - 2 + (lines.length ? 2 : 0)
    isFull = bytes + cost > MAX_CONTENT_BYTES
    if (isFull) return
    bytes += cost
    lines.push(text)
  }

  let rest = ''
  const pieces: AsyncIterable<string> = file.createReadStream({ encoding: 'utf8', autoClose: false, signal })
  for await (const piece of pieces) {
    const found = (rest + piece).split(/\r\n|\n|\r(?!$)/)
    rest = found.pop() ?? ''
    found.forEach(take)
    // Of an endless line the beginning is enough; a break may be half read.
    if (rest.length > MAX_LINE_LENGTH + 1) rest = rest.slice(0, MAX_LINE_LENGTH + 1) + (rest.endsWith('\r') ? '\r' : '')
  }
  if (rest) take(rest.replace(/\r$/, ''))
  if (startLine > Math.max(totalLines, 1))
    throw new Error(`Offset ${startLine} is beyond end of file (${totalLines} lines total)`)
  const endLine = lines.length ? startLine + lines.length - 1 : 0
  return { content: lines.join('\n'), startLine, endLine, totalLines }
}
