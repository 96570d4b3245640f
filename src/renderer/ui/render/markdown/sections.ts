/**
 * Reading a text takes longer than its length says: the parser goes back for every open mark, list and quote. So a long
 * text is cut into sections that are read each for itself, and where a block grows beyond what anybody writes for
 * readers, the rest of it stays as it was written.
 */
export interface Section {
  text: string
  /** Not to be read as Markdown. */
  isPlain: boolean
  /** The section ends within this code block. */
  openCode?: OpenCode
}

export interface OpenCode {
  /** Where it goes on in the text. */
  end: number
  fence: string
  /** How far the fence stands from the start of its line. */
  indent: number
  isInside: boolean
}

export interface SplitText {
  text: string
  sections: Section[]
  /** Where the last section begins. */
  last: Place
}

interface Place {
  start: number
  isPlain: boolean
  /** The code block that goes on here. */
  fence?: string
  openCode?: OpenCode
}

/** In characters of plain words that take as long to read: about 25 KB of an ordinary reply. */
const SECTION = 50_000
const HEAVIEST_BLOCK = 5 * SECTION
const HEAVIEST_PARAGRAPH = 30_000
const LINE = 20
const LIST_ITEM = 50
const CODE_BLOCK = 300

/** The browser lays out a plain section at once. */
const LONGEST_PLAIN_SECTION = 10_000

/** Lists and quotes within each other, by their marks at the start of a line and by its indent. */
const DEEPEST_MARKS = 40
const DEEPEST_INDENT = 100

/** What is longer than this is no formula, and does not hold a section together. */
export const LONGEST_FORMULA = 4_000

/** Gives the same sections as for the whole text, however it grows; those that are finished are the same objects. */
export function splitGrowingText(text: string, previous?: SplitText): SplitText {
  const isLonger = previous && text.startsWith(previous.text.slice(0, previous.last.start))
  const sections = isLonger ? previous.sections.slice(0, -1) : []
  let last: Place = isLonger ? previous.last : { start: 0, isPlain: false }
  for (let next = findNext(text, last); next; next = findNext(text, last)) {
    const { isPlain, start } = last
    if (next.start > start) sections.push({ text: text.slice(start, next.start), isPlain, openCode: next.openCode })
    last = next
  }
  sections.push({ text: text.slice(last.start), isPlain: last.isPlain })
  return { text, sections, last }
}

/** All of a code block of which a section shows the beginning. `text` is the whole text. */
export function completeCode(beginning: string, text: string, { end, fence, indent, isInside }: OpenCode): string {
  const isLineCut = text.charAt(end - 1) !== '\n'
  const rest = text.slice(end).replace(/\n$/, '').split('\n')
  const isOver = (line: string) => closesFence(line, fence) || (isInside && /^[^\s>]/.test(line))
  const length = rest.findIndex((line, index) => (index > 0 || !isLineCut) && isOver(line))
  const lines = length < 0 ? rest : rest.slice(0, length)
  const marks = new RegExp(`^[ \\t>]{0,${indent}}`)
  const code = lines.map((line, index) => (index > 0 || !isLineCut ? line.replace(marks, '') : line)).join('\n')
  // The parser has put a line break behind the beginning.
  return `${isLineCut ? beginning.slice(0, -1) : beginning}${code}\n`
}

/** The addresses and notes that links and footnotes name, ready to stand below another part of the text. */
export function findDefinitions(text: string): string {
  const definitions = text.match(/^ {0,3}\[[^\]\n]{1,200}\]:[ \t]+\S.{0,2000}$/gm) ?? []
  return definitions.length ? `\n\n${definitions.slice(0, MOST_DEFINITIONS).join('\n')}` : ''
}

const MOST_DEFINITIONS = 200

function findNext(text: string, place: Place): Place | undefined {
  return place.isPlain ? findNextAfterPlain(text, place) : findNextAfterMarkdown(text, place)
}

function findNextAfterMarkdown(text: string, { start }: Place): Place | undefined {
  let weight = 0
  let paragraph = 0
  let fence = ''
  let isFenceInside = false // a list or a quote
  let fenceIndent = 0
  let listIndent = Number.POSITIVE_INFINITY
  let formula = Number.NEGATIVE_INFINITY
  for (let at = start, end = at; at < text.length; at = end + 1) {
    end = findLineEnd(text, at)
    if (isFenceInside && /[^\s>]/.test(text.charAt(at))) fence = ''
    if (fence) {
      weight += end - at + 1
      if (weight > HEAVIEST_BLOCK) {
        const start = findBreak(text, at, end - (weight - HEAVIEST_BLOCK))
        const openCode = { end: start, fence, indent: fenceIndent, isInside: isFenceInside }
        return { start, isPlain: true, fence: isFenceInside ? undefined : fence, openCode }
      }
      if (closesFence(text.slice(at, end), fence)) fence = ''
      continue
    }
    const isNew = isNewBlock(text, at)
    const itemMark = matchAt(ITEM_MARK, text, at)
    const canEnd = (isNew && weight > SECTION) || (itemMark && weight > 2 * SECTION)
    if (canEnd && at - formula > LONGEST_FORMULA) return { start: at, isPlain: false }
    if (itemMark) listIndent = itemMark.length
    else if (isNew) listIndent = Number.POSITIVE_INFINITY

    if (weight > HEAVIEST_BLOCK) return { start: at, isPlain: true }

    const marks = matchAt(CONTAINERS, text, at)
    const depth = marks.replace(/\s/g, '').length
    if (depth > DEEPEST_MARKS || (depth > 0 && marks.length > DEEPEST_INDENT)) return { start: at, isPlain: true }
    const content = at + marks.length
    fence = matchAt(FENCE, text, content)
    fenceIndent = marks.length
    isFenceInside = depth > 0 || marks.length >= Math.min(listIndent, 4)
    weight += fence ? CODE_BLOCK : depth > 0 ? LIST_ITEM : LINE
    if (fence) continue

    if (depth > 0 || content >= end || '|#\r'.includes(text.charAt(content))) paragraph = 0
    const left = Math.min(HEAVIEST_BLOCK - weight, HEAVIEST_PARAGRAPH - paragraph)
    const line = weigh(text, at, end, left)
    if (line.end < end) return { start: findBreak(text, at, line.end), isPlain: true }
    weight += line.weight
    paragraph += line.weight + LINE
    if (line.weight > end - at)
      for (const { 0: mark, index } of text.slice(at, end).matchAll(FORMULA_MARK)) {
        const opens = mark === '\\[' || (mark === '$$' && at + index - formula > LONGEST_FORMULA)
        formula = opens ? at + index : Number.NEGATIVE_INFINITY
      }
  }
  return undefined
}

/** Goes on until the block is over that became too much. */
function findNextAfterPlain(text: string, { start, fence }: Place): Place | undefined {
  const longest = start + LONGEST_PLAIN_SECTION
  for (let at = start, end = at; at < text.length; at = end + 1) {
    end = findLineEnd(text, at, longest + 1)
    if (!fence && at > start && isNewBlock(text, at)) return { start: at, isPlain: false }
    if (end > longest) return { start: findBreak(text, at > start ? at : start + 1, longest), isPlain: true, fence }
    if (fence && end < text.length && closesFence(text.slice(at, end), fence)) return { start: end + 1, isPlain: false }
  }
  return undefined
}

const CONTAINERS = /(?:[ \t>]|(?:[-+*]|\d{1,9}[.)])(?=[ \t])){0,200}/y
const ITEM_MARK = /(?:[-+*]|\d{1,9}[.)])[ \t]/y
const FENCE = /`{3,}(?=[^`\n]*(?:\n|$))|~{3,}/y
const FORMULA_MARK = /\$\$|\\[[\]]/g

function matchAt(pattern: RegExp, text: string, at: number): string {
  pattern.lastIndex = at
  return pattern.exec(text)?.[0] ?? ''
}

function closesFence(line: string, fence: string): boolean {
  const marks = line.replace(/^[\s>]+/, '').trimEnd()
  return marks.startsWith(fence) && marks === fence.charAt(0).repeat(marks.length)
}

/** Whether no list, quote or paragraph above can reach this line, whatever follows. */
function isNewBlock(text: string, at: number): boolean {
  if (matchAt(MAY_GO_ON, text, at)) return false
  return matchAt(HEADING_OR_FENCE, text, at) !== '' || /\n[ \t\r]*\n$/.test(text.slice(Math.max(0, at - 20), at))
}

/** Indented, or the next item of a list. */
const MAY_GO_ON = /\s|[-+*](?:\s|$)|\d{1,9}(?:[.)](?:\s|$)|$)/y
const HEADING_OR_FENCE = /#{1,6} |`{3}|~{3}/y

function findLineEnd(text: string, from: number, longest = text.length): number {
  const length = text.slice(from, longest).indexOf('\n')
  return length < 0 ? Math.min(longest, text.length) : from + length
}

/** Between words, if there is a place nearby, and never within a character. */
function findBreak(text: string, earliest: number, latest: number): number {
  for (let at = latest; at > Math.max(earliest, latest - 200); at--) if (/\s/.test(text.charAt(at - 1))) return at
  return /[\uDC00-\uDFFF]/.test(text.charAt(latest)) ? latest - 1 : latest
}

const weights = new Uint8Array(128).fill(1)
for (const mark of '*_`[]!<~&\\|') weights[mark.charCodeAt(0)] = 10
weights['$'.charCodeAt(0)] = 40

/** Stops where the line becomes heavier than that. */
function weigh(text: string, start: number, end: number, heaviest: number): { weight: number; end: number } {
  let weight = 0
  let at = start
  for (; at < end && weight <= heaviest; at++) {
    const code = text.charCodeAt(at)
    weight += weights[code] ?? 1
    if (code !== PARENTHESIS || !text.startsWith('(data:image/', at)) continue
    // A picture within the text is long, and read in one go.
    const address = matchAt(/[^\s)]*/y, text, at)
    weight += address.length / 100
    at += address.length - 1
  }
  return { weight, end: weight > heaviest ? at : end }
}

const PARENTHESIS = '('.charCodeAt(0)
