import { detect } from 'chardet'

/** The bytes that the encoding is guessed from. */
const SAMPLE = 4096
/** These have marks of their own. Any other guess is only one by the look of the letters. */
const CERTAIN = /^(UTF-(16|32)|ISO-2022)/

export interface DecodedText {
  text: string
  encoding: string
}

/** The text of a file in its own encoding. Fails for what is no text. */
export function decodeText(bytes: Uint8Array): DecodedText {
  const guess = guessEncoding(bytes, 0)
  if (CERTAIN.test(guess)) return decodeAs(guess, bytes)
  // Hardly a text is valid UTF-8 by chance, and a few accents in a long one mislead the guess.
  const text = decodeUtf8(bytes)
  if (text !== null) return { text, encoding: 'UTF-8' }
  if (guess !== 'ASCII' && guess !== 'UTF-8') return decodeAs(guess, bytes)
  const firstLetter = bytes.findIndex(byte => byte > 127)
  return decodeAs(guessEncoding(bytes, firstLetter - SAMPLE / 2), bytes)
}

function guessEncoding(bytes: Uint8Array, from: number): string {
  const start = Math.max(0, from)
  return detect(bytes.subarray(start, start + SAMPLE)) ?? 'UTF-8'
}

function decodeAs(encoding: string, bytes: Uint8Array): DecodedText {
  const text = new TextDecoder(encoding).decode(bytes) // fails for an encoding that it doesn't know
  if (text.includes('\0') && decodeUtf8(bytes) === null) throw new Error('The file is no text')
  return { text, encoding }
}

/** Null when the bytes are something else. */
function decodeUtf8(bytes: Uint8Array): string | null {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return null
  }
}
