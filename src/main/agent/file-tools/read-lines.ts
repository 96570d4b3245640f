import type { FileHandle } from 'node:fs/promises'
import { chooseLines, MAX_LINE_LENGTH, truncateLine } from '../../../shared/files/text-lines'
import type { ReadLines, ReadRequest } from '../../../shared/files/tool-requests'

/** A character takes no more of them in UTF-8. */
const BYTES_PER_CHARACTER = 4
const PIECE_BYTES = 262_144
const LINE_FEED = 10

/** Some lines of a text of any size. The rest is only counted, and of a long line only the beginning is kept. */
export async function readLines(
  file: FileHandle,
  wanted: Pick<ReadRequest, 'offset' | 'limit'>,
  signal?: AbortSignal,
): Promise<ReadLines> {
  const { startLine, limit } = chooseLines(wanted)
  const lines: string[] = []
  const current = Buffer.allocUnsafe((MAX_LINE_LENGTH + 1) * BYTES_PER_CHARACTER)
  let length = 0
  let totalLines = 1
  const isWanted = () => totalLines >= startLine && lines.length < limit
  const keep = (piece: Buffer, start: number, end?: number) => {
    if (isWanted()) length += piece.copy(current, length, start, end)
  }
  const finishLine = () => {
    if (isWanted()) lines.push(truncateLine(current.toString('utf8', 0, length)))
    length = 0
  }

  const pieces: AsyncIterable<Buffer> = file.createReadStream({ highWaterMark: PIECE_BYTES, autoClose: false, signal })
  for await (const piece of pieces) {
    let start = 0
    for (let end = piece.indexOf(LINE_FEED); end !== -1; end = piece.indexOf(LINE_FEED, start)) {
      keep(piece, start, end)
      finishLine()
      totalLines++
      start = end + 1
    }
    keep(piece, start)
  }
  finishLine()
  return { content: lines.join('\n'), startLine, endLine: startLine + Math.max(0, lines.length - 1), totalLines }
}
