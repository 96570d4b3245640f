// Errors as plain records, since a log writes an error object as "{}".

/** Follows the causes, each error once. Any other value stays as it is. */
export function describeError(value: unknown, described: ReadonlySet<unknown> = new Set()): unknown {
  if (!(value instanceof Error)) return value
  const path = new Set(described).add(value)
  const { name, message, stack, cause } = value
  if (cause === undefined || path.has(cause)) return { name, message, stack }
  return { name, message, stack, cause: describeError(cause, path) }
}
