/*
 * Checks in tables of cases how files are chosen by format, how their dates are shortened and how
 * stored errors turn into sentences. The format cases run against three bases with different
 * abilities, built once at the top. Nothing is rendered here: the functions are called directly,
 * with the real translate.
 */
import { expect, test } from 'vitest'
import { translate } from '../../../../locales/translate'
import { getAcceptedFormats, getMediaType, isAccepted } from './document-formats'
import { formatFileDate } from './file-date'
import { getKnowledgeBaseFileErrorLabel } from './file-error-label'

const plain = getAcceptedFormats({})
const withService = getAcceptedFormats({ documentParser: { type: 'mineru' } })
const withVision = getAcceptedFormats({ documentParser: { type: 'local' }, visionModel: 'openai:gpt-5' })

// Being taken and having a media type are separate answers: 'old.doc' is refused without a service
// and still keeps application/msword, and 'Makefile' is refused though its type falls back to
// text/plain.
test.each([
  ['report.PDF', '', plain, true, 'application/pdf'],
  ['report', 'application/pdf', plain, true, 'application/pdf'],
  ['slides.pptx', '', plain, true, 'application/vnd.openxmlformats-officedocument.presentationml.presentation'],
  ['old.doc', 'application/msword', plain, false, 'application/msword'],
  ['old.doc', '', withService, true, 'application/msword'],
  ['heron.jpeg', 'image/jpeg', plain, false, 'image/jpeg'],
  ['heron.jpeg', '', withVision, true, 'image/jpeg'],
  ['data.zip', 'application/zip', withVision, false, 'application/zip'],
  ['Makefile', '', plain, false, 'text/plain'],
])('%s (%s) is taken where it can be read', (name, type, formats, isTaken, mediaType) => {
  expect(isAccepted({ name, type }, formats)).toBe(isTaken)
  expect(getMediaType({ name, type })).toBe(mediaType)
})

// Months count from 0, so now is noon on 9 May 2026. The cases are the same day, the same year and
// the year before.
test.each([
  [new Date(2026, 4, 9, 0, 7), '00:07'],
  [new Date(2026, 0, 31, 17, 5), '31/01, 17:05'],
  [new Date(2025, 11, 31, 17, 5), '31/12/25, 17:05'],
])('a moment is told in as few words as it needs: %s', (date, text) =>
  expect(formatFileDate(date.getTime(), 'en-GB', new Date(2026, 4, 9, 12))).toBe(text),
)

// With a string toMatch looks for a part of the label, with a pattern for a match.
test.each([
  [null, 'Processing failed'],
  ['local_parser_pdf_password_protected', /^This PDF is password-protected/],
  ['knowledge_base_parsed_content_too_large', /20 MB or smaller/],
  [
    'mineru_api_token_required',
    'MinerU API token is required. Please go to Settings and configure your MinerU API token.',
  ],
  ['AI_PROVIDER_ERROR: {"error":{"detail":"The model is busy"}}', 'The model is busy'],
  ['connect ECONNREFUSED', 'connect ECONNREFUSED'],
])('"%s" is told to people as a sentence', (error, text) =>
  expect(getKnowledgeBaseFileErrorLabel(error, translate)).toMatch(text),
)
