import { expect, test, vi } from 'vitest'
import { cacheWithStorage } from './cache'

const key = () => `cache:${crypto.randomUUID()}`

test.each([true, false])(
  'callers at the same time share one answer, false included (in memory: %s)',
  async memoryOnly => {
    const ask = vi.fn(async () => false)
    const [name, options] = [key(), { ttl: 60_000, memoryOnly }]
    await Promise.all([cacheWithStorage(name, ask, options), cacheWithStorage(name, ask, options)])
    expect(await cacheWithStorage(name, ask, options)).toBe(false)
    expect(ask).toHaveBeenCalledTimes(1)
  },
)

test('an answer that has expired serves only where that is asked for', async () => {
  const name = key()
  await cacheWithStorage(name, async () => 'old', { ttl: -1 })
  const fail = () => Promise.reject(new Error('offline'))
  expect(await cacheWithStorage(name, fail, { ttl: 1, refreshFallbackToCache: true })).toBe('old')
  await expect(cacheWithStorage(name, fail, { ttl: 1 })).rejects.toThrow('offline')
  expect(await cacheWithStorage(name, async () => 'new', { ttl: 1 })).toBe('new')
})
