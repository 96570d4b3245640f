/** A part of a text, by offsets; the end is exclusive. */
export interface Stretch {
  start: number
  end: number
}

/** A quote, or a list item by the columns that stand before its text. */
type Container = 'quote' | number

/**
 * Where a Markdown text holds code: fenced blocks, indented blocks and spans. Goes through the lines as the parser does
 * later, with the lists and quotes around them, at a small part of its cost.
 */
export function findCode(text: string): Stretch[] {
  const found: Stretch[] = []
  let containers: Container[] = []
  let fence: { marker: string; start: number } | undefined
  let paragraph: Stretch | undefined
  const endParagraph = () => {
    if (paragraph) findSpans(text, paragraph, found)
    paragraph = undefined
  }

  for (let start = 0, end = 0; start <= text.length; start = end + 1) {
    end = text.indexOf('\n', start)
    if (end < 0) end = text.length
    const line = new Line(text.slice(start, end))

    const open = containers.findIndex(container => !line.continues(container))
    if (open >= 0) {
      if (fence) found.push({ start: fence.start, end: start })
      fence = undefined
      // Plain text goes on with the paragraph above it, wherever that stands.
      if (!paragraph || line.startsBlock()) {
        endParagraph()
        containers = containers.slice(0, open)
      }
    }
    if (fence) {
      if (!line.closesFence(fence.marker)) continue
      found.push({ start: fence.start, end })
      fence = undefined
      continue
    }

    for (let next = line.takeContainer(!!paragraph); next; next = line.takeContainer(!!paragraph)) {
      endParagraph()
      containers = [...containers, next]
    }
    const offset = start + line.taken
    const marker = line.takeFence()
    if (marker) {
      endParagraph()
      fence = { marker, start: offset }
    } else if (line.isBlank()) {
      endParagraph()
    } else if (!paragraph && line.indent() >= 4) {
      found.push({ start: offset, end })
    } else {
      paragraph = { start: paragraph?.start ?? offset, end }
      if (line.isHeadingOrRule()) endParagraph()
    }
  }
  endParagraph()
  if (fence) found.push({ start: fence.start, end: text.length })
  return found
}

const RULE = /^[ \t]*([-*_])(?:[ \t]*\1){2,}[ \t\r]*$/
const HEADING = /^[ \t]*(?:#{1,6}(?:\s|$)|=+[ \t\r]*$)/
const FENCE = /^[ \t]*(`{3,}(?=[^`]*$)|~{3,})/
const QUOTE_MARK = /^[ \t]*> ?/
const LIST_MARK = /^[ \t]*(?:[-+*]|\d{1,9}[.)])(?=\s|$)/
/** Within a paragraph, most numbers and dashes at the start of a line are just that. */
const LIST_MARK_IN_PARAGRAPH = /^[ \t]*(?:[-+*]|1[.)])(?=[ \t]+\S)/

/** One line, from which the marks of lists and quotes are taken one after the other. */
class Line {
  taken = 0

  constructor(private rest: string) {}

  isBlank = () => this.rest.trim() === ''
  isHeadingOrRule = () => HEADING.test(this.rest) || RULE.test(this.rest)
  startsBlock = () =>
    this.isBlank() || [HEADING, RULE, FENCE, QUOTE_MARK, LIST_MARK].some(pattern => pattern.test(this.rest))

  /** In columns: a tab reaches to the next fourth one. */
  indent(): number {
    let columns = 0
    for (const character of this.rest) {
      if (character === ' ') columns++
      else if (character === '\t') columns += 4 - (columns % 4)
      else break
    }
    return columns
  }

  continues(container: Container): boolean {
    if (container === 'quote') return this.indent() < 4 && this.take(QUOTE_MARK) !== undefined
    if (this.isBlank()) return true
    if (this.indent() < container) return false
    this.takeIndent(container)
    return true
  }

  takeContainer(inParagraph: boolean): Container | undefined {
    if (this.indent() >= 4 || RULE.test(this.rest)) return undefined
    if (this.take(QUOTE_MARK) !== undefined) return 'quote'
    const mark = this.take(inParagraph ? LIST_MARK_IN_PARAGRAPH : LIST_MARK)
    if (mark === undefined) return undefined
    // After five blanks and more, the first one belongs to the mark and the others to indented code.
    const space = this.indent() > 4 || this.isBlank() ? 1 : this.indent()
    this.takeIndent(space)
    return mark.length + space
  }

  takeFence(): string | undefined {
    return this.indent() < 4 ? this.take(FENCE)?.trimStart() : undefined
  }

  closesFence(marker: string): boolean {
    const text = this.rest.trim()
    return this.indent() < 4 && text.startsWith(marker) && text === marker.charAt(0).repeat(text.length)
  }

  private take(pattern: RegExp): string | undefined {
    const mark = pattern.exec(this.rest)?.[0]
    if (mark !== undefined) this.drop(mark.length)
    return mark
  }

  private takeIndent(columns: number): void {
    const blanks = this.rest.slice(0, this.rest.length - this.rest.trimStart().length)
    if (blanks.includes('\t')) {
      this.rest = ' '.repeat(Math.max(0, this.indent() - columns)) + this.rest.trimStart()
      this.taken += blanks.length
    } else this.drop(Math.min(columns, blanks.length))
  }

  private drop(length: number): void {
    this.rest = this.rest.slice(length)
    this.taken += length
  }
}

/** A span ends at the next run of backticks that is exactly as long as the one that began it. */
function findSpans(text: string, { start, end }: Stretch, found: Stretch[]): void {
  const runs = Array.from(text.slice(start, end).matchAll(/`+/g), ({ 0: run, index }) => ({
    at: start + index,
    length: run.length,
  }))
  const lastOfLength = new Map(runs.map((run, index) => [run.length, index]))
  for (let index = 0; index < runs.length; index++) {
    const { at, length } = runs[index] ?? { at: 0, length: 0 }
    const escaped = isEscaped(text, at) ? 1 : 0
    const wanted = length - escaped
    if ((lastOfLength.get(wanted) ?? 0) <= index) continue
    do index++
    while (runs[index]?.length !== wanted)
    found.push({ start: at + escaped, end: (runs[index]?.at ?? 0) + wanted })
  }
}

function isEscaped(text: string, offset: number): boolean {
  let backslashes = 0
  while (text[offset - 1 - backslashes] === '\\') backslashes++
  return backslashes % 2 === 1
}
