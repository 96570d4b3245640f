/*
 * Tests reranking against a real HTTP server on the local machine, so that paths, headers and
 * bodies are checked as they are sent. `startService` answers every request alike and records what
 * it got. The tests go either through `rerank` with its hits or directly to a client, and the pure
 * functions that build requests and parse replies are also called alone.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { expect, onTestFinished, test } from 'vitest'
import { rerank } from './rerank'
import { buildRerankRequest, createRerankClient, parseRerankResponse } from './rerank-clients'

/**
 * The first hit has an empty text and is not sent, so the model's index 0 means the hit with id
 * '1'.
 */
const hits = ['', 'one', 'two', 'three'].map((text, index) => ({ id: `${index}`, score: 0.5, metadata: { text } }))

/** A service that gives this answer; what it is sent is noted. */
async function startService(status: number, answer: object) {
  const sent: unknown[] = []
  const server = createServer(async (request, response) => {
    // The body is read before the answer goes out, so `sent` is complete once the client has its
    // reply.
    sent.push([request.url, request.headers.authorization, await json(request)])
    response.writeHead(status).end(JSON.stringify(answer))
  }).listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  // Port 0 lets the system pick a free port, which is known only once the server listens.
  await new Promise(resolve => server.once('listening', resolve))
  return { origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, sent }
}

test('hits come in the order of the model, which reads those with a text', async () => {
  // Index 7 lies beyond the three documents sent, so that result is dropped. Index 2 leads to id
  // '3' with a score of 0.2.
  const results = [2, 0, 7].map(index => ({ index, relevance_score: index / 10 }))
  const { origin, sent } = await startService(200, { results })
  const provider = { client: createRerankClient(`${origin}/v1/`, 'key'), modelId: 'judge' }
  const ranked = await rerank(hits, 'Which?', provider)
  expect(ranked.map(({ result, score }) => [result.id, score])).toEqual([['3', 0.2], ['1', 0]]) // biome-ignore format: pairs
  const body = { model: 'judge', query: 'Which?', documents: ['one', 'two', 'three'], top_n: 3 }
  expect(sent).toEqual([['/v1/rerank', 'Bearer key', body]])
  // The only hit here has no text, so no request is made and `sent` stays at one entry.
  expect(await rerank(hits.slice(0, 1), 'Which?', provider)).toEqual([])
  expect(sent).toHaveLength(1)
})

// With two documents, both a `topN` of 4 and one of 0 come out as 2.
test.each<[string, string, string, number]>([
  ['https://a.example/compatible-mode/v1/', ' Qwen3-Rerank', '/compatible-api/v1/reranks', 4],
  ['https://a.example/api/v1', 'other', '/api/v1/services/rerank/text-rerank/text-rerank', 0],
])('DashScope: %s with %s', (apiHost, model, path, topN) => {
  const documents = ['a', 'b']
  const { url, body } = buildRerankRequest({ apiHost, model, query: 'q', documents, topN })
  expect(url).toBe(`https://a.example${path}`)
  expect(JSON.stringify(body)).toContain('"top_n":2')
})

test('DashScope tells of its failures in several ways', async () => {
  const ask = async (status: number, answer: object) => {
    const { origin } = await startService(status, answer)
    // The word in the path is enough for `createRerankClient` to choose the DashScope client for a
    // local address.
    const client = createRerankClient(`${origin}/dashscope`, 'key')
    return client.rerank({ model: 'm', query: 'q', documents: ['a'], topN: 1 })
  }
  await expect(ask(403, { why: 'no' })).rejects.toThrow('DashScope rerank request failed: HTTP 403 {"why":"no"}')
  await expect(ask(200, { code: 'Busy', message: 'later' })).rejects.toThrow('DashScope rerank error: Busy later')
  await expect(ask(200, { results: [{ score: 1 }] })).rejects.toThrow('no parsable results')
  expect(parseRerankResponse({ output: { results: [{ index: 1, relevanceScore: 0.5 }, null] } })).toEqual([
    { index: 1, relevanceScore: 0.5 },
  ])
})

test('an answer in other words is a failure, or a search would seem to have found nothing', async () => {
  const { origin } = await startService(200, { data: [{ index: 0, relevance_score: 1 }] })
  const provider = { client: createRerankClient(origin, 'key'), modelId: 'judge' }
  await expect(rerank(hits, 'Which?', provider)).rejects.toThrow('no parsable results')
})
