// Reading errors of which nothing is known: whatever a library or a service throws.

export function getErrorMessage(error: unknown): string {
  const message = read(error, 'message')
  return typeof message === 'string' ? message : String(error)
}

const STATUS_PATTERNS = [/\bstatus code:\s*(\d{3})\b/i, /\bstatus code\s+(\d{3})\b/i, /"status"\s*:\s*(\d{3})\b/i]

/** The HTTP status that an error carries in one of the usual fields or, failing that, in its message. */
export function getErrorStatusCode(error: unknown): number | undefined {
  const fields = [read(error, 'statusCode'), read(error, 'status'), read(error, 'code')]
  const status = [...fields, read(read(error, 'response'), 'status')].find(isHttpStatus)
  if (status) return status
  const message = getErrorMessage(error)
  const digits = STATUS_PATTERNS.map(pattern => pattern.exec(message)?.[1]).find(Boolean)
  return digits ? Number(digits) : undefined
}

/** The program's own errors have a `code`, too, but of five digits. */
function isHttpStatus(value: unknown): value is number {
  return typeof value === 'number' && value >= 100 && value <= 599
}

function read(value: unknown, field: string): unknown {
  return typeof value === 'object' && value !== null ? Reflect.get(value, field) : undefined
}
