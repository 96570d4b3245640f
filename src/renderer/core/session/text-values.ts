// Reading text from values of unknown shape.

export function getStringValue(record: Readonly<Record<string, unknown>>, key: string): string | undefined {
  const value = record[key]
  return typeof value === 'string' ? value : undefined
}

/** Line breaks of every system, counted as editors do: an empty text has no line. */
export function countLines(text: string | undefined): number {
  return text ? text.split(/\r\n|\r|\n/).length : 0
}
