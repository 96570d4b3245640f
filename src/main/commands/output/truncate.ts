// Cuts long outputs to whole lines. Works on bytes, as ten megabytes of short lines would take hundreds as texts.
const DEFAULT_MAX_LINES = 2000
const DEFAULT_MAX_BYTES = 51_200
const LINE_FEED = 0x0a

/** The first lines of a text, with a note of how many there are. */
export function headTruncate(text: string | Buffer, maxLines = DEFAULT_MAX_LINES, maxBytes = DEFAULT_MAX_BYTES) {
  const bytes = typeof text === 'string' ? Buffer.from(text) : text
  const total = countLines(bytes)
  if (total <= maxLines && bytes.length <= maxBytes) return bytes.toString()
  // Many lines are cut by their number alone, few long ones by their size, and one line always stays.
  let end = -1
  let lines = 0
  while (lines < Math.min(total, maxLines)) {
    const next = indexOrEnd(bytes.indexOf(LINE_FEED, end + 1), bytes.length)
    if (total <= maxLines && lines > 0 && next + 1 > maxBytes) break
    end = next
    lines++
  }
  return `${bytes.toString('utf8', 0, end)}\n\n[Output truncated. Showing first ${lines} of ${total} lines.]`
}

/** The last lines of a text, with a note of how many there are. */
export function tailTruncate(text: string | Buffer, maxLines = DEFAULT_MAX_LINES, maxBytes = DEFAULT_MAX_BYTES) {
  const bytes = typeof text === 'string' ? Buffer.from(text) : text
  const total = countLines(bytes)
  if (total <= maxLines && bytes.length <= maxBytes) return bytes.toString()
  let start = bytes.length + 1
  let lines = 0
  while (lines < Math.min(total, maxLines)) {
    const next = start < 2 ? 0 : bytes.lastIndexOf(LINE_FEED, start - 2) + 1
    if (total <= maxLines && lines > 0 && bytes.length - next + 1 > maxBytes) break
    start = next
    lines++
  }
  return `[Output truncated. Showing last ${lines} of ${total} lines.]\n\n${bytes.toString('utf8', start)}`
}

function countLines(bytes: Buffer): number {
  let lines = 1
  for (let at = bytes.indexOf(LINE_FEED); at >= 0; at = bytes.indexOf(LINE_FEED, at + 1)) lines++
  return lines
}

const indexOrEnd = (index: number, end: number) => (index < 0 ? end : index)
