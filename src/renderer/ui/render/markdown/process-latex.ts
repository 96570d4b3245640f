import { findCode, type Stretch } from './find-code'

/**
 * Writes formulas the way the parser reads them, between dollars, and escapes the dollars that are money. Code stays
 * as it is.
 */
export function processLaTeX(text: string): string {
  if (!/\$|\\[([]/.test(text)) return text
  const placeholder = findUnusedCharacter(text)
  const code = findCode(text)
  const hidden = replaceStretches(text, code, () => placeholder)
  let end = 0
  const parts: string[] = []
  for (const formula of findFormulas(hidden)) {
    parts.push(escapeMoney(hidden.slice(end, formula.start)), escapeBrackets(hidden, formula))
    end = formula.end
  }
  parts.push(escapeMoney(hidden.slice(end)))

  let next = 0
  return parts.join('').replaceAll(placeholder, () => {
    const { start, end } = code[next++] ?? { start: 0, end: 0 }
    return text.slice(start, end)
  })
}

function replaceStretches(text: string, stretches: Stretch[], replace: (stretch: Stretch) => string): string {
  const parts: string[] = []
  let end = 0
  for (const stretch of stretches) {
    parts.push(text.slice(end, stretch.start), replace(stretch))
    end = stretch.end
  }
  return parts.join('') + text.slice(end)
}

/** For private use: no text means anything by it. */
function findUnusedCharacter(text: string): string {
  let code = 0xe000
  while (text.includes(String.fromCharCode(code))) code++
  return String.fromCharCode(code)
}

/** Everything between `$$` and `$$`, `$` and `$`, `\[` and `\]`, `\(` and `\)`; the short forms end with their line. */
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
      if (end === Infinity || (!ownLines && findNext('\n', start) < end)) continue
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

/** A dollar before a number would begin a formula. */
function escapeMoney(text: string): string {
  return text.replace(/\\.|\$(?=\d)/gs, match => (match === '$' ? '\\$' : match))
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
