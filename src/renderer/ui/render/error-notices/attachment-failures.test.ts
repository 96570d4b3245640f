/*
 * Checks the two wordings that a failed file gets: the short label for its card and the sentence
 * for its tooltip. Each row sends one error through both functions with the English `translate`,
 * so the expected texts are the catalogue's own keys.
 */
import { expect, test } from 'vitest'
import { translate } from '../../../locales/translate'
import { getErrorStatusLabel, getTranslatedErrorMessage, type RecoveryAction } from './attachment-failures'

// An undefined explanation belongs to the row without an error; an unknown code gets 'Processing
// failed' twice. 'empty_attachment_content' has a label of its own but takes its explanation from
// the hosted service's table.
test.each<[error: string | undefined, label: string, explanation: string | undefined, action?: RecoveryAction]>([
  [undefined, 'Processing failed', undefined],
  ['something else', 'Processing failed', 'Processing failed'],
  ['local_parser_pdf_password_protected', 'Password-protected', expect.stringContaining('Remove the password')],
  ['local_parser_file_too_large', 'Too large', expect.stringContaining('(max 50 MB)')],
  ['empty_attachment_content', 'No text found', expect.stringContaining('No readable content')],
  ['Error: PROVIDER PARLANE-AI NOT SET', 'Sign in needed', expect.stringContaining('then retry this file')],
  ['AI_PROVIDER_ERROR: 500', 'Indexing failed', 'Indexing failed'],
  ['ai_provider_error', 'Indexing failed', 'Indexing failed. Continue', 'continue'],
  ['ai_provider_error', 'Indexing failed', 'Indexing failed. Retry', 'retry'],
  // Links become plain words, and nobody is sent to a parser that is not there.
  ['mineru_api_token_required', 'Processing failed', expect.stringContaining('Please go to Settings and configure')],
  ['local_parser_failed', 'Processing failed', expect.stringContaining('use a different file format')],
])('"%s" is called "%s"', (error, label, explanation, action) => {
  // `toEqual` lets the `stringContaining` rows match, which `toBe` would not.
  expect(getErrorStatusLabel(error, translate)).toBe(label)
  expect(getTranslatedErrorMessage(error, translate, action)).toEqual(explanation)
})
