/*
 * Checks what is read from a failed answer: plain text in place of an HTML page, the error code
 * and request id, and whether the account was refused.
 */
import { expect, test } from 'vitest'
import { ApiError } from '../../errors/errors'
import {
  getParlaneErrorCode,
  getParlaneRequestId,
  isAccountUnavailableError,
  sanitizeResponseBody,
} from './error-bodies'

// 418 is not in the status table, so it gets the general text. HTML inside JSON stays, as only the
// start of a body is judged.
test.each([
  [502, '\n <!DocType html><p>nginx</p>', 'Bad Gateway'],
  [418, '<HTML></HTML>', 'HTTP Error'],
  [400, '{"error":"<html>"}', '{"error":"<html>"}'],
])('the body of a %d reads as text', (status, body, text) => {
  expect(sanitizeResponseBody(status, body)).toBe(text)
})

test.each([
  ['{"error":{"code":"rate_limit_exceeded","request_id":"b"}}', 'rate_limit_exceeded', 'b'],
  ['{"error":{"code":7}}', undefined, undefined],
  ['{"error":"no"}', undefined, undefined],
  ['null', undefined, undefined],
  ['Bad Gateway', undefined, undefined],
])('%s has code %s and request id %s', (body, code, requestId) => {
  expect(getParlaneErrorCode(body)).toBe(code)
  expect(getParlaneRequestId(body, new Headers())).toBe(requestId)
  // The header wins over the "b" in the first body, and its name may be in any case.
  expect(getParlaneRequestId(body, new Headers({ 'X-Request-Id': 'h' }))).toBe('h')
})

test('a refused account is known by the body of the answer', () => {
  const body = '{"error":{"code":"account_unavailable"}}'
  expect(isAccountUnavailableError(new ApiError('Status Code 403', body))).toBe(true)
  expect(isAccountUnavailableError(new Error(body))).toBe(true)
  // For an ApiError only the body counts; the code in its message is ignored.
  expect(isAccountUnavailableError(new ApiError(body, '{}'))).toBe(false)
})
