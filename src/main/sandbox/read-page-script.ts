/** Of what comes back, written as JSON. */
const MAX_CONTENT_BYTES = 45_000

export interface PageRequest {
  filePath: string
  /** From 1 on. */
  startLine: number
  limit: number
  maxLineLength: number
}

/** A script for Node that prints some lines of a text of any size, as JSON. It runs confined, as commands do. */
export function buildSandboxReadScript(request: PageRequest): string {
  return `const { filePath, startLine, limit, maxLineLength, maxBytes } = ${JSON.stringify({ ...request, maxBytes: MAX_CONTENT_BYTES })}
const lines = []
let totalLines = 0
let bytes = 0
let isFull = false
function take(line) {
  totalLines++
  if (totalLines < startLine || lines.length === limit || isFull) return
  const text = line.length > maxLineLength ? line.slice(0, maxLineLength - 3) + '...' : line
  const cost = Buffer.byteLength(JSON.stringify(text)) - 2 + (lines.length ? 2 : 0)
  isFull = bytes + cost > maxBytes
  if (isFull) return
  bytes += cost
  lines.push(text)
}
async function read() {
  let rest = ''
  for await (const piece of require('node:fs').createReadStream(filePath, 'utf8')) {
    const pieces = (rest + piece).split(/\\r\\n|\\n|\\r(?!$)/)
    rest = pieces.pop()
    pieces.forEach(take)
    // Of an endless line the beginning is enough; a break may be half read.
    if (rest.length > maxLineLength + 1) rest = rest.slice(0, maxLineLength + 1) + (rest.endsWith('\\r') ? '\\r' : '')
  }
  if (rest) take(rest.replace(/\\r$/, ''))
  if (startLine > Math.max(totalLines, 1))
    throw new Error('Offset ' + startLine + ' is beyond end of file (' + totalLines + ' lines total)')
  const endLine = lines.length ? startLine + lines.length - 1 : 0
  process.stdout.write(JSON.stringify({ content: lines.join('\\n'), startLine, endLine, totalLines }))
}
read().catch(error => {
  process.stderr.write(error.message)
  process.exitCode = 1
})
`
}
