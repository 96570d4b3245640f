const PREFIX = '/session/'

/** The chat that a path leads to. "new" stands for the one that does not exist yet. */
export function getSessionIdFromPathname(path: string): string | undefined {
  const id = path.startsWith(PREFIX) ? path.slice(PREFIX.length) : ''
  return id === 'new' ? undefined : id || undefined
}
