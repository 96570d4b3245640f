/*
 * Chooses the sentence that explains why a reply stopped early. Messages that cannot have such a
 * tip are sorted out first, then the finish reason is looked up in a table.
 */
import type { Message } from '../../../../shared/session/message'
import type { PlainTextKey } from '../../../locales/text-keys'
import type { Translate } from '../../../locales/translate'

const tips: Partial<Record<string, PlainTextKey>> = {
  'content-filter':
    'The response was interrupted by the provider’s content safety filter. Try rephrasing your request.',
  length:
    'The model reached the length limit for this response, so the content may be incomplete. Send “Continue” to ask it to keep going.',
  error: 'The response was interrupted by an error. Please try again.',
}

/** Why a reply ended early. An error that has a text or a code is shown by itself. */
export function getMessageFinishTip(message: Message, t: Translate): string | undefined {
  const { role, generating, finishReason, error, errorCode } = message
  if (role !== 'assistant' || generating) return undefined
  if (finishReason === 'error' && (error || errorCode)) return undefined
  // A reason that is missing or not in the table, such as "stop", gives undefined.
  const tip = tips[finishReason ?? '']
  return tip && t(tip)
}
