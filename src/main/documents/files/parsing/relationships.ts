import { posix } from 'node:path'
import type { Archive } from './archive'

/** One part of an office document that another one refers to. */
export interface Relationship {
  id: string
  /** Such as "slide" or "sharedStrings". */
  type: string
  path: string
}

/** What a part refers to, in the order of its list; "" stands for the document as a whole. */
export async function readRelationships(archive: Archive, part: string): Promise<Relationship[]> {
  const folder = posix.dirname(part)
  const list = posix.join(folder, '_rels', `${posix.basename(part)}.rels`)
  const found: Relationship[] = []
  if (!archive.has(list)) return found
  await archive.readXml(list, {
    onopentag(_, { Id: id, Type: type, Target: target, TargetMode: mode }) {
      if (!id || !type || !target || mode === 'External') return
      const path = target.startsWith('/') ? target.slice(1) : posix.join(folder, target)
      found.push({ id, type: posix.basename(type), path })
    },
  })
  return found
}

/** The part that the document begins with. */
export async function findMainPart(archive: Archive): Promise<string> {
  const main = (await readRelationships(archive, '')).find(({ type }) => type === 'officeDocument')
  if (!main) throw new Error('The archive is no office document')
  return main.path
}
