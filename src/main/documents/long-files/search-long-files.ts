// Finds the places in long files that fit a question.
import { clamp, uniq, uniqBy } from 'es-toolkit'
import type { LongFileHit, LongFileQuery } from '../../../shared/long-files/requests'
import { getLogger } from '../../logging/logger'
import { rerank } from '../retrieval/rerank'
import type { RerankProvider } from '../retrieval/rerank-clients'
import { summarizeQuery } from '../retrieval/summarize-query'
import type { VectorHit } from '../retrieval/vectors/libsql-vector'
import { type ChunkMetadata, indexOf, type LongFileRecord, type LongFileStore } from './long-file-store'

/**
 * Both the default and the upper limit: a plan can ask for fewer places from each file, but not
 * for more.
 */
const QUERY_RECALL_TOP_K = 20
const QUERY_RETURN_TOP_K = 8
const QUERY_RETURN_TOP_K_MAX = 12

const log = getLogger('session-attachment-rag:ipc-handlers')

interface QueryParts {
  store: LongFileStore
  /** Without a model, as in records of an earlier version, the chosen one has to do. */
  embedQuery(query: string, modelString: string | undefined): Promise<readonly number[]>
  getRerankProvider(modelString: string): Promise<RerankProvider>
}

/** The best places of all files that are ready, one for each block of text. */
export async function searchLongFiles(
  { attachmentIds, query, plan }: LongFileQuery,
  parts: QueryParts,
): Promise<LongFileHit[]> {
  // A file named twice would otherwise be listed twice in the request to the store.
  const ids = uniq(attachmentIds)
  if (!query.trim() || !ids.length) return []
  const { recallTopK, finalTopK, rerankModel } = normalizeQueryPlan(plan)
  log.debug(`Query: attachments=${ids}, query=${summarizeQuery(query)}, recall=${recallTopK}, final=${finalTopK}`)
  const files = await parts.store.listSessionAttachmentsByIds(ids)
  const ready = files.filter(({ status }) => status === 'ready')
  if (!ready.length) return []
  const found = await searchAll(ready, query, recallTopK, parts)
  // The reranker gets every place found and may give back up to recallTopK, more than finally
  // needed, because several can fall into the same block.
  const ranked = rerankModel && found.length ? await rerankHits(found, query, rerankModel, recallTopK, parts) : found
  const hits = ranked.map(({ score, metadata }) => toQueryHit(metadata as ChunkMetadata, score))
  // The hits come best first and uniqBy keeps the first of each block. Cutting has to come after:
  // for blocks 7, 7, 9 and a limit of 2 this gives 7 and 9, while cutting first would leave 7
  // alone.
  return uniqBy(hits, ({ parentId }) => parentId).slice(0, finalTopK)
}

/**
 * Fractions are cut off before the limits apply: a recallTopK of 50 becomes 20, 0 becomes 1, and a
 * finalTopK of 2.7 becomes 2. A rerank model counts only when reranking is enabled.
 */
export function normalizeQueryPlan(plan: LongFileQuery['plan']) {
  const { recallTopK = QUERY_RECALL_TOP_K, finalTopK = QUERY_RETURN_TOP_K, rerank } = plan ?? {}
  return {
    recallTopK: clamp(Math.trunc(recallTopK), 1, QUERY_RECALL_TOP_K),
    finalTopK: clamp(Math.trunc(finalTopK), 1, QUERY_RETURN_TOP_K_MAX),
    rerankModel: rerank?.enabled ? rerank.model : undefined,
  }
}

/** The best first. Some searches may fail; when all do, the answer must not be that there is nothing. */
async function searchAll(
  ready: readonly LongFileRecord[],
  query: string,
  topK: number,
  { store, embedQuery }: QueryParts,
): Promise<VectorHit[]> {
  // A question only fits vectors that the same model has made, and people may have changed it since.
  const vectors = new Map<string | undefined, Promise<readonly number[]>>()
  // Keeps the promise, not the finished vector. The searches start together, so the second file of
  // a model finds the request of the first still under way and shares it. Five files of one model
  // cost one request.
  const embed = (model: string | undefined) => {
    const vector = vectors.get(model) ?? embedQuery(query, model)
    vectors.set(model, vector)
    return vector
  }
  // One failed search doesn't discard the others. If a question can't be embedded, the files of
  // that model fail and those of other models still answer.
  const searches = await Promise.allSettled(
    ready.map(async ({ id, embeddingModel }) =>
      store.vectors.query({ indexName: indexOf(id), queryVector: await embed(embeddingModel), topK }),
    ),
  )
  // Gives one entry for each failure, so that the count can be compared with the number of
  // searches.
  const failures = searches.flatMap((search, index) => {
    if (search.status === 'fulfilled') return []
    log.warn(`Failed to query attachment ${ready[index]?.id}:`, search.reason)
    return [search.reason]
  })
  // The caller passes at least one file, so equal counts mean that all have failed. A search that
  // succeeds without hits is no failure and leads to an empty list.
  if (failures.length === searches.length) throw failures[0]
  return searches
    .flatMap(search => (search.status === 'fulfilled' ? search.value : []))
    .sort((one, other) => other.score - one.score)
}

async function rerankHits(
  hits: VectorHit[],
  query: string,
  modelString: string,
  topK: number,
  { getRerankProvider }: QueryParts,
): Promise<VectorHit[]> {
  // Covers getting the provider as well as asking it. Reranking just improves the order, so on
  // failure the hits stay in the order of their vector scores.
  try {
    const reranked = await rerank(hits, query, await getRerankProvider(modelString), { topK })
    // The reranker's score takes the place of the vector score and is what the caller sees.
    return reranked.map(({ result, score }) => ({ ...result, score }))
  } catch (error) {
    log.error('Failed to rerank session attachment query', error)
    return hits
  }
}

/**
 * Shows the chunk's raw text, and falls back to text when that is empty or absent.
 */
const toQueryHit = (
  { attachmentId, parentId, filename, sectionPath, chunkOrder, rawText, text }: ChunkMetadata,
  score: number,
): LongFileHit => ({ attachmentId, parentId, filename, sectionPath, chunkOrder, text: rawText || text, score })
