import { z } from 'zod'

/** JSON text of such a value. What is no JSON at all fails as in `JSON.parse`. */
export function jsonText<T extends z.ZodType>(schema: T) {
  return z
    .string()
    .transform(text => JSON.parse(text))
    .pipe(schema)
}
