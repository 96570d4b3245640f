import type { EmbeddingModelV3 } from '@ai-sdk/provider'
import { isExpectedKnowledgeBaseRerankError } from '../../shared/errors/knowledge-base-errors'
import type { KnowledgeBaseSearchResult } from '../../shared/knowledge-base/requests'
import { getLogger } from '../logging/logger'
import { rerank } from '../retrieval/rerank'
import type { RerankProvider } from '../retrieval/rerank-clients'
import { summarizeQuery } from '../retrieval/summarize-query'
import type { LibSQLVector, VectorHit } from '../retrieval/vectors/libsql-vector'
import { tableOf } from './knowledge-base-store'
import { reportFailure } from './report-failure'

const RECALLED = 20
const RERANKED = 5

const log = getLogger('knowledge-base:file-loaders')

export interface SearchParts {
  vectors: LibSQLVector
  getEmbeddingModel(knowledgeBaseId: number): Promise<EmbeddingModelV3>
  getRerankProvider(knowledgeBaseId: number): Promise<RerankProvider | undefined>
  embed(model: EmbeddingModelV3, texts: readonly string[]): Promise<number[][]>
}

/** The chunks that fit a question, the best first. */
export async function searchKnowledgeBase(
  knowledgeBaseId: number,
  query: string,
  { vectors, getEmbeddingModel, getRerankProvider, embed }: SearchParts,
): Promise<KnowledgeBaseSearchResult[]> {
  log.info(`[FILE] Searching knowledge base: kbId=${knowledgeBaseId}, query=${summarizeQuery(query)}`)
  const extras = { knowledgeBaseId, queryLength: query.length }
  let hits: VectorHit[]
  try {
    const [queryVector = []] = await embed(await getEmbeddingModel(knowledgeBaseId), [query])
    hits = await vectors.query({ indexName: tableOf(knowledgeBaseId), queryVector, topK: RECALLED })
  } catch (error) {
    reportFailure('knowledge-base-file', 'search_knowledge_base', error, extras)
    throw new Error(`Failed to search knowledge base (id: ${knowledgeBaseId}). Please try again later.`)
  }
  try {
    const provider = await getRerankProvider(knowledgeBaseId)
    const ranked = provider ? await rerank(hits, query, provider, { topK: RERANKED }) : []
    if (ranked.length) hits = ranked.map(({ result }) => result)
  } catch (error) {
    if (isExpectedKnowledgeBaseRerankError(error)) log.warn('[FILE] Failed to rerank:', extras, error)
    else reportFailure('knowledge-base-file', 'rerank', error, extras)
  }
  return hits.map(({ id, score, metadata }) => ({ id, score, ...metadata }) as KnowledgeBaseSearchResult)
}
