import { z } from 'zod'

/**
 * A field that never fails its record: it may be absent, and a value of the wrong form becomes the fallback,
 * or counts as absent without one. The fallback is made anew each time, so that records never share it.
 */
export function lenient<T extends z.ZodType>(schema: T, fallback?: () => z.output<T>) {
  return schema.optional().catch(fallback ?? (() => undefined))
}

/**
 * A schema that fails where a lenient one would drop a whole list, map or record over one bad entry. It is for judging
 * beside the other, which knows all the rest. Single values stay lenient, and null counts as absent.
 */
export function findingBadEntries(schema: z.ZodType): z.ZodType {
  return judge(schema, false) ?? z.unknown()
}

/** Null where there is nothing to find. What no leniency hides, a missing field for instance, is left to the other. */
function judge(schema: unknown, isHidden: boolean): z.ZodType | null {
  if (schema instanceof z.ZodCatch) {
    const inner = schema.unwrap()
    const entries = inner instanceof z.ZodOptional && inner.unwrap()
    return holdsEntries(entries) ? (judge(entries, true)?.nullish() ?? null) : null
  }
  if (schema instanceof z.ZodOptional) return judge(schema.unwrap(), isHidden)?.optional() ?? null
  if (schema instanceof z.ZodObject) {
    const fields = Object.entries(schema.shape).flatMap(([name, field]) => {
      const judged = judge(field, isHidden)
      return judged ? [[name, isHidden ? judged : judged.optional()]] : []
    })
    return isHidden || fields.length ? z.object(Object.fromEntries(fields)) : null
  }
  if (schema instanceof z.ZodArray || schema instanceof z.ZodRecord) {
    const entry = judge(schema instanceof z.ZodArray ? schema.element : schema.valueType, isHidden)
    if (!isHidden && !entry) return null
    return schema instanceof z.ZodArray ? z.array(entry ?? z.unknown()) : z.record(z.string(), entry ?? z.unknown())
  }
  return isHidden && schema instanceof z.ZodType ? schema : null
}

const holdsEntries = (schema: unknown) =>
  schema instanceof z.ZodArray || schema instanceof z.ZodRecord || schema instanceof z.ZodObject
