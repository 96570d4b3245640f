// Services that put texts in the order in which they answer a question.
import { cutText } from '../../../shared/cut-text'
import { boundedAnswer } from '../../../shared/requests/bounded-answer'

export interface RerankRequest {
  query: string
  documents: readonly string[]
  model: string
  /** How many results are wanted; 0 for all. */
  topN: number
}

export interface RerankResult {
  /** The place in `documents`. */
  index: number
  relevanceScore: number
}

export interface RerankClient {
  rerank(request: RerankRequest): Promise<{ results: RerankResult[] }>
}

export interface RerankProvider {
  client: RerankClient
  modelId: string
}

const RERANK_TIMEOUT_MS = 30_000
const COMPATIBLE_RERANK_MODELS = ['qwen3-rerank']

export function createRerankClient(apiHost: string, token: string): RerankClient {
  return isDashScopeHost(apiHost) ? new DashScopeRerankClient(apiHost, token) : new CohereRerankClient(apiHost, token)
}

export class DashScopeRerankClient implements RerankClient {
  constructor(
    private readonly apiHost = '',
    private readonly token = '',
  ) {}

  async rerank(request: RerankRequest): Promise<{ results: RerankResult[] }> {
    // Without documents there is nothing to rank, and the empty list would otherwise end in the
    // error below.
    if (!request.documents.length) return { results: [] }
    const { url, body } = buildRerankRequest({ apiHost: this.apiHost, ...request })
    const reply = await post('DashScope', url, this.token, body)
    // A failure can come with a successful HTTP status and a `code` in the body. It is checked
    // before parsing, so that the service's own message is reported and not the one about
    // unparsable results.
    if (reply.code) throw new Error(`DashScope rerank error: ${reply.code} ${reply.message ?? ''}`.trim())
    const results = parseRerankResponse(reply)
    if (results.length) return { results }
    throw new Error('DashScope rerank returned no parsable results (unexpected response shape)')
  }
}

/** Many services speak this one's language. */
class CohereRerankClient implements RerankClient {
  constructor(
    private readonly apiHost: string,
    private readonly token: string,
  ) {}

  async rerank({ query, documents, model, topN }: RerankRequest): Promise<{ results: RerankResult[] }> {
    // A host that ends in '/v1/' loses the slash and then '/v1', so the version is not doubled.
    // Another version, such as '/v2', is replaced by v1 as well.
    const url = `${withoutSlashes(this.apiHost).replace(/\/v\d+$/, '')}/v1/rerank`
    const body = { model, query, documents, top_n: limitOf(topN, documents) }
    const results = parseRerankResponse(await post('Cohere', url, this.token, body))
    if (results.length) return { results }
    throw new Error('Cohere rerank returned no parsable results (unexpected response shape)')
  }
}

export function buildRerankRequest({ apiHost, model, query, documents, topN }: RerankRequest & { apiHost: string }) {
  const origin = toDashScopeOrigin(apiHost)
  const top_n = limitOf(topN, documents)
  // Case and outer spaces are ignored for the choice only; the body carries the model name as
  // given. These models take flat fields, the others want `input` and `parameters`.
  if (COMPATIBLE_RERANK_MODELS.includes(model.trim().toLowerCase())) {
    return { url: `${origin}/compatible-api/v1/reranks`, body: { model, query, documents, top_n } }
  }
  return {
    url: `${origin}/api/v1/services/rerank/text-rerank/text-rerank`,
    body: { model, input: { query, documents }, parameters: { top_n, return_documents: false } },
  }
}

/**
 * Reads the list from `output.results` or else from `results`; if neither is a list, the outcome
 * is empty and the clients throw. Entries that are null or lack a non-negative index are dropped,
 * and a missing score counts as 0. The upper end of the index is not checked here: `rerank` skips
 * an index without a hit.
 */
export function parseRerankResponse(reply: Reply): RerankResult[] {
  const results = [reply.output?.results, reply.results].find(Array.isArray) ?? []
  return results.flatMap(result => {
    const { index, relevance_score: score = result?.relevanceScore } = result ?? {}
    if (typeof index !== 'number' || index < 0) return []
    return { index, relevanceScore: typeof score === 'number' ? score : 0 }
  })
}

export function isDashScopeHost(apiHost: string): boolean {
  return /aliyuncs\.com|dashscope|maas\./i.test(apiHost)
}

/** Chats have a path of their own, which people often give with the host. */
export function toDashScopeOrigin(apiHost: string): string {
  // Everything from the first such path segment on is cut, so '/compatible-mode/v1/' goes as a
  // whole. Slashes are removed again afterwards, because a doubled slash before the segment would
  // leave one behind.
  return withoutSlashes(withoutSlashes(apiHost).replace(/\/(compatible-mode|compatible-api|openai|api)(\/.*)?$/i, ''))
}

interface Reply {
  code?: unknown
  message?: unknown
  output?: { results?: unknown }
  results?: unknown
}

async function post(service: string, url: string, token: string, body: object): Promise<Reply> {
  // The same signal covers the request and the reading of the body, so the limit holds for both
  // together.
  const signal = AbortSignal.timeout(RERANK_TIMEOUT_MS)
  try {
    const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` }
    const response = await fetch(url, { method: 'POST', headers, body: JSON.stringify(body), signal })
    if (response.ok) return (await boundedAnswer(response).json()) as Reply
    // If the body cannot be read, the error still tells the status.
    const text = cutText(
      await boundedAnswer(response)
        .text()
        .catch(() => ''),
      300,
    )
    throw new Error(`${service} rerank request failed: HTTP ${response.status} ${text}`)
  } catch (error) {
    // Asks the signal and not the error, since an abort can surface in different forms.
    if (signal.aborted) throw new Error(`${service} rerank request timed out after ${RERANK_TIMEOUT_MS}ms`)
    throw error
  }
}

/**
 * With two documents, a `topN` of 5 gives 2, and 0 or less gives 2 as well.
 */
const limitOf = (topN: number, { length }: readonly string[]) => (topN > 0 ? Math.min(topN, length) : length)
const withoutSlashes = (address: string) => address.trim().replace(/\/+$/, '')
