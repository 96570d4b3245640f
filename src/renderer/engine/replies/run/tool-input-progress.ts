// How far a model has come with writing the input of a tool call.
import {
  PREPARING_PROGRESS_MIN_DURATION_MS,
  PREPARING_PROGRESS_MIN_LINES,
  PREPARING_PROGRESS_MIN_SIZE_KB,
  type PreparingProgress,
} from '../../../core/session/streaming'
import { getToolTraits, type ToolTraits } from '../../../core/tools/tools'

/**
 * Reads the JSON text of an input piece by piece and counts on the way. Parsing the whole text again for every piece
 * would take seconds for a file of 100 KB.
 */
export class ToolInputProgress {
  /**
   * Bytes of the JSON text itself, with its punctuation and escapes, not of the decoded values.
   */
  private bytes = 0
  /** The objects and lists that are open, "{[{" for one in a list. */
  private open = ''
  /** The field that is being read, of the outermost object and of an object in its list. */
  private keys: string[] = []
  /**
   * True after an opening brace, or a comma in an object, where the next string is a key and not a
   * value.
   */
  private expectsKey = false
  /**
   * Index of the newest object in a list of the outermost object; -1 until there is one.
   */
  private edit = -1
  /**
   * The string that is being read, null between strings. A key is collected, a value only counted.
   */
  private text: { lines: LineCounter } | { key: string } | null = null
  /**
   * The escape as far as it is read. It outlives a call of append, since a piece may end within
   * it.
   */
  private escape = ''
  private readonly fields = new Map<string, LineCounter>()

  /**
   * Pieces must come in order and once each, for the state goes on where the last piece ended.
   */
  append(json: string): void {
    for (const character of json) {
      this.bytes += utf8Length(character)
      if (this.text) this.readInText(character)
      else this.readBetweenTexts(character)
    }
  }

  getProgress(toolName: string | undefined, elapsedMs: number): PreparingProgress | undefined {
    if (this.bytes === 0 || elapsedMs < PREPARING_PROGRESS_MIN_DURATION_MS) return undefined
    const lines = this.countLines(getToolTraits(toolName).progress)
    if (lines !== undefined) {
      // Once the counted field has begun, size is no substitute: 5000 characters on one line give
      // undefined.
      return lines >= PREPARING_PROGRESS_MIN_LINES ? { kind: 'lines', value: lines } : undefined
    }
    const kilobytes = Math.round((this.bytes / 1024) * 10) / 10
    return kilobytes >= PREPARING_PROGRESS_MIN_SIZE_KB ? { kind: 'size_kb', value: kilobytes } : undefined
  }

  private readBetweenTexts(character: string): void {
    switch (character) {
      case '{':
      case '[':
        if (this.open === '{[' && character === '{') this.edit++
        this.open += character
        this.expectsKey = character === '{'
        break
      case '}':
      case ']':
        this.open = this.open.slice(0, -1)
        this.expectsKey = false
        break
      case ',':
        this.expectsKey = this.open.endsWith('{')
        break
      case '"':
        this.text = this.expectsKey ? { key: '' } : { lines: new LineCounter() }
        // Entered as soon as the string opens, so that an unfinished text counts already. A later
        // string of the same name replaces it.
        if ('lines' in this.text) this.fields.set(this.nameField(), this.text.lines)
        this.expectsKey = false
    }
  }

  private readInText(character: string): void {
    if (this.escape) {
      this.escape += character
      if (this.escape.startsWith('\\u') && this.escape.length < 6) return
      this.addToText(JSON_ESCAPES[this.escape] ?? String.fromCharCode(Number.parseInt(this.escape.slice(2), 16)))
      this.escape = ''
    } else if (character === '\\') this.escape = character
    else if (character !== '"') this.addToText(character)
    else {
      // Stored by depth, 0 for the outermost object and 2 for one in its list, so the outer key
      // survives while inner ones are read.
      if (this.text && 'key' in this.text) this.keys[this.open.length - 1] = this.text.key
      this.text = null
    }
  }

  private addToText(character: string): void {
    if (!this.text) return
    if ('key' in this.text) this.text.key += character
    else this.text.lines.add(character)
  }

  private nameField(): string {
    if (this.open === '{') return this.keys[0] ?? ''
    // Strings in other places share the empty name, so that a nested "code" can't pass for the
    // outer one.
    return this.open === '{[{' && this.keys[0] === 'edits' ? `${this.edit}.${this.keys[2]}` : ''
  }

  private countLines(source: ToolTraits['progress']): number | undefined {
    if (!source) return undefined
    if (source !== 'edits') return this.fields.get(source)?.total
    const edits: LineCounter[] = []
    for (let index = 0; index <= this.edit; index++) {
      const text = this.fields.get(`${index}.new_text`) ?? this.fields.get(`${index}.old_text`)
      if (text) edits.push(text)
    }
    if (edits.length === 0) return (this.fields.get('new_text') ?? this.fields.get('old_text'))?.total
    // Several edits count as if joined by line breaks, so an empty text adds one line; a single
    // empty one gives 0.
    return edits.length === 1 ? edits[0]?.total : edits.reduce((sum, { breaks }) => sum + breaks + 1, 0)
  }
}

/** Counts the line breaks of every system, as editors do. */
class LineCounter {
  breaks = 0
  private isEmpty = true
  private last = ''

  get total(): number {
    return this.isEmpty ? 0 : this.breaks + 1
  }

  add(character: string): void {
    // In \r\n only the \r counts. As the last character is kept, this holds across pieces too.
    if (character === '\r' || (character === '\n' && this.last !== '\r')) this.breaks++
    this.last = character
    this.isEmpty = false
  }
}

const JSON_ESCAPES: Readonly<Record<string, string>> = {
  '\\n': '\n',
  '\\r': '\r',
  '\\t': '\t',
  '\\b': '\b',
  '\\f': '\f',
  '\\"': '"',
  '\\\\': '\\',
  '\\/': '/',
}

/**
 * Expects one code point: "ä" gives 2, an emoji 4.
 */
function utf8Length(character: string): number {
  const code = character.codePointAt(0) ?? 0
  if (code < 0x80) return 1
  if (code < 0x800) return 2
  return code < 0x10000 ? 3 : 4
}
