import { log } from './log'

/** Works on a few items at once, and on the next few when all of these are done. Leaves out those that fail. */
export async function concurrentMap<Item, Result>(
  items: readonly Item[],
  operation: (item: Item, index: number) => Promise<Result>,
  batchSize = 8,
): Promise<Result[]> {
  const results: Result[] = []
  for (let start = 0; start < items.length; start += batchSize) {
    const batch = items.slice(start, start + batchSize)
    const total = Math.ceil(items.length / batchSize)
    log.debug(`Processing batch ${start / batchSize + 1}/${total} with ${batch.length} items`)
    const settled = await Promise.allSettled(batch.map(async (item, index) => operation(item, start + index)))
    for (const one of settled) if (one.status === 'fulfilled') results.push(one.value)
  }
  return results
}
