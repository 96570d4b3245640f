/*
 * Embeds a question, fetches the nearest chunks and lets a rerank model, if there is one, choose
 * the best of them. The two halves fail differently: without vector hits there is no answer, so
 * the first half reports and throws, while a failed rerank leaves the vector hits as the result.
 * `base` and `hits` are declared outside because the second half needs both.
 */
import { isExpectedKnowledgeBaseRerankError } from '../../../shared/errors/knowledge-base-errors'
import type { KnowledgeBase, KnowledgeBaseSearchResult } from '../../../shared/knowledge-base/requests'
import { getLogger } from '../../logging/logger'
import { embedQuestion } from '../models/embed'
import { rerank } from '../retrieval/rerank'
import { summarizeQuery } from '../retrieval/summarize-query'
import type { LibSQLVector, VectorHit } from '../retrieval/vectors/libsql-vector'
import { getEmbeddingProvider, getRerankProvider } from './knowledge-base-models'
import { tableOf } from './knowledge-base-store'
import { reportFailure } from './report-failure'

/**
 * Without a rerank up to 20 results go back, with one up to 5.
 */
const RECALLED = 20
const RERANKED = 5

const log = getLogger('knowledge-base:file-loaders')

export interface SearchParts {
  getBase(id: number): Promise<KnowledgeBase>
  hasChunks(id: number): Promise<boolean>
  vectors: LibSQLVector
}

/** The chunks that fit a question, the best first. */
export async function searchKnowledgeBase(
  knowledgeBaseId: number,
  query: string,
  { getBase, hasChunks, vectors }: SearchParts,
): Promise<KnowledgeBaseSearchResult[]> {
  log.info(`[FILE] Searching knowledge base: kbId=${knowledgeBaseId}, query=${summarizeQuery(query)}`)
  // Failures are reported with the length of the query, not its text.
  const extras = { knowledgeBaseId, queryLength: query.length }
  let base: KnowledgeBase
  let hits: VectorHit[]
  try {
    base = await getBase(knowledgeBaseId)
    // Stands before the provider is loaded, so a base without chunks answers even if its embedding
    // model can't be had.
    if (!(await hasChunks(knowledgeBaseId))) return [] // Nothing was ever added to it.
    const queryVector = await embedQuestion(await getEmbeddingProvider(base), query)
    hits = await vectors.query({ indexName: tableOf(knowledgeBaseId), queryVector, topK: RECALLED })
  } catch (error) {
    reportFailure('knowledge-base-file', 'search_knowledge_base', error, extras)
    // The cause goes to `reportFailure`; the caller gets this general text.
    throw new Error(`Failed to search knowledge base (id: ${knowledgeBaseId}). Please try again later.`)
  }
  try {
    const provider = await getRerankProvider(base)
    const ranked = provider ? await rerank(hits, query, provider, { topK: RERANKED }) : []
    // An empty ranking, also the one for a missing provider, keeps the hits in the order of the
    // vector search.
    if (ranked.length) hits = ranked.map(({ result }) => result)
  } catch (error) {
    if (isExpectedKnowledgeBaseRerankError(error)) log.warn('[FILE] Failed to rerank:', extras, error)
    else reportFailure('knowledge-base-file', 'rerank', error, extras)
  }
  // The metadata is spread last, so an `id` or `score` in it would replace that of the hit.
  return hits.map(({ id, score, metadata }) => ({ id, score, ...metadata }) as KnowledgeBaseSearchResult)
}
