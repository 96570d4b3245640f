import { isAbsolute, normalize, sep } from 'node:path'

/** A path below a skill's folder, with "/" on every system; null when it leads elsewhere. */
export function normalizeSkillFilePath(path: string): string | null {
  const normal = normalize(path)
  if (!path || isAbsolute(path) || isAbsolute(normal) || normal === '.' || normal.startsWith('..')) return null
  return normal.endsWith(sep) || path.includes('\0') ? null : normal.split(sep).join('/')
}
