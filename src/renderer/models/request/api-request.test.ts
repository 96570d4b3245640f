import { expect, test } from 'vitest'
import { startModelService } from '../../../../tests/services/model-service'
import { isRetryableStatusError } from '../../../shared/models/call/provider-errors'
import { apiRequest } from './api-request'

test.each([
  [503, true],
  [404, false],
])('an answer with status %i is a failure, which a later request may mend: %s', async (status, mends) => {
  const service = await startModelService()
  service.script({ status, body: { error: { message: 'Not now' } } })
  const error = await apiRequest.post(`${service.origin}/v1/chat/completions`, {}, '{}').catch(error => error)
  await service.close()
  expect(error).toMatchObject({ statusCode: status, responseBody: expect.stringContaining('Not now') })
  expect(isRetryableStatusError(error)).toBe(mends)
  expect(service.requests).toHaveLength(1)
})

test('half an emoji is replaced, and a text that only speaks of one stays', async () => {
  const service = await startModelService()
  const messages = [{ role: 'user', content: 'cut \ud83d, whole 😀, written \\ud83d' }]
  await apiRequest.post(`${service.origin}/v1/chat/completions`, {}, JSON.stringify({ model: 'm', messages }))
  await service.close()
  expect(service.requests[0]?.body).toMatchObject({
    messages: [{ content: 'cut \uFFFD, whole 😀, written \\ud83d' }],
  })
})
