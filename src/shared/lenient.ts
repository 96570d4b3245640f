import type { z } from 'zod'

/**
 * A field that never fails its record: it may be absent, and a value of the wrong form becomes the fallback,
 * or counts as absent without one. The fallback is made anew each time, so that records never share it.
 */
export function lenient<T extends z.ZodType>(schema: T, fallback?: () => z.output<T>) {
  return schema.optional().catch(fallback ?? (() => undefined))
}
