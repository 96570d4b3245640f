// Tells whether a skill has changed. The service makes its hashes in the same way, so nothing here may be written otherwise.
import { createHash } from 'node:crypto'

export interface SkillContentFile {
  path: string
  content: string
  hash?: string
  size?: number
}

export function hashSkillContent(body: string, files: readonly SkillContentFile[] = []): string {
  if (!files.length) return sha256(body.trim())
  const records = files.map(({ path, content, hash = '', size = 0 }) => {
    return { path, content: content.replace(/\n+$/, ''), hash, size }
  })
  return sha256(JSON.stringify({ body: body.trim(), files: records.sort((a, b) => comparePathBytes(a.path, b.path)) }))
}

const comparePathBytes = (a: string, b: string) => Buffer.compare(Buffer.from(a), Buffer.from(b))

const sha256 = (text: string) => createHash('sha256').update(text).digest('hex')
