// The exact count of what is being written goes along when it is sent, and nobody has to count it again.
import type { Message } from '../../../shared/session/message'
import { getDraftTokenizationText } from './count-tasks'
import type { TokenizerType } from './tokenizer-type'

export interface ExactDraftTokens {
  text: string
  tokenizerType: TokenizerType
  tokens: number
}

let latest: ExactDraftTokens | undefined

export function rememberExactDraftTokens(count: ExactDraftTokens): void {
  latest = count
}

/** The message itself when it says something else than what was counted last. */
export function seedExactDraftTokens(message: Message): Message {
  if (!latest || getDraftTokenizationText(message) !== latest.text) return message
  return { ...message, tokenCountMap: { [latest.tokenizerType]: latest.tokens } }
}
