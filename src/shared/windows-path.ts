/** The one form of an absolute path on Windows, whether it came as C:/x, /c/x, /mnt/c/x or //server/share; else null. */
export function normalizeWindowsAbsolutePath(path: string): string | null {
  const [, server, share, below] = /^[\\/]{2}([^\\/]+)[\\/]+([^\\/]+)(.*)$/s.exec(path) ?? []
  if (server && share) return `\\\\${server}\\${share}\\${joinSegments(below)}`
  const [, drive, rest] =
    /^([a-z]):([\\/].*)$/is.exec(path) ?? /^\/(?:(?:mnt|cygdrive)\/)?([a-z])(\/.*)?$/is.exec(path) ?? []
  return drive ? `${drive.toUpperCase()}:\\${joinSegments(rest)}` : null
}

function joinSegments(path = ''): string {
  const kept: string[] = []
  for (const segment of path.split(/[\\/]+/)) {
    if (segment === '..') kept.pop()
    else if (segment && segment !== '.') kept.push(segment)
  }
  return kept.join('\\')
}
