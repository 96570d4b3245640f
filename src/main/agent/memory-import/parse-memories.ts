// Takes single facts out of the notes that people and other agents have written.
import { isRecord } from '../../../shared/records'

/**
 * Success comes with at least one entry; finding nothing is an error of its own.
 */
export type ParsedMemories =
  | { ok: true; entries: string[] }
  | { ok: false; error: 'invalid-json' | 'chat-history-not-supported' | 'no-supported-entries' }

export function parseMemoryImport(fileName: string, text: string): ParsedMemories {
  if (/\.json$/i.test(fileName)) return parseJson(text)
  return keepUnique(parseMarkdownOrText(fileName, text))
}

// Lists

const LIST_KEYS = ['memories', 'memoryItems', 'memory_items', 'items', 'data']

function parseJson(text: string): ParsedMemories {
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    return { ok: false, error: 'invalid-json' }
  }
  // Stays undefined for a bare value such as 5, which then ends as 'no-supported-entries'.
  const list = findList(value)
  if (looksLikeChatHistory(list)) return { ok: false, error: 'chat-history-not-supported' }
  return keepUnique((list ?? []).flatMap(entry => readEntryText(entry) ?? []))
}

function findList(value: unknown): unknown[] | undefined {
  if (Array.isArray(value)) return value
  if (!isRecord(value)) return undefined
  // The order of the keys decides, and values that are no list are passed over: with "items": 5
  // beside a list in "memories", the latter is taken. An empty list still wins over later keys. An
  // object without any list counts as a single entry.
  const list = LIST_KEYS.map(key => value[key]).find(Array.isArray)
  return list ?? [value]
}

/** An export of whole conversations holds no facts. */
const looksLikeChatHistory = (list: unknown[] | undefined) =>
  list?.some(
    entry =>
      isRecord(entry) &&
      ('mapping' in entry || ('title' in entry && ('create_time' in entry || 'update_time' in entry))),
  ) ?? false

function readEntryText(entry: unknown): string | undefined {
  if (typeof entry === 'string') return entry
  if (!isRecord(entry)) return undefined
  // The first string wins even when it is empty; `text` is then not looked at.
  return [entry.content, entry.text, entry.memory].find(text => typeof text === 'string')
}

// Notes

/** Paragraphs and the items of lists. */
function parseMarkdownOrText(fileName: string, text: string): string[] {
  // Has to come first, as the patterns below know only \n as the end of a line.
  let notes = text.replace(/\r\n?/g, '\n')
  if (fileName.toLowerCase() === 'memory_summary.md') {
    // Cuts from that heading to the end of the text, then a version line at the very start. Under
    // other file names both stay.
    notes = notes.replace(/^##[^\S\n]+What's in Memory[^\S\n]*$[\s\S]*/im, '').replace(/^v\d+[^\S\n]*\n/, '')
  }
  notes = notes
    .replace(/^---\n(?:[\s\S]*?\n)??---(?:\n|$)/, '')
    // One without an end reaches to that of the text. To look for it from each beginning would take hours.
    .replace(/```[\s\S]*?(```|$)/g, '')
    .replace(/<!--[\s\S]*?(-->|$)/g, '')

  const entries: string[] = []
  let entry = ''
  const begin = (text: string) => {
    entries.push(entry)
    entry = text
  }
  // An entry stays open until a blank line, a heading or the next item closes it. So "- item" and
  // "  goes on" become "item goes on", while the text of a heading is dropped.
  for (const line of notes.split('\n').map(line => line.trim())) {
    const [, item] = /^(?:[-*+]|\d+[.)])\s+(.*)/.exec(line) ?? []
    if (!line || /^#{1,6}\s/.test(line)) begin('')
    else if (item !== undefined) begin(item)
    else entry = `${entry} ${line.replace(/^> ?/, '')}`
  }
  // The last entry has nothing after it that would close it. Empty ones are still among these and
  // go in `keepUnique`.
  return [...entries, entry]
}

function keepUnique(texts: readonly string[]): ParsedMemories {
  // Trimmed before the set is made, so "A" and " A " are one entry, kept where it came first.
  const entries = [...new Set(texts.map(text => text.trim()).filter(Boolean))]
  return entries.length ? { ok: true, entries } : { ok: false, error: 'no-supported-entries' }
}
