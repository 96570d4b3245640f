import { findCode, type Stretch } from './find-code'

/**
 * Writes formulas the way the parser reads them, between dollars, and escapes the dollars that are money. Code stays
 * as it is.
 */
export function processLaTeX(text: string): string {
  return processGrowingLaTeX(text).source
}

export interface ProcessedText {
  source: string
  /** The beginning that stays as it is, whatever follows. */
  settled: { text: string; source: string }
}

/** The same for a text that grows, of which only the end is looked at again. */
export function processGrowingLaTeX(text: string, previous?: ProcessedText): ProcessedText {
  const settled = previous && text.startsWith(previous.settled.text) ? previous.settled : { text: '', source: '' }
  const rest = text.slice(settled.text.length)
  if (!/\$|\\[([]/.test(rest)) return { source: settled.source + rest, settled }

  const placeholder = findUnusedCharacter(rest)
  const code = findCode(rest)
  const hidden = hideCode(rest, code, placeholder)
  let settledSource = ''
  let settledEnd = 0
  let source = ''
  let end = 0
  let hasOpenFormula = false
  for (const formula of [...findFormulas(hidden), { start: hidden.length, end: hidden.length }]) {
    const between = hidden.slice(end, formula.start)
    hasOpenFormula ||= /\$\$|\\\[/.test(between)
    const paragraph = hasOpenFormula ? 0 : findLastParagraph(between)
    if (paragraph > 0) {
      settledSource += source + escapeMoney(between.slice(0, paragraph))
      settledEnd = end + paragraph
      source = ''
    }
    const isLast = formula.start === hidden.length
    source += escapeMoney(between.slice(paragraph), isLast) + escapeBrackets(hidden, formula)
    end = formula.end
  }

  let shown = 0
  let shownLength = 0
  const showCode = (part: string) =>
    part.replaceAll(placeholder, () => {
      const piece = rest.slice(code[shown]?.start, code[shown]?.end)
      shown++
      shownLength += piece.length - 1
      return piece
    })
  const newlySettled = settled.source + showCode(settledSource)
  const settledText = text.slice(0, settled.text.length + settledEnd + shownLength)
  return {
    source: newlySettled + showCode(source),
    settled: { text: settledText, source: newlySettled },
  }
}

/** Where the last paragraph begins that no list, quote or formula can reach into; 0 when there is none. */
function findLastParagraph(text: string): number {
  for (let at = text.lastIndexOf('\n\n'); at > 0; at = text.lastIndexOf('\n\n', at - 1))
    if (/\p{L}/u.test(text.charAt(at + 2))) return at + 2
  return 0
}

function hideCode(text: string, code: Stretch[], placeholder: string): string {
  let hidden = ''
  let end = 0
  for (const stretch of code) {
    hidden += text.slice(end, stretch.start) + placeholder
    end = stretch.end
  }
  return hidden + text.slice(end)
}

/** For private use: no text means anything by it. */
function findUnusedCharacter(text: string): string {
  let code = 0xe000
  while (text.includes(String.fromCharCode(code))) code++
  return String.fromCharCode(code)
}

/** Everything between `$$` and `$$`, `$` and `$`, `\[` and `\]`, `\(` and `\)`. */
function findFormulas(text: string): Stretch[] {
  const found: Stretch[] = []
  // Where each closing mark comes next, so that a text full of opening marks is not searched again for each of them.
  const known = new Map<string, number>()
  const findNext = (mark: string, from: number) => {
    const place = known.get(mark)
    if (place !== undefined && (place >= from || place === Infinity)) return place
    const next = text.indexOf(mark, from)
    known.set(mark, next < 0 ? Infinity : next)
    return next < 0 ? Infinity : next
  }
  const opening = /\$\$?|\\[([]/g
  for (let match = opening.exec(text); match; match = opening.exec(text)) {
    const start = match.index
    const forms = FORMS.filter(([open]) => match?.[0].startsWith(open))
    for (const [open, close, ownLines] of forms) {
      const end = findNext(close, start + open.length)
      // Money ends with its line, a formula with its paragraph.
      const longest = open === '$' && !/\d/.test(text.charAt(start + 1)) ? '\n\n' : '\n'
      if (end === Infinity || (!ownLines && findNext(longest, start) < end)) continue
      if (open === '$' && !isFormula(text, start, end)) continue
      found.push({ start, end: end + close.length })
      break
    }
    opening.lastIndex = found.at(-1)?.start === start ? (found.at(-1)?.end ?? 0) : start + 1
  }
  return found
}

const FORMS = [
  ['$$', '$$', true],
  ['$', '$', false],
  ['\\[', '\\]', true],
  ['\\(', '\\)', false],
] as const

/** Whether two dollars belong together: "$5 to $10" is money, and so is "5 $ or 6 $". */
function isFormula(text: string, start: number, end: number): boolean {
  return /\S/.test(text.charAt(start + 1)) && /\S/.test(text.charAt(end - 1)) && !/\d/.test(text.charAt(end + 1))
}

/** The parser would take any two dollars for a formula. The last one may still begin one. */
function escapeMoney(text: string, isLast = false): string {
  return text.replace(/\\.|\$+/gs, (match, offset: number) => {
    if (match !== '$') return match
    return isLast && /^[^\s\d$](?:[^$\n]|\n(?!\n))*$/.test(text.slice(offset + 1)) ? match : '\\$'
  })
}

/** A formula over several lines stays so only where its marks have lines of their own; the parser reads no other. */
function escapeBrackets(text: string, { start, end }: Stretch): string {
  const formula = text.slice(start, end)
  if (formula.startsWith('\\(')) return `$${formula.slice(2, -2)}$`
  if (!formula.startsWith('$$') && !formula.startsWith('\\[')) return formula
  const content = formula.slice(2, -2)
  if (!content.trim()) return formula
  if (!content.includes('\n')) return `$$${content}$$`
  const before = text.slice(text.lastIndexOf('\n', start - 1) + 1, start)
  const after = text.slice(end, text.indexOf('\n', end) < 0 ? undefined : text.indexOf('\n', end))
  const hasOwnLines =
    /^[ \t>]*(?:(?:[-+*]|\d+[.)])[ \t]+)?$/.test(before) &&
    /^[ \t]*\n/.test(content) &&
    /\n[ \t>]*$/.test(content) &&
    !after.trim()
  return hasOwnLines ? `$$${content}$$` : `$$${joinLines(content)}$$`
}

function joinLines(formula: string): string {
  return formula.replace(/(?<!\\)%.*/g, '').replace(/[ \t]*\n[ \t>]*/g, ' ')
}
