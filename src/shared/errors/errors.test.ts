/*
 * Pins what the rest of the program reads from errors: the name, code and opening words of the
 * error classes, the lookup of hosted service errors by name and by code, and the status or
 * readable reason that is drawn from errors of unknown shape. Most cases are rows of a table,
 * built once when the module loads. The tests only read these values, so their order doesn't
 * matter.
 */
import { expect, test } from 'vitest'
import { getErrorStatusCode } from './error-status'
import {
  AIProviderNoImplementedPaintError,
  ApiError,
  MidStreamApiError,
  NetworkError,
  OCRError,
  ToolUnavailableError,
} from './errors'
import { MESSAGE_ERROR_CODES, ParlaneAIAPIError } from './hosted-service-errors'
import {
  isExpectedKnowledgeBaseFileStateError,
  isExpectedKnowledgeBaseRerankError,
  normalizeKnowledgeBaseFileError,
} from './knowledge-base-errors'

/**
 * Used twice: as a row of its own and as the cause of the `OCRError`, whose text takes in the
 * prefix `Network Error: ` too.
 */
const timeout = new NetworkError('timeout', 'https://a.test')

// The chat tells failures apart by code and by how the text begins.
test.each([
  [new ApiError('no', '{}', 500, 'r1'), 'ApiError', 10001, 'API Error: no'],
  [new MidStreamApiError('no'), 'MidStreamApiError', 10001, 'API Error: no'],
  [timeout, 'NetworkError', 10002, 'Network Error: timeout'],
  [
    new AIProviderNoImplementedPaintError('Groq'),
    'AIProviderNoImplementedPaintError',
    10003,
    'Current AI Provider Groq Does Not Support Painting',
  ],
  [new ToolUnavailableError('look'), 'ToolUnavailableError', 10007, 'Tool "look" is not available'],
  [
    new OCRError('Groq', timeout),
    'OCRError',
    MESSAGE_ERROR_CODES.OCR_FAILED,
    'OCR Error (Groq): Network Error: timeout',
  ],
])('%s', (error, name, code, message) => {
  expect({ name: error.name, code: error.code, message: error.message }).toEqual({ name, code, message })
})

test('an error of the hosted service is found by name and by code', () => {
  const details = Object.values(ParlaneAIAPIError.codeNameMap)
  // A new row in the table needs a new number here.
  expect(details).toHaveLength(37)
  for (const detail of details) {
    // `toBe` asks for the same object, so two names that shared a code would fail: the later one
    // hides the earlier.
    expect(ParlaneAIAPIError.getDetail(detail.code)).toBe(detail)
    expect(ParlaneAIAPIError.fromCodeName('body', detail.name, 'r1')).toMatchObject({
      detail,
      code: detail.code,
      message: 'body',
      requestId: 'r1',
    })
  }
  // `toString` stands for the keys that plain objects inherit.
  for (const name of [undefined, '', 'toString', 'no_such_error'])
    expect(ParlaneAIAPIError.fromCodeName('', name)).toBeNull()
  for (const code of [undefined, 0, 10001]) expect(ParlaneAIAPIError.getDetail(code)).toBeNull()
})

// A status of 0 lies outside 100 to 599, so the message decides; 5031 has a fourth digit, so no
// pattern matches.
test.each([
  [new ApiError('no', '', 502), 502],
  [new ApiError('Status Code 429, slow down'), 429],
  [{ status: 0, message: 'failed with status code: 503' }, 503],
  [{ response: { status: 429 } }, 429],
  [new Error('{"error": true, "status" : 404}'), 404],
  ['status code 5031', undefined],
  [null, undefined],
])('the status of %o is %s', (error, status) => expect(getErrorStatusCode(error)).toBe(status))

test('failures of a knowledge base that nobody need hear of are told from the others', () => {
  expect(isExpectedKnowledgeBaseRerankError({ statusCode: 400, message: 'AI_PROVIDER_ERROR' })).toBe(true)
  expect(isExpectedKnowledgeBaseRerankError({ statusCode: 500, message: 'AI_PROVIDER_ERROR' })).toBe(false)
  expect(isExpectedKnowledgeBaseFileStateError(new Error('File not found'))).toBe(true)
  // The whole message is compared, so one full stop makes it unexpected.
  expect(isExpectedKnowledgeBaseFileStateError(new Error('File not found.'))).toBe(false)
})

const tooLarge = ParlaneAIAPIError.codeNameMap.file_too_large.i18nKey

// A bare code name stays as it is, but one inside JSON becomes its text. `null` has no braces, so
// an empty slice fails to parse and the message itself comes back.
test.each([
  ['file_too_large', 'file_too_large'],
  ['Status 400, {"error":{"code":"file_too_large","detail":"50 MB"}}', tooLarge],
  ['{"error":{"code":"other","detail":"Too many pages","title":"Refused"}}', 'Too many pages'],
  ['{"error":{"title":"Refused"}}', 'Refused'],
  ['{"error":{"detail":{"pages":3}}}', '{"error":{"detail":{"pages":3}}}'],
  ['set {a, b} is not JSON', 'set {a, b} is not JSON'],
  ['{"error":null}', '{"error":null}'],
  ['null', 'null'],
])('a file that failed with %s shows %s', (message, text) =>
  expect(normalizeKnowledgeBaseFileError(message)).toBe(text),
)
