/**
 * Runs an operation for every item, a chunk of them at a time. After a failure the rest of its chunk still finishes,
 * no further chunk starts, and the failure of the earliest item is thrown.
 */
export async function runInChunks<Item>(
  items: readonly Item[],
  chunkSize: number,
  operation: (item: Item) => Promise<unknown>,
): Promise<void> {
  for (let start = 0; start < items.length; start += chunkSize) {
    const outcomes = await Promise.allSettled(items.slice(start, start + chunkSize).map(async item => operation(item)))
    const failure = outcomes.find(outcome => outcome.status === 'rejected')
    if (failure) throw failure.reason
  }
}
