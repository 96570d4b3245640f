/*
 * Gives toProgramError the same huge body with a key in it in three forms: an APICallError, an
 * ApiError and a plain error record. Each result must show the masked key followed by a long run
 * of the body, and stay under 100,000 characters.
 */
import { APICallError } from '@ai-sdk/provider'
import { expect, test } from 'vitest'
import { ApiError } from '../../errors/errors'
import { toProgramError } from './provider-errors'

const KEY = 'sk-one-long-key'
const body = `${KEY} ${'E'.repeat(5_000_000)}`

test.each([
  [
    'by the SDK',
    new APICallError({ message: '', url: '', requestBodyValues: {}, statusCode: 400, responseBody: body }),
  ],
  ['by our own request', new ApiError(body, body, 400)],
  ['in the midst of the answer', { error: { message: body } }],
])('of a failure of many megabytes that was told %s a message keeps the beginning, and no key', (_, error) => {
  const { message, responseBody } = toProgramError(error, { name: 'One', secrets: [KEY] }) as ApiError
  // Taken together because the plain record ends up in the message, the SDK's body in
  // responseBody.
  const text = `${message}${responseBody}`
  expect(text).toMatch(/\*\*\* E{1000}/)
  expect(text).not.toContain(KEY)
  expect(text.length).toBeLessThan(100_000)
})
