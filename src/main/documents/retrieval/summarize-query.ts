/** Questions are private, so the log has only their beginning. */
export function summarizeQuery(query: string): string {
  const text = query.trim()
  return `${text.length} characters, ${text.slice(0, 16).replace(/\s+/g, ' ')}${text.length > 16 ? '...' : ''}`
}
