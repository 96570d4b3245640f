// Calls that the model made in one step go back to it together, followed by all their results.
import type { MessageContentPart, MessageToolCallPart } from '../../../shared/session/message'

export const GOOGLE_THOUGHT_SIGNATURE_VALIDATOR_BYPASS = 'skip_thought_signature_validator'

export function isCompletedToolCall(part: MessageContentPart | undefined): part is MessageToolCallPart {
  return part?.type === 'tool-call' && (part.state === 'result' || part.state === 'error')
}

/** Old calls don't know their step: each is a batch of its own. */
export function isSameToolCallBatch(first: MessageToolCallPart, other: MessageToolCallPart): boolean {
  return first.stepIndex !== undefined && first.stepIndex === other.stepIndex
}

export function hasGoogleThoughtSignature({ providerMetadata }: MessageToolCallPart): boolean {
  return typeof providerMetadata?.google?.thoughtSignature === 'string'
}

/** Google refuses calls without a signature, such as those that another model made, unless they say this. */
export function withGoogleThoughtSignatureBypass(part: MessageToolCallPart): MessageToolCallPart {
  const google = {
    ...part.providerMetadata?.google,
    thoughtSignature: GOOGLE_THOUGHT_SIGNATURE_VALIDATOR_BYPASS,
  }
  return { ...part, providerMetadata: { ...part.providerMetadata, google } }
}
