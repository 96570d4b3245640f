import type { Handler } from 'htmlparser2'
import type { TextPieces } from './text-pieces'

/** Elements that stand for characters. */
const CHARACTERS = new Map([
  ['tab', '\t'],
  ['br', '\n'],
  ['cr', '\n'],
  ['line-break', '\n'],
  ['noBreakHyphen', '-'],
])
/** Formatting, older copies of the same text, what people have deleted, comments, and numbers of pages and notes. */
const IGNORED = new Set(['pPr', 'rPr', 'Fallback', 'tracked-changes', 'annotation', 'note-citation', 'fld'])

/**
 * Reads the paragraphs and tables of documents and slides: a line for each paragraph and row, a tab between cells.
 * The text stands in the elements `textIn`; notes that stand in the midst of it go to `notes`.
 */
export function runningText(text: TextPieces, textIn: readonly string[], notes = text): Partial<Handler> {
  let into = text
  let ignored = 0
  let texts = 0
  let paragraphs = 0
  return {
    onopentag(name, attributes) {
      const element = localName(name)
      if (ignored || IGNORED.has(element)) {
        ignored++
        return
      }
      if (textIn.includes(element)) texts++
      if (isParagraph(element) && paragraphs++) into.break('\n') // a text box inside another paragraph
      if (element === 'note-body') into = notes
      if (element === 's') into.break(' '.repeat(Math.min(Number(attributes['text:c'] ?? 1), 100)))
      into.break(CHARACTERS.get(element) ?? '')
    },
    ontext(characters) {
      if (texts && !ignored) into.add(characters)
    },
    onclosetag(name) {
      if (ignored) {
        ignored--
        return
      }
      const element = localName(name)
      if (textIn.includes(element)) texts--
      if (isParagraph(element)) {
        paragraphs--
        into.break('\n')
      }
      if (element === 'note-body') into = text
      if (element === 'page') into.break('\n')
      if (element === 'tc' || element === 'table-cell') into.breakInstead('\n', '\t')
      if (element === 'tr' || element === 'table-row') into.breakInstead('\t', '\n')
    },
  }
}

const isParagraph = (element: string) => element === 'p' || element === 'h'

/** Names are compared without their prefix, which each program chooses for itself. */
export function localName(name: string): string {
  return name.slice(name.indexOf(':') + 1)
}
