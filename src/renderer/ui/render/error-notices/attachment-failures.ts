// What people read when a file could not be taken in: a few words on its card, and what can be done about it.
import {
  isSessionAttachmentRagAuthError,
  isSessionAttachmentRagIndexingError,
  SESSION_ATTACHMENT_RAG_PARSED_CONTENT_TOO_LARGE_ERROR,
  SESSION_ATTACHMENT_RAG_REQUIRES_KNOWLEDGE_BASE_ERROR,
  SESSION_ATTACHMENT_RAG_REQUIRES_TOOL_USE_MODEL_ERROR,
} from '../../../../shared/errors/attachment-errors'
import { isHostedServiceErrorName, ParlaneAIAPIError } from '../../../../shared/errors/hosted-service-errors'
import {
  LOCAL_PARSER_FILE_TOO_LARGE_ERROR,
  LOCAL_PARSER_MAX_PDF_FILE_SIZE_LABEL,
  LOCAL_PARSER_PDF_PASSWORD_PROTECTED_ERROR,
} from '../../../../shared/files/local-parser'
import type { PlainTextKey } from '../../../locales/text-keys'
import type { Translate } from '../../../locales/translate'

/** How a failed indexing can go on: where it stopped, or from the start. */
export type RecoveryAction = 'continue' | 'retry'

export const recoveryLabels = { continue: 'Continue', retry: 'Retry' } satisfies Record<RecoveryAction, PlainTextKey>

interface Failure {
  matches(error: string): boolean
  label: PlainTextKey
  /** Failures without it are explained by the hosted service's table. */
  explain?(t: Translate, recoveryAction?: RecoveryAction): string
}

const is = (code: string) => (error: string) => error === code

const FAILURES: readonly Failure[] = [
  {
    matches: is(LOCAL_PARSER_PDF_PASSWORD_PROTECTED_ERROR),
    label: 'Password-protected',
    explain: t =>
      t('This PDF is password-protected, so its content cannot be read. Remove the password and upload it again.'),
  },
  {
    matches: is(LOCAL_PARSER_FILE_TOO_LARGE_ERROR),
    label: 'Too large',
    explain: t =>
      t('This PDF is too large to process (max {{size}}). Please upload a smaller file.', {
        size: LOCAL_PARSER_MAX_PDF_FILE_SIZE_LABEL,
      }),
  },
  {
    matches: isSessionAttachmentRagAuthError,
    label: 'Sign in needed',
    explain: t => t('This large file needs ParlaneAI to finish indexing. Sign in to ParlaneAI, then retry this file.'),
  },
  {
    matches: isSessionAttachmentRagIndexingError,
    label: 'Indexing failed',
    explain: (t, recoveryAction) =>
      recoveryAction ? `${t('Indexing failed')}. ${t(recoveryLabels[recoveryAction])}` : t('Indexing failed'),
  },
  {
    matches: is(SESSION_ATTACHMENT_RAG_REQUIRES_KNOWLEDGE_BASE_ERROR),
    label: 'Too large',
    explain: t =>
      t('This attachment is too large for chat attachments. Please upload it through Knowledge Base instead.'),
  },
  {
    matches: is(SESSION_ATTACHMENT_RAG_PARSED_CONTENT_TOO_LARGE_ERROR),
    label: 'Too much text',
    explain: t =>
      t('This document contains too much text for chat attachments. Please upload it through Knowledge Base instead.'),
  },
  {
    matches: is(SESSION_ATTACHMENT_RAG_REQUIRES_TOOL_USE_MODEL_ERROR),
    label: 'Switch model',
    explain: t =>
      t('Large file Q&A requires a model with tool use support. Switch to a compatible model or remove this file.'),
  },
  { matches: is('parser_sign_in_required'), label: 'Sign in needed' },
  { matches: is('empty_attachment_content'), label: 'No text found' },
  { matches: is('file_storage_quota_exceeded'), label: 'Storage is full' },
]

const findFailure = (error: string) => FAILURES.find(({ matches }) => matches(error))

/** A few words for the file's card. */
export function getErrorStatusLabel(error: string | undefined, t: Translate): string {
  return t((error && findFailure(error)?.label) || 'Processing failed')
}

/** A sentence without links, for a tooltip. */
export function getTranslatedErrorMessage(
  error: string | undefined,
  t: Translate,
  recoveryAction?: RecoveryAction,
): string | undefined {
  if (!error) return undefined
  const text = getFileParseErrorI18nKey(error)
  return (
    explainAttachmentFailure(error, t, recoveryAction) ??
    (text ? t.any(text).replace(/<[^>]*>/g, '') : t('Processing failed'))
  )
}

/** Nothing for failures that the hosted service's table explains, and for those that nobody knows. */
export function explainAttachmentFailure(
  error: string,
  t: Translate,
  recoveryAction?: RecoveryAction,
): string | undefined {
  return findFailure(error)?.explain?.(t, recoveryAction)
}

/** The text of the hosted service's table, in English and with its tags. */
export function getFileParseErrorI18nKey(error: string): string | undefined {
  // Its own text sends people to the parser of the hosted service, which nobody can choose yet.
  const name = error === 'local_parser_failed' ? 'file_preprocess_failed' : error
  return isHostedServiceErrorName(name) ? ParlaneAIAPIError.codeNameMap[name].i18nKey : undefined
}
