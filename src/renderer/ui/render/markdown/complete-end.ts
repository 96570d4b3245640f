/**
 * The end of a text that is being written, made whole: what has been opened is closed, and what cannot be shown yet
 * waits. Otherwise marks and addresses would appear for a moment, and the page would jump when they go.
 */
import { findCode } from './find-code'

export function completeEnd(text: string, patience = MOST_WAITING_LINES): string {
  if (patience === 0) return text
  const written = text.trimEnd()
  const lineStart = written.lastIndexOf('\n') + 1
  const line = written.slice(lineStart)

  const code = findCode(written).at(-1)
  if (code?.end === written.length) {
    const block = written.slice(code.start)
    const fence = /^(`{3,}|~{3,})/.exec(block.trimStart())?.[0]
    if (fence && code.start >= lineStart) return completeEnd(written.slice(0, code.start), patience - 1)
    if (fence) return isBeginningOf(fence, line) ? written.slice(0, lineStart - 1) : written
    if (!block.startsWith('`')) return written
  }
  if (isInFormula(written)) return written
  const completed = completeLine(line)
  const isWaiting = UNDECIDED_LINE.test(completed) || isWaitingTable(written.split('\n').reverse())
  if (!isWaiting) return written.slice(0, lineStart) + completed
  return completeEnd(written.slice(0, lineStart), patience - 1)
}

/** Each of them has the text looked at again, and somebody may send thousands. */
const MOST_WAITING_LINES = 10

/** Marks that can begin a list, a heading, a rule or a picture; footnotes are shown when the text is complete. */
const UNDECIDED_LINE = /^[\s>]*(?:[-+*=#_>\s]+|\d+[.)]|!|\[\^.*)$/

function isBeginningOf(fence: string, line: string): boolean {
  const marks = line.replace(/^[\s>]+/, '')
  return marks !== '' && marks !== fence && fence.startsWith(marks)
}

/** Between two lines of `$$`. */
function isInFormula(text: string): boolean {
  return (text.match(/^[ \t>]*\$\$[^$\n]*$/gm)?.length ?? 0) % 2 === 1
}

/** The first row of a table is a plain line until the row of dashes below it is complete. */
function isWaitingTable(lines: string[]): boolean {
  const [last = '', previous = '', beforeThat = ''] = lines
  if (!isRow(last)) return false
  if (!isRow(previous)) return true
  return !isRow(beforeThat) && /^[\s>|:-]*$/.test(last) && countCells(last) < countCells(previous)
}

const isRow = (line: string) => /^[\s>]*\|/.test(line)
const countCells = (row: string) =>
  row
    .trim()
    .replace(/^\||\|$/g, '')
    .split('|').length

/** Escapes, code, formulas, links and pictures as a whole where they are complete; then what emphasizes. */
const MARKS =
  /\\(?:.|$)|(`+)(?!`).*?[^`]\1(?!`)|`+|\$[^$]+\$|\$|(!?)\[[^\][]*(?:(\]\((?:[^\s()]|\([^\s()]*\))*)(\)?)|\])?|\*\*|__|~~|\*|_/g

/** What is longer than this is no formula. */
const LONGEST_WAIT = 200

/** Marks within marks: those of a text for readers. */
const DEEPEST_MARKS = 10

function completeLine(line: string): string {
  const open: string[] = []
  const end = (length: number, mark = '') => line.slice(0, length).trimEnd() + mark + open.toReversed().join('')
  for (const match of line.matchAll(MARKS)) {
    const [mark, , picture, address, closed] = match
    const at = match.index
    const previous = line.charAt(at - 1)
    const next = line.charAt(at + mark.length)
    const canWait = line.length - at < LONGEST_WAIT
    if (mark === '\\' || mark === '\\(' || mark === '\\[' || (mark === '$' && !/[\s\d]/.test(next))) {
      if (canWait) return end(at)
    } else if (/^`+$/.test(mark)) {
      return next ? end(line.length, mark) : end(at)
    } else if (/^!?\[/.test(mark)) {
      if (next || closed) continue
      if (picture) return end(at)
      if (address) return end(line.length, ')')
    } else if (/^[*_~]/.test(mark)) {
      const opening = open.lastIndexOf(mark)
      if (opening >= 0 && !/\s/.test(previous)) open.length = opening
      else if (!next) return end(at)
      else if (!/[\p{L}\p{N}]/u.test(previous) && /[\p{L}\p{N}*_`"“([]/u.test(next)) open.push(mark)
    }
  }
  return open.length > DEEPEST_MARKS ? line : end(line.length)
}
