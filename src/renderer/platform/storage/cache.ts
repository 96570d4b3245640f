import { getLogger } from '../logging/logger'
import { CrossPlatformStorage } from './cross-platform-storage'

const log = getLogger('cache')

export interface CacheOptions {
  /** Lifetime in milliseconds. */
  ttl: number
  /** Keeps the result in memory instead of the cache store. */
  memoryOnly?: boolean
  /** Answers with a result that has expired when a new one can't be had. */
  refreshFallbackToCache?: boolean
}

interface Entry {
  value: unknown
  expireAt: number
}

const store = new CrossPlatformStorage('parlane-cache')
const memory = new Map<string, Entry>()
const running = new Map<string, Promise<unknown>>()

/** The cached result of the key, or a new one; callers that ask at once share one call of the function. */
export async function cacheWithStorage<Result>(
  key: string,
  produce: () => Promise<Result>,
  options: CacheOptions,
): Promise<Result> {
  const entry = options.memoryOnly ? memory.get(key) : await readEntry(key)
  // A key stands for one kind of result.
  if (entry && entry.expireAt > Date.now()) return entry.value as Result

  const going = running.get(key)
  if (going) return going as Promise<Result>
  const result = refresh(key, produce, options, entry)
  running.set(key, result)
  try {
    return await result
  } finally {
    running.delete(key)
  }
}

async function refresh<Result>(
  key: string,
  produce: () => Promise<Result>,
  { ttl, memoryOnly, refreshFallbackToCache }: CacheOptions,
  expired: Entry | undefined,
): Promise<Result> {
  try {
    const value = await produce()
    const entry: Entry = { value, expireAt: Date.now() + ttl }
    if (memoryOnly) memory.set(key, entry)
    else await store.setItem(key, JSON.stringify(entry))
    return value
  } catch (error) {
    if (refreshFallbackToCache && expired) return expired.value as Result
    throw error
  }
}

async function readEntry(key: string): Promise<Entry | undefined> {
  const text = await store.getItem(key)
  if (typeof text !== 'string') return undefined
  try {
    return JSON.parse(text)
  } catch (error) {
    log.error(`Error parsing cache for key ${key}:`, error)
    return undefined
  }
}
