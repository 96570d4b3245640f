/*
 * Cuts a text into windows of at most `maxSize` tokens, each sharing `overlap` tokens with the one
 * before. The tokenizer is loaded asynchronously, so instances come from `load` and the
 * constructor is private.
 */
import type { OptionsOf } from './chunk-options'
import { TextTransformer } from './text-transformer'
import { loadTokenizer, type Tokenizer } from './tokenizer'

/** Cuts where a model's tokens end, whatever the words. */
export class TokenTransformer extends TextTransformer {
  private constructor(
    private readonly tokenizer: Tokenizer,
    { maxSize, overlap }: OptionsOf<'token'>,
  ) {
    super({ maxSize, overlap, lengthFunction: text => tokenizer.encode(text).length })
  }

  static async load(options: OptionsOf<'token'>): Promise<TokenTransformer> {
    return new TokenTransformer(await loadTokenizer(options), options)
  }

  splitText(text: string): string[] {
    const { tokenizer, maxSize: tokensPerChunk, overlap } = this
    const chunks = splitTextOnTokens(text.trim(), { ...tokenizer, tokensPerChunk, overlap })
    return chunks.map(chunk => chunk.trim())
  }
}

export function splitTextOnTokens(
  text: string,
  { encode, decode, tokensPerChunk, overlap }: Tokenizer & { tokensPerChunk: number; overlap: number },
): string[] {
  const tokens = encode(text)
  // An overlap as large as the window would give a step of 0 and a loop without end.
  const step = Math.max(1, tokensPerChunk - overlap)
  const chunks: string[] = []
  for (let start = 0; start < tokens.length; start += step) {
    chunks.push(decode(tokens.slice(start, start + tokensPerChunk)))
    // Once a window reaches the last token, another would hold only tokens that this one already
    // has.
    if (start + tokensPerChunk >= tokens.length) break
  }
  return chunks
}
