/*
 * Checks which failures count as expected, down to values that are no errors at all.
 */
import { APICallError } from '@ai-sdk/provider'
import { expect, test } from 'vitest'
import { ApiError, MidStreamApiError, NetworkError, OCRError } from '../../errors/errors'
import { isExpectedGenerationError } from './expected-errors'

// An `OCRError` is judged by its cause alone: expected around an `ApiError`, not around a
// `TypeError`. The SDK's error is recognised by its name.
test.each<[unknown, boolean]>([
  [new MidStreamApiError('overloaded'), true],
  [new NetworkError('refused', 'https://a.example'), true],
  [new APICallError({ message: 'no', url: 'https://a.example', requestBodyValues: {} }), true],
  [new OCRError('reader', new ApiError('no')), true],
  [new OCRError('reader', new TypeError('x is undefined')), false],
  [new TypeError('x is undefined'), false],
  ['text', false],
])('%s is expected: %s', (error, expected) => {
  expect(isExpectedGenerationError(error)).toBe(expected)
})
