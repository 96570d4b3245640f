// A folder may stand in several places of the disk, as some systems and many backups mount a file system twice. No link
// leads from one to the other, so a place that is closed stays open under its other name.
import { readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { isInside } from './write-grants'

export function findOtherNames(path: string, mounts = readMounts()): string[] {
  const known = mounts.split('\n').flatMap(line => {
    const [, , device, root, point] = line.split(' ').map(unescapeSigns)
    return device && root && point ? [{ device, root, point }] : []
  })
  const around = known.filter(({ point }) => isInside(point, path))
  const longest = Math.max(...around.map(({ point }) => point.length))
  const own = around.findLast(({ point }) => point.length === longest) // the last one lies on top
  if (!own) return []
  const place = join(own.root, relative(own.point, path))
  const names = known
    .filter(({ device, root }) => device === own.device && isInside(root, place))
    .map(({ root, point }) => join(point, relative(root, place)))
  return [...new Set(names)].filter(name => name !== path)
}

function readMounts(): string {
  return process.platform === 'linux' ? readFileSync('/proc/self/mountinfo', 'utf8') : ''
}

/** Blanks and line breaks stand there as "\040". */
const unescapeSigns = (text: string) =>
  text.replace(/\\(\d{3})/g, (_, code: string) => String.fromCharCode(Number.parseInt(code, 8)))
