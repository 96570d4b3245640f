// Letters of other alphabets that people may take for Latin ones, or the other way round.

export interface WordPiece {
  text: string
  /** The code of the alphabet, where the text can be taken for one of another. */
  lookAlike?: string
}

/** Those that share letters with the Latin one, by their codes. */
const ALPHABETS = [
  ['Latn', /\p{Script=Latin}/u],
  ['Cyrl', /\p{Script=Cyrillic}/u],
  ['Grek', /\p{Script=Greek}/u],
  ['Armn', /\p{Script=Armenian}/u],
  ['Cher', /\p{Script=Cherokee}/u],
  ['Copt', /\p{Script=Coptic}/u],
  ['Lisu', /\p{Script=Lisu}/u],
] as const

const OTHER_ALPHABET =
  /[\p{Script=Cyrillic}\p{Script=Greek}\p{Script=Armenian}\p{Script=Cherokee}\p{Script=Coptic}\p{Script=Lisu}]/u
const WORD = /[\p{L}\p{M}\p{N}]+/gu
/** A word of these alone reads as a Latin one. */
const LATIN_LOOKS = /^[\p{N}\p{M}аеорсухѕіјһԁԛԝАВЕКМНОРСТУХЅІЈονρυϲϳΑΒΕΖΗΙΚΜΝΟΡΤΥΧ]+$/u

/**
 * Names the alphabet of letters that stand among those of another one, and of words that look Latin through and through.
 * Other words are what they seem, also beside Latin ones.
 */
export function findLookAlikes(text: string): WordPiece[] {
  if (!OTHER_ALPHABET.test(text)) return [{ text }]
  const pieces: WordPiece[] = []
  let end = 0
  for (const { 0: word, index } of text.matchAll(WORD)) {
    const marked = splitWord(word, isAlone(text, index, word.length))
    if (!marked) continue
    if (index > end) pieces.push({ text: text.slice(end, index) })
    for (const piece of marked) pieces.push(piece) // a word can have more than fit into one call
    end = index + word.length
  }
  if (end < text.length) pieces.push({ text: text.slice(end) })
  return pieces
}

/** Russian has words of one letter. */
function isAlone(text: string, start: number, length: number): boolean {
  return length === 1 && !/\S/.test(text.charAt(start - 1) + text.charAt(start + 1))
}

/** Nothing for a word that is what it seems. */
function splitWord(word: string, isAlone: boolean): WordPiece[] | undefined {
  if (!OTHER_ALPHABET.test(word)) return undefined
  const runs: { text: string; alphabet: string | undefined }[] = []
  const lengths = new Map<string, number>(ALPHABETS.map(([alphabet]) => [alphabet, 0]))
  for (const character of word) {
    const alphabet = ALPHABETS.find(([, letters]) => letters.test(character))?.[0]
    const last = runs.at(-1)
    if (alphabet) lengths.set(alphabet, (lengths.get(alphabet) ?? 0) + 1)
    if (last && (!alphabet || last.alphabet === alphabet)) last.text += character
    else runs.push({ text: character, alphabet })
  }
  const [[main] = [], [, others] = []] = [...lengths].sort(([, one], [, other]) => other - one)
  if (others) return runs.map(({ text, alphabet }) => (alphabet === main ? { text } : { text, lookAlike: alphabet }))
  return !isAlone && LATIN_LOOKS.test(word) ? [{ text: word, lookAlike: main }] : undefined
}
