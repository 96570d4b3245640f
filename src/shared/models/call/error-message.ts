/** The text of whatever was thrown. The page needs it before the model layer is loaded, so it stands by itself. */
export function extractStreamErrorMessage(value: unknown): string {
  if (value === undefined || value === null) return 'Unknown error'
  if (typeof value !== 'object') return String(value)
  const message = readMessage(value) ?? ('error' in value ? readMessage(value.error) : undefined)
  if (message) return message
  try {
    return JSON.stringify(value) ?? String(value)
  } catch {
    return String(value) // Cycles and big integers.
  }
}

function readMessage(value: unknown): string | undefined {
  if (typeof value !== 'object' || value === null || !('message' in value)) return undefined
  return typeof value.message === 'string' && value.message ? value.message : undefined
}
