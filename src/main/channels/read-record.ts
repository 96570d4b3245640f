/** The record that the page sent as JSON text. */
export function readRecord(json: string): Record<string, unknown> {
  const value: unknown = JSON.parse(json)
  if (typeof value !== 'object' || value === null || Array.isArray(value)) throw new TypeError('Expected a record')
  return { ...value }
}
