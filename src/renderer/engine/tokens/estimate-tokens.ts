// Quick estimates, for all that can't wait. Exact counts come from a worker: its tokenizer alone would hold up the page
// for a third of a second while it loads.
import { reportError } from '../../platform/crash-reports/report-error'
import { CJK_CHARACTER_PATTERN, estimateDeepSeekTokens } from './deepseek-tokens'
import { getTokenizerType, type TokenizerType, type TokenModel } from './tokenizer-type'

/** Texts from this length on are only sampled. */
export const LONG_DRAFT_TOKENIZATION_THRESHOLD = 4096
const QUICK_ESTIMATE_SAMPLE_SIZE = 512
/** Steps of this size never fall in with a pattern of the text. */
const GOLDEN_RATIO_FRACTION = 0.6180339887498949

/** Of any value; what is no text counts in its JSON form, and 0 without one. */
export function estimateTokens(value: unknown, model?: TokenModel): number {
  try {
    const text = typeof value === 'string' ? value : (JSON.stringify(value) ?? '')
    return estimateDraftTokensImmediately(text, getTokenizerType(model))
  } catch (error) {
    reportError(error, { domain: 'token-estimation', operation: 'tokenizer' })
    return 0
  }
}

/** Looks at some hundred characters at most, however long the text is. */
export function estimateDraftTokensImmediately(text: string, tokenizerType: TokenizerType): number {
  if (tokenizerType === 'deepseek' && text.length < LONG_DRAFT_TOKENIZATION_THRESHOLD) {
    return estimateDeepSeekTokens(text)
  }
  const samples = Math.min(text.length, QUICK_ESTIMATE_SAMPLE_SIZE)
  if (samples === 0) return 0
  const weigh = tokenizerType === 'deepseek' ? weighForDeepSeek : weighForDefault
  const step = text.length / samples
  let offset = 0
  let sum = 0
  for (let sample = 0; sample < samples; sample++) {
    offset = (offset + GOLDEN_RATIO_FRACTION) % 1
    sum += weigh(text, findCharacterStart(text, Math.floor((sample + offset) * step)))
  }
  return Math.max(1, Math.ceil((sum / samples) * text.length))
}

function findCharacterStart(text: string, position: number): number {
  const unit = text.charCodeAt(position)
  return position > 0 && unit >= 0xdc00 && unit <= 0xdfff ? position - 1 : position
}

function weighForDefault(text: string, position: number): number {
  const character = characterAt(text, position)
  if (!CJK_CHARACTER_PATTERN.test(character)) return 0.25
  return character.length === 2 ? 1.5 : 1
}

/** A character of two places is hit twice as often. */
function weighForDeepSeek(text: string, position: number): number {
  const character = characterAt(text, position)
  if (CJK_CHARACTER_PATTERN.test(character)) return 0.6 / character.length
  if (!/\s/.test(character)) return 0.3 / character.length
  return position === 0 || !/\s/.test(text.charAt(position - 1)) ? 1 : 0
}

const characterAt = (text: string, position: number) => String.fromCodePoint(text.codePointAt(position) ?? 0)
