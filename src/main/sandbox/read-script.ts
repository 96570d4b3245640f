const SANDBOX_READ_MAX_CONTENT_BYTES = 45_000

export interface ReadWindow {
  filePath: string
  /** Counted from 1. */
  startLine: number
  /** How many lines at most. */
  limit: number
  /** Longer lines are cut, and end in dots. */
  maxLineLength: number
}

/**
 * A script for Node that prints some lines of a text file as JSON: `content`, `startLine`, `endLine` and `totalLines`. It
 * runs confined, so it reads what a command could read, and keeps no more of the file than it prints.
 */
export function buildSandboxReadScript(window: ReadWindow): string {
  return `const wanted = ${JSON.stringify({ ...window, budget: SANDBOX_READ_MAX_CONTENT_BYTES })}${SCRIPT}`
}

const SCRIPT = String.raw`
const selected = []
let total = 0
let bytes = 0
let isFull = false
let line = ''
let length = 0

function endLine() {
  total++
  if (total >= wanted.startLine && selected.length < wanted.limit && !isFull) {
    const text = length > wanted.maxLineLength ? line.slice(0, wanted.maxLineLength - 3) + '...' : line
    const cost = Buffer.byteLength(JSON.stringify(text)) - 2 + (selected.length ? 2 : 0)
    isFull = bytes + cost > wanted.budget
    if (!isFull) selected.push(text)
    bytes += cost
  }
  line = ''
  length = 0
}

async function read() {
  let isAfterReturn = false
  for await (const chunk of require('fs').createReadStream(wanted.filePath, 'utf8')) {
    // Its line feed belongs to the carriage return before it.
    const text = isAfterReturn && chunk[0] === '\n' ? chunk.slice(1) : chunk
    const pieces = text.split(/\r\n|\n|\r/)
    pieces.forEach((piece, index) => {
      if (line.length < wanted.maxLineLength) line += piece.slice(0, wanted.maxLineLength)
      length += piece.length
      if (index < pieces.length - 1) endLine()
    })
    isAfterReturn = text.endsWith('\r')
  }
  if (length) endLine()
  if (wanted.startLine > Math.max(total, 1)) {
    throw new Error('Offset ' + wanted.startLine + ' is beyond end of file (' + total + ' lines total)')
  }
  const end = selected.length ? wanted.startLine + selected.length - 1 : 0
  console.log(JSON.stringify({ content: selected.join('\n'), startLine: wanted.startLine, endLine: end, totalLines: total }))
}

read().catch(error => {
  console.error(error.message)
  process.exitCode = 1
})
`
