/*
 * Checks how a service's own model list becomes the program's records, and how failures are
 * reported. A helper stands in for the network: it answers every request with one fixed body and
 * keeps what was sent, so that a test can look at address and headers too.
 */
import { expect, test, vi } from 'vitest'
import { NetworkError } from '../../errors/errors'
import type { ApiRequest, ModelDependencies } from '../call/model-dependencies'
import { fetchRemoteModels } from './remote-models'

const service = { apiHost: 'https://a.example/v1', apiKey: 'key', useProxy: true }

function answer(body: unknown) {
  const requests: ApiRequest[] = []
  const request: Pick<ModelDependencies, 'request'>['request'] = {
    apiRequest: async sent => {
      requests.push(sent)
      return Response.json(body)
    },
    fetchWithOptions: () => Promise.reject(new Error('This is for the hosted service.')),
  }
  return { dependencies: { request }, requests }
}

test('a router tells what its models can do', async () => {
  // Seer reasons because of its supported parameter, as its reasoning price is "0". The plain
  // model has a price for web search but no architecture, so no capabilities are read, and its
  // context length of 0 is left out. The talker has an architecture but nothing to report, so the
  // field is missing. The entry without an id is dropped.
  const { dependencies, requests } = answer({
    data: [
      {
        id: 'a/seer',
        name: 'Seer',
        context_length: 8000,
        architecture: { input_modalities: ['text', 'image'] },
        pricing: { web_search: '0.01', internal_reasoning: '0' },
        supported_parameters: ['include_reasoning'],
      },
      { id: 'plain', context_length: 0, pricing: { web_search: '0.01' } },
      { id: 'talker', architecture: { input_modalities: ['text'] }, pricing: { web_search: '0' } },
      { name: 'without an id' },
      { id: 'text-Embedding-v4' },
      { id: 'qwen3-rerank' },
    ],
  })
  expect(await fetchRemoteModels(service, dependencies)).toEqual([
    {
      modelId: 'a/seer',
      type: 'chat',
      nickname: 'Seer',
      contextWindow: 8000,
      capabilities: ['vision', 'web_search', 'reasoning'],
    },
    { modelId: 'plain', type: 'chat' },
    { modelId: 'talker', type: 'chat' },
    { modelId: 'text-Embedding-v4', type: 'embedding' },
    { modelId: 'qwen3-rerank', type: 'rerank' },
  ])
  expect(requests).toMatchObject([
    { url: 'https://a.example/v1/models', headers: { Authorization: 'Bearer key' }, useProxy: true },
  ])
})

test('an answer without a list fails with what it says', async () => {
  const { dependencies } = answer({ error: { message: 'Invalid key' } })
  await expect(fetchRemoteModels(service, dependencies)).rejects.toThrow(
    'API Error: {"error":{"message":"Invalid key"}}',
  )
})

test('a service that never answers is told as such, not as a stop', async () => {
  // A signal that has already run out spares the test the real waiting time.
  vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(AbortSignal.abort())
  const { dependencies } = answer({})
  // The request fails as if someone had stopped it. Because the signal has run out, this error
  // must be replaced by a network error that names only the service's origin.
  dependencies.request.apiRequest = async () => Promise.reject(new DOMException('Stopped', 'AbortError'))
  await expect(fetchRemoteModels(service, dependencies)).rejects.toThrow(
    new NetworkError('The service does not answer', 'https://a.example'),
  )
})
