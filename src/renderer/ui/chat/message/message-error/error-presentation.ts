// Which kind of failure a reply met, so that people read what they can do about it.
import { MESSAGE_ERROR_CODES, ParlaneAIAPIError } from '../../../../../shared/errors/hosted-service-errors'
import { ORVENNA_PROVIDER } from '../../../../../shared/providers/orvenna'
import { getProviderDefinition } from '../../../../../shared/providers/registry'
import { aiProviderNameHash } from '../../../../../shared/requests/provider-names'
import { translate } from '../../../../locales/translate'
import { type FailedMessage, resolveErrorMessage, resolveHttpStatusCode, resolveRequestId } from './error-text'

/**
 * The kind is a union, so its extra fields can be read only after a check of kind, whereas
 * errorMessage is there whatever the kind is.
 */
export type MessageErrorPresentation = MessageErrorKind & {
  /** What the service or the program reported. */
  errorMessage: string
  requestId?: string
}

export type MessageErrorKind =
  | { kind: 'context-limit' }
  | { kind: 'ocr-failed'; provider: string }
  | { kind: 'api'; providerId?: string; httpStatusCode?: number }
  | { kind: 'network'; host: string }
  | { kind: 'paint-not-supported'; providerId?: string }
  | { kind: 'tool-unavailable' }
  | { kind: 'known-parlane-api'; errorCode: number }
  | { kind: 'unknown' }

/**
 * The first two are also recognised by the start of the error text, the last two by the code
 * alone.
 */
const API_ERROR = 10001
const NETWORK_ERROR = 10002
const PAINT_NOT_SUPPORTED = 10003
const TOOL_UNAVAILABLE = 10007

export function resolveMessageErrorPresentation(message: FailedMessage): MessageErrorPresentation {
  // Resolved first because it serves twice: as evidence for the kind and as the text that is
  // shown.
  const errorMessage = resolveErrorMessage(message)
  return { ...resolveKind(message, errorMessage), errorMessage, requestId: resolveRequestId(message) }
}

function resolveKind(message: FailedMessage, errorMessage: string): MessageErrorKind {
  const { error = '', errorCode, errorExtra, aiProvider: providerId } = message
  const httpStatusCode = resolveHttpStatusCode(message)
  // This has to come first: an "API Error" whose response body says "maximum context length" would
  // otherwise end as a plain api failure. Both texts are searched, because the body takes the
  // place of the error in errorMessage.
  if ([error, errorMessage].some(text => isContextLengthError(text, httpStatusCode))) return { kind: 'context-limit' }
  if (errorCode === MESSAGE_ERROR_CODES.OCR_FAILED || error.startsWith('OCR Error')) {
    return { kind: 'ocr-failed', provider: textOr(errorExtra?.aiProvider, nameUnknownProvider) }
  }
  if (errorCode === API_ERROR || error.startsWith('API Error')) return { kind: 'api', providerId, httpStatusCode }
  if (errorCode === NETWORK_ERROR || error.startsWith('Network Error')) {
    return { kind: 'network', host: textOr(errorExtra?.host, nameUnknownProvider) }
  }
  if (errorCode === PAINT_NOT_SUPPORTED) return { kind: 'paint-not-supported', providerId }
  if (errorCode === TOOL_UNAVAILABLE) return { kind: 'tool-unavailable' }
  // A code of 0, or one without a detail, falls through to unknown.
  if (errorCode && ParlaneAIAPIError.getDetail(errorCode)) return { kind: 'known-parlane-api', errorCode }
  return { kind: 'unknown' }
}

const CONTEXT_LENGTH_PHRASES = [
  'context_length_exceeded',
  'prompt is too long',
  'maximum context length',
  'input token limit',
]

/** Every service has its own words for a conversation that has become too long. */
export function isContextLengthError(text: string | undefined, httpStatusCode?: number): boolean {
  if (!text) return false
  const words = text.toLowerCase()
  const has = (word: string) => words.includes(word)
  // These wordings count even with status 429, because they are tested before the check for a rate
  // limit.
  if (CONTEXT_LENGTH_PHRASES.some(has) || ['exceed', 'max_prompt_tokens'].every(has)) return true
  // "Exceeded token rate limit" is about time: a shorter conversation would not help.
  const isRateLimit = httpStatusCode === 429 || ['rate limit', 'per minute'].some(has)
  // "Token limit exceeded" passes with its three words, but not when it comes with status 429.
  return !isRateLimit && ['token', 'exceed', 'limit'].every(has)
}

export function getProviderName(providerId: string | undefined): string {
  if (providerId === ORVENNA_PROVIDER.id) return ORVENNA_PROVIDER.name
  // The search goes through own entries and compares ids exactly, so an id such as "constructor"
  // finds no inherited member.
  const named = Object.entries(aiProviderNameHash).find(([id]) => id === providerId)?.[1]
  return named ?? getProviderDefinition(providerId ?? '')?.name ?? nameUnknownProvider()
}

/**
 * A function, so that the text is looked up when it is needed and not once while the module loads.
 */
const nameUnknownProvider = () => translate('AI Provider')

/**
 * An empty string is still a string and is kept; the fallback runs only for a value of another
 * type.
 */
function textOr(value: unknown, otherwise: () => string): string {
  return typeof value === 'string' ? value : otherwise()
}
