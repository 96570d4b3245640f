// Git writes the files of its index wherever their names lead, also out of the repository: a mere `git restore .` would
// replace the user's own settings.
import { readPlainFile } from '../byte-paths'

const [HEADER, STATS, FLAGS] = [12, 40, 2]
const [HAS_MORE_FLAGS, NAME_LENGTH] = [0x4000, 0xfff]
/** Of a million files. */
const LARGEST_INDEX = 2 ** 28

/** Also false where it can't be read. */
export function staysInside(path: string, hasLongIds: boolean): boolean {
  try {
    return listNames(readPlainFile(path, LARGEST_INDEX).content, hasLongIds ? 32 : 20).every(isInside)
  } catch {
    return false
  }
}

/** Neither up nor into a repository. A folder that is kept as a whole ends with a slash. */
const isInside = (name: string) => !/^\/|(^|\/)(\.{1,2}|\.git|)(\/|$)/i.test(name.replace(/\/$/, '')) || name === ''

function listNames(index: Buffer, idLength: number): string[] {
  const version = index.readUInt32BE(4)
  if (readTag(index, 0) !== 'DIRC' || version < 2 || version > 4) throw new Error('Another kind of index')
  const names: string[] = []
  const starts: number[] = []
  let place = HEADER
  for (let count = index.readUInt32BE(8); count > 0; count--) {
    starts.push(place)
    const flags = index.readUInt16BE(place + STATS + idLength)
    const start = place + STATS + idLength + FLAGS + (flags & HAS_MORE_FLAGS ? 2 : 0)
    if (version === 4) {
      // Only what differs from the name before.
      const [cut, from] = readNumber(index, start)
      const end = index.indexOf(0, from)
      const before = names.at(-1) ?? ''
      if (cut < before.length) starts.pop() // nobody can begin here
      names.push(before.slice(0, before.length - cut) + index.toString('latin1', from, end))
      place = end + 1
    } else {
      const length = flags & NAME_LENGTH
      const end = length < NAME_LENGTH ? start + length : index.indexOf(0, start)
      names.push(index.toString('latin1', start, end))
      place += (end - place + 8) & ~7
    }
  }
  checkTables(index, idLength, place, starts)
  return names
}

/** Git reads large indexes in several parts at once, which begin wherever tables at the end say. */
function checkTables(index: Buffer, idLength: number, end: number, starts: readonly number[]): void {
  const last = index.length - idLength - 12 - idLength
  if (readTag(index, last) !== 'EOIE') return
  const known = new Set(starts)
  const isWrong = (place: number) => !known.has(index.readUInt32BE(place))
  if (index.readUInt32BE(last + 8) !== end) throw new Error('Its tables lie elsewhere')
  for (let table = end; table < last; table += 8 + index.readUInt32BE(table + 4)) {
    if (readTag(index, table) !== 'IEOT') continue
    const parts = (index.readUInt32BE(table + 4) - 4) / 8
    for (let part = 0; part < parts; part++)
      if (isWrong(table + 12 + part * 8)) throw new Error('A part begins elsewhere')
  }
}

const readTag = (index: Buffer, place: number) => index.toString('latin1', place, place + 4)

/** As git packs them: seven bits a byte, each further one adding one. */
function readNumber(index: Buffer, start: number): [value: number, end: number] {
  let place = start
  let byte = index.readUInt8(place++)
  let value = byte & 127
  while (byte & 128) {
    byte = index.readUInt8(place++)
    value = (value + 1) * 128 + (byte & 127)
  }
  return [value, place]
}
