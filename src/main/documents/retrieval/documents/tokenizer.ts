/*
 * Turns the token options into a pair of functions that encode and decode text. The encodings are
 * imported on demand, so only the chosen one is loaded.
 */
import { DEFAULT_ENCODING, modelToEncodingMap } from 'gpt-tokenizer/mapping'
import type { OptionsOf } from './chunk-options'

export interface Tokenizer {
  encode(text: string): number[]
  decode(tokens: number[]): string
}

const ENCODINGS = {
  cl100k_base: () => import('gpt-tokenizer/encoding/cl100k_base'),
  o200k_base: () => import('gpt-tokenizer/encoding/o200k_base'),
  o200k_harmony: () => import('gpt-tokenizer/encoding/o200k_harmony'),
  p50k_base: () => import('gpt-tokenizer/encoding/p50k_base'),
  p50k_edit: () => import('gpt-tokenizer/encoding/p50k_edit'),
  r50k_base: () => import('gpt-tokenizer/encoding/r50k_base'),
  gpt2: () => import('gpt-tokenizer/encoding/gpt2'),
}

/** The tokens of an encoding, or of the model that uses it. A text that names a special token is refused. */
export async function loadTokenizer(options: OptionsOf<'token'>): Promise<Tokenizer> {
  const { encodingName = 'cl100k_base', modelName, allowedSpecial, disallowedSpecial = 'all' } = options
  const names: Readonly<Record<string, string>> = modelToEncodingMap
  // A model name outweighs `encodingName`, and an unknown model gets the library's default
  // encoding instead of an error.
  const name = modelName ? (names[modelName] ?? DEFAULT_ENCODING) : encodingName
  // Checks own keys only, so an inherited name such as 'toString' is refused too.
  if (!Object.hasOwn(ENCODINGS, name)) throw new Error(`The tokenizer's encoding could not be loaded: ${name}`)
  const { encode, decode } = await ENCODINGS[name as keyof typeof ENCODINGS]()
  return { encode: text => encode(text, { allowedSpecial, disallowedSpecial }), decode }
}
