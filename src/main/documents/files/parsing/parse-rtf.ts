import { TextPieces } from './text-pieces'

/** What a group begins with whose text is no part of the document, such as its fonts and pictures. */
const IGNORED = new Set(
  `fonttbl colortbl stylesheet info pict nonshppict shprslt header headerl headerr headerf footer footerl footerr footerf
  deleted v`.split(/\s+/),
)
const CHARACTERS = new Map([
  ['emdash', '—'],
  ['endash', '–'],
  ['bullet', '•'],
  ['lquote', '‘'],
  ['rquote', '’'],
  ['ldblquote', '“'],
  ['rdblquote', '”'],
  ['~', '\u00a0'],
  ['_', '-'],
  ['\\', '\\'],
  ['{', '{'],
  ['}', '}'],
])
const BREAKS = new Map([
  ['tab', '\t'],
  ...['par', 'line', 'sect', 'page', '\n', '\r'].map(word => [word, '\n'] as const),
])
/** The encodings of fonts, by the number that the table of fonts gives them. */
const CHARSETS = new Map([
  [77, 'macintosh'],
  [128, 'shift_jis'],
  [129, 'euc-kr'],
  [134, 'gbk'],
  [136, 'big5'],
  [161, 'windows-1253'],
  [162, 'windows-1254'],
  [163, 'windows-1258'],
  [177, 'windows-1255'],
  [178, 'windows-1256'],
  [186, 'windows-1257'],
  [204, 'windows-1251'],
  [222, 'windows-874'],
  [238, 'windows-1250'],
])
/** Of documents whose fonts name none, where it is not called "windows-" and the number. */
const CODE_PAGES = new Map([
  [932, 'shift_jis'],
  [936, 'gbk'],
  [949, 'euc-kr'],
  [950, 'big5'],
  [65001, 'utf-8'],
])

/** A brace, a byte in hexadecimal, a word with its number, a sign, or text. */
const TOKEN = /[{}]|\\'([\da-f]{2})|\\([a-z]+)(-?\d+)? ?|\\(.)|[^\\{}\r\n]+|[\r\n]+/gisy

/** Ends with its group, and begins as that of the group around it. */
interface Format {
  isIgnored: boolean
  font: number
  /** So many characters stand behind each Unicode character, for programs that know none. */
  substitutes: number
}

/** The text of a document in the Rich Text Format: a line for each paragraph and row, a tab between cells. */
export function parseRtf(bytes: Buffer): string {
  const source = bytes.toString('latin1')
  const text = new TextPieces()
  const encodings = new Map<number, string>()
  let encoding = 'windows-1252'
  const around: Format[] = []
  let format: Format = { isIgnored: false, font: 0, substitutes: 1 }
  let isFontTable = false
  let toSkip = 0
  /** Waits for the rest of its word: in some encodings a character has two bytes. */
  let encoded = ''

  const finishWord = () => {
    if (encoded) text.add(decode(encoded, encodings.get(format.font) ?? encoding))
    encoded = ''
  }
  const addCharacters = (characters: string) => {
    const skipped = Math.min(toSkip, characters.length)
    toSkip -= skipped
    if (!format.isIgnored) encoded += characters.slice(skipped)
  }
  const followWord = (word: string, number: number | undefined) => {
    if (word === 'bin') TOKEN.lastIndex += Math.max(0, number ?? 0)
    else if (word === 'f') format.font = number ?? 0
    else if (word === 'uc') format.substitutes = number ?? 1
    else if (word === 'ansicpg') encoding = CODE_PAGES.get(number ?? 0) ?? `windows-${number}`
    else if (word === 'mac') encoding = 'macintosh'
    else if (word === 'fcharset' && isFontTable) encodings.set(format.font, CHARSETS.get(number ?? 0) ?? encoding)
    else if (word === 'shptxt') format.isIgnored = false
    else if (word === '*' || (IGNORED.has(word) && number !== 0)) format.isIgnored = true
    if (word === 'fonttbl') isFontTable = true
    if (format.isIgnored) return
    if (word === 'u') {
      text.add(String.fromCharCode(number ?? 0)) // negative ones count from the end
      toSkip = format.substitutes
    } else if (word === 'cell' || word === 'nestcell') text.breakInstead('\n', '\t')
    else if (word === 'row' || word === 'nestrow') text.breakInstead('\t', '\n')
    else {
      text.break(BREAKS.get(word) ?? '')
      text.add(CHARACTERS.get(word) ?? '')
    }
  }

  TOKEN.lastIndex = 0
  for (let token = TOKEN.exec(source); token; token = TOKEN.exec(source)) {
    const [whole, byte, word, number, sign] = token
    if (byte !== undefined) addCharacters(String.fromCharCode(Number.parseInt(byte, 16)))
    else if (word !== undefined || sign !== undefined) {
      finishWord()
      followWord(word ?? sign ?? '', number === undefined ? undefined : Number(number))
    } else if (whole === '{') {
      finishWord()
      around.push({ ...format })
    } else if (whole === '}') {
      finishWord()
      toSkip = 0
      format = around.pop() ?? format
      if (around.length < 2) isFontTable = false
    } else if (!/^[\r\n]/.test(whole)) addCharacters(whole)
  }
  finishWord()
  return text.toString()
}

function decode(characters: string, encoding: string): string {
  if (!/[\x80-\xff]/.test(characters)) return characters
  try {
    return new TextDecoder(encoding).decode(Buffer.from(characters, 'latin1'))
  } catch {
    return characters // in an encoding that nobody knows
  }
}
