import { setTimeout as wait } from 'node:timers/promises'

const BATCH_SIZE = 50
/** Others use the service too. */
const PAUSE_BETWEEN_BATCHES = 100

interface Batches<Chunk, Vector> {
  total: number
  /** How many an earlier attempt has stored. */
  done?: number
  signal: AbortSignal
  /** Gives none once nobody wants the rest. */
  read(start: number, count: number): Promise<readonly Chunk[] | undefined>
  embed(chunks: readonly Chunk[]): Promise<readonly Vector[]>
  /** Takes each batch with the progress, so that the next attempt goes on behind it and nobody pays twice. */
  store(chunks: readonly Chunk[], vectors: readonly Vector[], done: number): Promise<void>
}

/** Makes a long text searchable. False when nobody wanted the rest. */
export async function embedInBatches<Chunk, Vector>(batches: Batches<Chunk, Vector>): Promise<boolean> {
  const { total, done = 0, signal } = batches
  for (let start = done; start < total; start += BATCH_SIZE) {
    if (start > done) await wait(PAUSE_BETWEEN_BATCHES, undefined, { signal })
    const chunks = await batches.read(start, BATCH_SIZE)
    if (!chunks) return false
    await batches.store(chunks, await batches.embed(chunks), start + chunks.length)
  }
  return true
}
