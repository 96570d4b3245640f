/**
 * What a catalogue must hold, for its test: values and tags are there again, and a text keeps to the marks, the script and
 * the form of address of its language.
 */
import en from './en.json'
import ownTexts from './own-texts.json'
import sameAsEnglish from './same-as-english.json'

type Texts = Readonly<Record<string, string>>
type Rules<Holds> = Readonly<Record<string, Holds>>

const english: Texts = { ...ownTexts, ...en }

/** A text that three languages have beyond the English ones. */
const EXTRA_KEY = 'Waiting for you...'

/** Chinese names and texts that are written without the blank beside Latin letters, and a question that the screen ends. */
const EXCEPTIONS = [
  'Parlane精选',
  '此ID的提供方已存在。继续将覆盖现有配置。',
  '¿Estás seguro de que quieres eliminar la base de conocimientos',
]

/** A line for each fault, with its key and its text. Each text may be there or not. */
export function findFaults(language: keyof typeof languageRules, texts: Texts): string[] {
  // Keys whose text may be the same as the English one in this language.
  const same: readonly string[] = sameAsEnglish[language]
  return Object.entries(texts).flatMap(([key, text]) => {
    const original = english[key]
    // With no original to compare, no rule can run, so an unknown key is the only fault given for
    // it.
    if (original === undefined) return key === EXTRA_KEY ? [] : [`no text of the program: ${key}`]
    // Exceptions excuse a text from the rules of its language alone. The common rules, which
    // compare it with the original, still apply.
    const broken = [
      ...Object.entries(commonRules).filter(([, holds]) => !holds(original, text)),
      ...Object.entries(languageRules[language]).filter(([, holds]) => !(holds(text) || EXCEPTIONS.includes(text))),
    ].map(([name]) => name)
    if (text === original && hasWords(original) && !same.includes(key)) broken.push('still English')
    return broken.map(name => `${name}: ${key} → ${text}`)
  })
}

/**
 * A text of nothing but blanks counts as missing. Only the keys of en.json are asked for, not
 * those of own-texts.json.
 */
export const listMissing = (texts: Texts): string[] => Object.keys(en).filter(key => !texts[key]?.trim())

/**
 * A rule returns true when the text is right. Its name opens the line of the fault, so a colon in
 * a name would break the test that splits there.
 */
const commonRules: Rules<(original: string, text: string) => boolean> = {
  'values {{…}}': (original, text) => haveSame(/\{\{[^}]*\}\}/g, original, text),
  // The same tags in a wrong order pass the comparison, as in "</b>x<b>". The nesting check
  // catches those.
  tags: (original, text) => haveSame(/<[^>]*>/g, original, text) && isNested(text),
  'lines and Markdown': (original, text) => listMarks(original) === listMarks(text),
  'blank at an end': (original, text) =>
    [/^\s*/, /\s*$/].every(end => original.match(end)?.[0] === text.match(end)?.[0]),
  'seam of a link': (original, text) =>
    original.startsWith(')') === text.startsWith(')') && original.endsWith('](') === text.endsWith(']('),
  'link or emoji': (original, text) => haveSame(/\]\([^)]*\)|\p{Extended_Pictographic}/gu, original, text),
  'name lost': (original, text) => NAMES.every(name => !name.test(original) || name.test(text)),
  'signs that nobody sees': (_, text) =>
    !/[\u200b-\u200f\u202a-\u202e\u2060-\u206f\ufeff\ufffd]|&(?:amp|lt|gt|quot|nbsp);|\S {2,}\S/.test(text) &&
    text === text.normalize('NFC'),
}

/**
 * A name must not follow a Latin letter or run on in small ones: "Esc" is found in "Esc," but not
 * in "Escape". The patterns have no g flag, because test() would then start the next text where
 * the last match ended.
 */
const NAMES = [
  'Parlane',
  '(?:ParlaneAI|AI Parlane)',
  'Loftwell',
  'Nelby',
  'OpenAI',
  'ChatGPT',
  'Claude',
  'DeepSeek',
  'MinerU',
  'GitHub',
  'wsl\\s--install',
  'Esc',
].map(name => new RegExp(`(?<![A-Za-z])${name}(?![a-z])`))

/**
 * Needs a pattern with the g flag. Without it, match() returns the first hit with its groups and
 * not all hits.
 */
const list = (text: string, pattern: RegExp) => text.match(pattern) ?? []
/**
 * Sorting lets a translation change the order of its values, but not their number: "{{a}} of
 * {{b}}" fits "{{b}}: {{a}}", while a second "{{a}}" does not.
 */
const haveSame = (pattern: RegExp, one: string, other: string) =>
  list(one, pattern).sort().join(' ') === list(other, pattern).sort().join(' ')

/** Of each line: heading or list item, and how much of it is bold. */
const listMarks = (text: string) =>
  text
    .split('\n')
    .map(line => `${line.match(/^(?:#+ |- |\d+\. |---$)/)?.[0]} ${list(line, /\*\*/g).length}`)
    .join('\n')

/**
 * Keeps the open tags on a stack, and each closing one must name the last. "<br/>" is passed over,
 * because a name here holds no slash, but a bare "<br>" counts as open and needs its end.
 */
function isNested(text: string): boolean {
  const open: string[] = []
  for (const [, closing, name] of text.matchAll(/<(\/?)([^>/]+)>/g)) {
    if (!closing) open.push(name ?? '')
    else if (open.pop() !== name) return false
  }
  return open.length === 0
}

const withoutTags = (text: string) => text.replace(/<[^>]*>/g, '')
/**
 * Three small Latin letters in a row make a word. "{{count}} MB" has none once its value is gone,
 * so it may stay as it is in English.
 */
const hasWords = (text: string) => /[a-z]{3}/.test(withoutTags(text).replace(/\{\{[^}]*\}\}/g, ''))
/**
 * Builds a rule that holds when no pattern matches. Tags are removed first, so that signs inside
 * them do not count; values in braces stay, since some rules look at what stands beside them.
 * Patterns must not have the g flag, or test() would remember its position between texts.
 */
const without =
  (...patterns: RegExp[]) =>
  (text: string) =>
    !patterns.some(pattern => pattern.test(withoutTags(text)))
const count = (text: string, sign: string) => text.split(sign).length - 1
/**
 * Either apostrophe will do, but not both in one text.
 */
const hasOneApostrophe = (text: string) => !(text.includes("'") && text.includes('’'))

/** Character sets of two bytes hold the characters of one script: those that only the other one uses are not in them. */
function writtenIn(encoding: string, firstBytes: number[], secondBytes: number[]): (text: string) => boolean {
  const decoder = new TextDecoder(encoding)
  // Pairs that mean nothing decode to U+FFFD instead of throwing, which does no harm, as only Han
  // characters are looked up. The byte ranges narrow the set further than the encoding does: GBK
  // as a whole also holds traditional characters, yet 設 must fail in zh-Hans.
  const known = new Set(firstBytes.flatMap(a => secondBytes.map(b => decoder.decode(Uint8Array.of(a, b)))))
  return text => list(text, /\p{Script=Han}/gu).every(character => known.has(character))
}
/**
 * Both ends are included: 0xa1 to 0xfe gives 94 numbers.
 */
const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => from + index)

/**
 * Finds a half-width mark right after a Han character, and a blank beside a full-width mark. "..."
 * passes, because a dot followed by another is left alone, and so does a blank that ends the text.
 */
const HALF_WIDTH_IN_CHINESE =
  /(?<=\p{Script=Han})[,!?:;]|(?<=\p{Script=Han})\.(?!\.)| [，。！？：、（）]|[，。！？：、（）] (?=\S)/u
/**
 * "用GitHub" is a fault and "用 GitHub" is not. The braces of a value count like Latin letters.
 */
const LATIN_JOINED_TO_CHINESE = /\p{Script=Han}(?:[A-Za-z0-9]|\{\{)|(?:[A-Za-z0-9]|\}\})\p{Script=Han}/u

/**
 * The keys are the languages that findFaults accepts; "satisfies" checks the rules without
 * widening those keys to any string.
 */
const languageRules = {
  ar: {
    marks: without(/[?;“”]/, /(?<=\p{Script=Arabic}),/u),
    digits: without(/[\u0660-\u0669\u06f0-\u06f9]/),
    'prefix joined to Latin': without(/(?:^| )(?:ب|ل|ك|ال)(?:[A-Za-z]|\{\{)/, /ـ(?:[A-Za-z]|\{\{)/),
  },
  de: {
    'Sie and du in one text': text =>
      without(/\b(?:Sie|Ihnen|Ihr|Ihre[nmrs]?)\b/)(text) ||
      without(/\b(?:[Dd]u|[Dd]ich|[Dd]ir|[Dd]eine?[nmrs]?)\b/)(text),
    // In German “ closes a quotation, so it must not stand before a letter: „Hallo“ passes and
    // “Hallo” fails.
    marks: text => without(/[”«»]/, /“\w/)(text) && count(text, '„') === count(text, '“'),
    units: without(/\d(?:[KMG]B|%)/),
    abbreviations: without(/z\.B\.|e\.g\./),
  },
  es: {
    marks: text =>
      count(text, '¿') === count(text, '?') && count(text, '¡') === count(text, '!') && without(/[“”„‘’]|« | »/)(text),
    AI: without(/\bIA\b/),
  },
  fr: {
    'blank before a mark': without(/(?<![ \u00a0])[!?;]/, /(?<! )(?<!\bex):(?!\/)/),
    // French wants a blank inside its quotation marks, plain or no-break: "« mot »" passes and
    // "«mot»" fails. Italian below has it the other way round.
    marks: text => without(/«(?![ \u00a0])|(?<![ \u00a0])»|[“”„]/)(text) && hasOneApostrophe(text),
    AI: without(/\bIA\b/),
    address: without(/(?<!\p{L})(?:tu|toi|ton(?= (?!et ))|ta|tes)(?!\p{L})/iu),
  },
  'it-IT': {
    'blank before a mark': without(/ [!?:;]/),
    marks: text => without(/« | »|[“”„]/)(text) && hasOneApostrophe(text),
    AI: without(/\bIA\b/),
    address: without(/\b(?:Lei|Suo|Sua|Suoi|Sue)\b/),
  },
  ja: {
    marks: without(/(?<=[\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Han}])(?:[,!?]|\.(?!\.))/u, /[“”«»]/),
    'Chinese characters': writtenIn('euc-jp', range(0xa1, 0xfe), range(0xa1, 0xfe)),
  },
  ko: {
    marks: without(/[，。！？：；（）「」]/),
    'particle after a value': without(/\}\}(?:은|는|이|가|을|를|로|으로|과|와|에)(?!\p{Script=Hangul})/u),
    address: without(/당신|너의/),
    'Chinese characters': without(/\p{Script=Han}/u),
  },
  'nb-NO': { marks: without(/« | »|[“”„]/, / - /) },
  'pt-PT': {
    marks: without(/« | »|[“”„]/),
    AI: without(/\bIA\b/),
    'words of Brazil': without(
      /(?<!\p{L})(?:você|tu|teu|tua|telas?|baixar|excluir|salvar|conexão|padrão|usuários?|gerenciar|registro|arquivos? de)(?!\p{L})/iu,
    ),
  },
  ru: {
    marks: without(/« | »|[“”„]/, /(?<!^)(?<! )—|—(?! )/m),
    AI: without(/(?<!\p{L})ИИ(?!\p{L})/u),
    address: without(/(?<=[\p{Ll},] )(?:Вы|Вас|Вам|Ваш\p{L}*)(?!\p{L})/u),
    'Latin letter in a word': without(/\p{Script=Cyrillic}[A-Za-z]|[A-Za-z]\p{Script=Cyrillic}/u),
  },
  sv: { marks: text => without(/[“„«»]/, / – /)(text) && count(text, '”') % 2 === 0 },
  tr: {
    'suffix after a value': without(/\}\}['’\p{L}]/u),
    marks: without(/[«»„’]/, /\d%/),
    address: without(/(?<!\p{L})(?:sen|senin)(?!\p{L})/u),
  },
  'zh-Hans': {
    marks: without(/[「」«»]/, HALF_WIDTH_IN_CHINESE),
    'other script': writtenIn('gbk', range(0xb0, 0xf7), range(0xa1, 0xfe)),
    'blank at Latin letters': without(LATIN_JOINED_TO_CHINESE),
  },
  'zh-Hant': {
    marks: without(/[“”«»]/, HALF_WIDTH_IN_CHINESE),
    'other script': writtenIn('big5', range(0xa4, 0xf9), [...range(0x40, 0x7e), ...range(0xa1, 0xfe)]),
    'blank at Latin letters': without(LATIN_JOINED_TO_CHINESE),
  },
} satisfies Record<string, Rules<(text: string) => boolean>>
