import { LRUCache } from 'lru-cache'

/** Makes something that is worth keeping, as rows of the list are drawn again whenever people scroll. */
export interface Maker<Request, Result> {
  /** What is there already, at once. */
  getKnown(request: Request): Result | undefined
  make(request: Request): Promise<Result | undefined>
}

/** What came out this time, as on a busy machine. The next time it is made anew. */
export class Passing<Result> {
  constructor(readonly result: Result) {}
}

/** In characters. */
const MOST_KEPT = 8_000_000

export function keepResults<Request, Result extends string | object>(
  getKey: (request: Request) => string,
  make: (request: Request) => Promise<Result | Passing<Result> | undefined>,
): Maker<Request, Result> {
  const results = new LRUCache<string, Result>({
    maxSize: MOST_KEPT,
    sizeCalculation: result => (typeof result === 'string' ? result : JSON.stringify(result)).length + 1,
  })
  const getKnown = (request: Request) => results.get(getKey(request))
  return {
    getKnown,
    async make(request) {
      const result = getKnown(request) ?? (await make(request))
      if (result instanceof Passing) return result.result
      if (result !== undefined) results.set(getKey(request), result)
      return result
    },
  }
}
