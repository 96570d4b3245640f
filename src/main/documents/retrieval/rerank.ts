import type { RerankProvider } from './rerank-clients'
import type { VectorHit } from './vectors/libsql-vector'

export interface RerankedHit<Hit> {
  result: Hit
  /** How well the hit answers, in the eyes of the rerank model. */
  score: number
  details: { semantic: number; vector: number; position: number; rerankIndex: number }
}

/** Has a model read the hits themselves, which judges better than the distance of their vectors. Keeps its order. */
export async function rerank<Hit extends VectorHit>(
  hits: readonly Hit[],
  query: string,
  { client, modelId }: RerankProvider,
  { topK = 5 } = {},
): Promise<RerankedHit<Hit>[]> {
  const readable = hits.filter(({ metadata }) => metadata.text)
  if (!readable.length) return []
  const documents = readable.map(({ metadata }) => String(metadata.text))
  const topN = Math.min(topK, documents.length)
  const { results } = await client.rerank({ query, documents, model: modelId, topN })
  return results.flatMap(({ index, relevanceScore: score }) => {
    const result = readable[index]
    if (!result) return [] // the model speaks of a text that it was not given
    return { result, score, details: { semantic: score, vector: result.score, position: index, rerankIndex: index } }
  })
}
