// Backups for tests: sound ones, and those that somebody has made to do harm.
import { createHash } from 'node:crypto'
import { crc32, deflateRawSync } from 'node:zlib'
import type { BackupManifest, BackupResourceEntry } from '../../src/shared/backup/manifest'
import { getSessionPath } from '../../src/shared/backup/paths'
import type { Session } from '../../src/shared/session/session'

/**
 * One file of an archive. `bytes` is the unpacked content, even for an entry that ends up
 * deflated.
 */
export interface ZipEntry {
  path: string
  bytes: Uint8Array
  /** As pictures are, which are packed in themselves. */
  isStored?: boolean
  /** What the archive says instead of the truth. */
  claimedSize?: number
}

/** As any program writes archives, but for what an entry claims. */
export function makeZip(entries: readonly ZipEntry[]): Buffer {
  // An archive is the files, then a directory that repeats their facts and says where each begins,
  // then an end record that says where the directory begins.
  const files: Buffer[] = []
  const directory: Buffer[] = []
  let place = 0
  for (const { path, bytes, isStored = false, claimedSize = bytes.length } of entries) {
    // Raw deflate, because a zip entry has no zlib header around its data.
    const packed = isStored ? bytes : deflateRawSync(bytes)
    const name = Buffer.from(path)
    // The 26 bytes that the header before a file and its entry in the directory have in common, so
    // both tell the same story. Bytes that are not written stay zero: no date and no extra field.
    const facts = Buffer.alloc(26)
    facts.writeUInt16LE(20, 0)
    facts.writeUInt16LE(0x800, 2) // names are UTF-8
    // 0 means stored and 8 deflated; it must agree with how `packed` was made.
    facts.writeUInt16LE(isStored ? 0 : 8, 4)
    // Of the real unpacked bytes, so an entry with a false size still has a true checksum.
    facts.writeUInt32LE(crc32(bytes), 10)
    facts.writeUInt32LE(packed.length, 14)
    facts.writeUInt32LE(claimedSize, 18)
    facts.writeUInt16LE(name.length, 22)
    const file = Buffer.concat([Buffer.from('PK\x03\x04'), facts, name, packed])
    const rest = Buffer.alloc(14)
    // Where the file's own header begins, counted from the start of the archive.
    rest.writeUInt32LE(place, 10)
    directory.push(Buffer.concat([Buffer.from('PK\x01\x02\x14\0'), facts, rest, name]))
    files.push(file)
    // A stored file of 5 bytes named "a" takes 4 + 26 + 1 + 5 = 36 bytes, so the next one begins
    // at 36.
    place += file.length
  }
  const end = Buffer.alloc(18)
  end.writeUInt16LE(entries.length, 4)
  end.writeUInt16LE(entries.length, 6)
  end.writeUInt32LE(Buffer.concat(directory).length, 8)
  // After the loop `place` is the length of all files together, which is where the directory
  // starts.
  end.writeUInt32LE(place, 12)
  return Buffer.concat([...files, ...directory, Buffer.from('PK\x05\x06'), end])
}

/**
 * What is left undefined gets no file and no mention in the manifest; null counts as given and is
 * written.
 */
export interface BackupContent {
  settings?: unknown
  copilots?: unknown
  /** The values of other keys. */
  values?: unknown
  /**
   * Their order counts: the first gets the sort order 1000, the next 999.
   */
  chats?: readonly Session[]
  /** Stored texts by their keys, each used by the chats that are named. */
  files?: Readonly<Record<string, { text: string; chats?: readonly string[] }>>
}

/** The entries of a backup, with the manifest last. `change` is what somebody has done to the manifest. */
export async function listBackupEntries(
  { settings, copilots, values, chats = [], files = {} }: BackupContent,
  change: (manifest: BackupManifest) => unknown = manifest => manifest,
): Promise<ZipEntry[]> {
  const entries: ZipEntry[] = []
  // Puts the file into the list and returns what the manifest says of it, so size and checksum fit
  // the bytes. The order of calls is the order in the archive.
  const add = (path: string, bytes: Uint8Array, isStored = false) => {
    entries.push({ path, bytes, isStored })
    const value = createHash('sha256').update(bytes).digest('hex')
    return { path, size: bytes.length, checksum: { algorithm: 'sha256' as const, value } }
  }
  const addJson = (path: string, value: unknown) => add(path, Buffer.from(JSON.stringify(value)))

  const data: BackupManifest['data'] = {
    ...(settings !== undefined && { settings: addJson('settings.json', settings) }),
    ...(copilots !== undefined && { copilots: addJson('copilots.json', copilots) }),
    ...(values !== undefined && { sessionSettings: addJson('session-settings.json', values) }),
  }
  const resources = Object.entries(files).map(([key, { text, chats: users = [] }], index): BackupResourceEntry => {
    // "data:image/png;base64,AAAA" gives the type image/png and three stored bytes. Any other text
    // matches nothing, is kept as UTF-8 and gets deflated.
    const [, mimeType, base64] = /^data:([^;]+);base64,(.*)$/s.exec(text) ?? []
    const id = `resource-${String(index + 1).padStart(6, '0')}`
    const bytes = Buffer.from(base64 ?? text, base64 === undefined ? 'utf8' : 'base64')
    return {
      ...add(`resources/${id}.bin`, bytes, base64 !== undefined),
      id,
      originalStorageKeys: [key],
      sessionIds: [...users],
      scope: users.length > 0 ? 'shared' : 'global',
      encoding: base64 === undefined ? 'utf8' : 'data-url-base64',
      mimeType: mimeType ?? 'text/plain',
      kind: 'image',
    }
  })
  // Needs the finished resources to find those that name the chat. Nothing is added to the archive
  // here, so the order of entries does not hang on which path is ready first.
  const sessions = await Promise.all(
    chats.map(async ({ id, name, type }, index) => ({
      id,
      path: await getSessionPath(id),
      meta: { id, name, ...(type && { type }), sortOrder: 1000 - index, createdAt: 0 },
      resourceIds: resources.filter(({ sessionIds }) => sessionIds.includes(id)).map(resource => resource.id),
    })),
  )
  // Building this also adds the chats' files, through `addJson` in `sessions`.
  const manifest: BackupManifest = {
    format: 'parlane-backup',
    formatVersion: 2,
    exportedAt: new Date(0).toISOString(),
    application: { name: 'Parlane', version: '1.22.0', platform: 'linux' },
    exportItems: ['setting', 'conversations', 'copilot'],
    data,
    sessions: sessions.map((session, index) => ({ ...session, ...addJson(session.path, chats[index]) })),
    resources,
    warnings: [],
    stats: {
      sessionCount: chats.length,
      resourceCount: resources.length,
      deduplicatedResourceCount: 0,
      warningCount: 0,
    },
  }
  // The other entries are made by now, so `change` can make the manifest contradict them. It must
  // return the manifest, even if it alters it in place, because the returned value is what gets
  // written.
  addJson('manifest.json', change(manifest))
  return entries
}

export const makeBackup = async (content: BackupContent) => makeZip(await listBackupEntries(content))
