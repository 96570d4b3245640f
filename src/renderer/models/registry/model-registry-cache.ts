import { omit } from 'es-toolkit'
import { z } from 'zod'
import {
  getRegistry,
  loadBuiltInRegistry,
  type ModelMetadata,
  type ModelRegistry,
  setRuntimeRegistry,
} from '../../../shared/models/registry/model-registry'
import { getLogger } from '../../platform/logging/logger'
import type { StoreStorage } from '../../platform/storage/store-storage'

export interface ModelRegistryCacheParts {
  storage: Pick<StoreStorage, 'getBlob' | 'setBlob'>
  /** Fetches the public catalogue and makes the JSON of a registry of it. */
  download: (signal: AbortSignal) => Promise<string>
}

const BLOB_KEY = 'model-registry-cache-v2'
const CACHE_EXPIRY_MS = 7 * 24 * 60 * 60 * 1000
const FETCH_TIMEOUT_MS = 15_000

const log = getLogger('model-registry')

/**
 * Keeps what the program knows of models up to date: with the copy that was fetched last, else with the one that ships
 * with it. A failed refresh changes nothing.
 */
export class ModelRegistryCache {
  private loading: Promise<void> | undefined
  private refreshing: Promise<void> | undefined
  private fetchedAt = 0

  constructor(private readonly parts: ModelRegistryCacheParts) {}

  /** Resolves as soon as something is known, which takes no network. */
  loadRegistry(): Promise<void> {
    this.loading ??= this.load()
    return this.loading
  }

  /** Fetches the catalogue when the last copy is a week old. */
  async prefetchModelRegistry(): Promise<void> {
    await this.loadRegistry()
    // One from the future comes from a clock that was ahead.
    if (Math.abs(Date.now() - this.fetchedAt) >= CACHE_EXPIRY_MS) await this.forceRefreshRegistry()
  }

  /** Fetches the catalogue now; once for all who ask at the same time. */
  forceRefreshRegistry(): Promise<void> {
    this.refreshing ??= this.refresh().finally(() => {
      this.refreshing = undefined
    })
    return this.refreshing
  }

  private async load(): Promise<void> {
    const cache = await this.parts.storage.getBlob(BLOB_KEY).then(readCache, () => undefined) // The log has the reason.
    if (!cache) return loadBuiltInRegistry()
    this.fetchedAt = cache.timestamp
    setRuntimeRegistry(cache.data)
  }

  private async refresh(): Promise<void> {
    let cache: string
    try {
      const [text] = await Promise.all([
        this.parts.download(AbortSignal.timeout(FETCH_TIMEOUT_MS)),
        this.loadRegistry(),
      ])
      const fetched: ModelRegistry = JSON.parse(text)
      // A provider that is missing this time keeps what was known of it.
      const kept = omit(getRegistry(), Object.keys(fetched))
      setRuntimeRegistry({ ...kept, ...fetched })
      this.fetchedAt = Date.now()
      cache = `{"timestamp":${this.fetchedAt},"data":${joinRecords(JSON.stringify(kept), text)}}`
    } catch (error) {
      return log.warn('The catalogue of models could not be fetched:', error)
    }
    await new Promise(resolve => setTimeout(resolve)) // People who scroll or type come between the two.
    await this.parts.storage.setBlob(BLOB_KEY, cache).catch(() => {}) // The log has the reason.
  }
}

/** Two records as JSON, without writing the large one anew. */
const joinRecords = (small: string, large: string) =>
  small === '{}' ? large : `${small.slice(0, -1)},${large.slice(1)}`

/** Nothing for a damaged one. */
function readCache(text: string | null): { data: ModelRegistry; timestamp: number } | undefined {
  if (!text) return undefined
  try {
    const { data, timestamp } = CacheSchema.parse(JSON.parse(text))
    if (Object.values(data).every(models => Object.values(models).every(isModelMetadata))) {
      return { data: data as ModelRegistry, timestamp }
    }
    log.warn('The stored catalogue of models holds something else')
  } catch (error) {
    log.warn('The stored catalogue of models is damaged:', error)
  }
  return undefined
}

const CacheSchema = z.object({ timestamp: z.number(), data: z.record(z.string(), z.record(z.string(), z.unknown())) })

/** What every reader relies on. A schema for the hundreds of models would stop the page for 20 ms at each start. */
function isModelMetadata(value: unknown): value is ModelMetadata {
  const { modelId, name, capabilities, contextWindow, maxOutput } = (value ?? {}) as Partial<ModelMetadata>
  return (
    typeof modelId === 'string' &&
    typeof name === 'string' &&
    Array.isArray(capabilities) &&
    typeof contextWindow === 'number' &&
    typeof maxOutput === 'number'
  )
}
