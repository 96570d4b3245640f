// Reads a backup, which may be damaged, or made by somebody to do harm. Nothing is written anywhere while this looks at
// it, and whatever is read later is measured and compared again.
import { type FileEntry, type Reader, ZipReader } from '@zip.js/zip.js'
import {
  type BackupJsonEntry,
  type BackupManifest,
  BackupManifestSchema,
  validateBackupManifestGraph,
} from './manifest'
import { parseJson } from './parse-json'
import {
  assertSafeArchivePath,
  BACKUP_MANIFEST_PATH,
  backupEntryByteLimit,
  DEFAULT_ZIP_LIMITS,
  isBackupJsonPath,
  isBackupResourcePath,
  type ZipLimits,
} from './paths'

/** Of all that it was given; in hexadecimal. */
export interface Hash {
  add(bytes: Uint8Array): void
  finish(): string | Promise<string>
}

/** Which entry or field is missing says nothing to people who have picked another file. */
const NO_BACKUP = 'Unsupported or damaged backup'

/** After so many milliseconds people see how far the work has come, and may stop it. */
const MOMENT = 100
/** So many bytes are read at a time. A multiple of three, which is what four letters of a data URL make. */
const PIECE = 3 * 256 * 1024
/** Small files may be packed tightly: they fill no disk. */
const UNSUSPICIOUS_SIZE = 1024 * 1024

/** How far a check has come, in bytes of the archive. */
export interface CheckedPlace {
  path: string
  bytes: number
}

export class BackupReader {
  private checking: AsyncGenerator<CheckedPlace> | undefined

  private constructor(
    private readonly reader: Reader<unknown>,
    readonly manifest: BackupManifest,
    private readonly files: ReadonlyMap<string, FileEntry>,
    private readonly createHash: () => Hash,
  ) {}

  /** Fails unless it is a backup in which all sizes and names are in order. Only the manifest is unpacked. */
  static async open(
    reader: Reader<unknown>,
    createHash: () => Hash,
    limits: ZipLimits = DEFAULT_ZIP_LIMITS,
  ): Promise<BackupReader> {
    await reader.init?.()
    await validateZipEndOfCentralDirectory(reader)
    const files = await listFiles(reader, limits)
    const manifestFile = files.get(BACKUP_MANIFEST_PATH)
    const value = manifestFile && parseJson(await collect(unpack(reader, manifestFile, manifestFile.uncompressedSize)))
    const { data: manifest, error } = BackupManifestSchema.safeParse(value)
    if (!manifest) throw new Error(NO_BACKUP, { cause: error })
    validateManifestEntries(manifest, files)
    return new BackupReader(reader, manifest, files, createHash)
  }

  /** Reads on for a moment, and compares what it reads with the manifest. Null when all is as it should be. */
  async checkOn(): Promise<CheckedPlace | null> {
    this.checking ??= this.check()
    const end = performance.now() + MOMENT
    while (true) {
      const { done, value } = await this.checking.next()
      if (done) return null
      if (performance.now() > end) return value
    }
  }

  /** Fails at the end when these were not the bytes that the manifest tells of. */
  async *read({ path, size, checksum }: BackupJsonEntry): AsyncGenerator<Uint8Array> {
    const file = this.files.get(path)
    if (!file) throw new Error(`Backup entry is missing: ${path}`)
    const hash = this.createHash()
    for await (const bytes of unpack(this.reader, file, size)) {
      hash.add(bytes)
      yield bytes
    }
    if ((await hash.finish()) !== checksum.value) throw new Error(`Backup entry checksum mismatch: ${path}`)
  }

  readWhole(entry: BackupJsonEntry): Promise<Uint8Array<ArrayBuffer>> {
    return collect(this.read(entry))
  }

  /** Of the settings, the copilots, a chat and the like. */
  findJsonEntry(path: string): BackupJsonEntry {
    const { data, sessions } = this.manifest
    const entry = [data.settings, data.copilots, data.sessionSettings, ...sessions].find(known => known?.path === path)
    if (!entry) throw new Error(`Backup entry is missing: ${path}`)
    return entry
  }

  private async *check(): AsyncGenerator<CheckedPlace> {
    let bytes = 0
    for (const entry of listEntries(this.manifest)) {
      yield { path: entry.path, bytes }
      for await (const _ of this.read(entry)) {
        // Only its sum counts.
      }
      bytes += this.files.get(entry.path)?.compressedSize ?? 0
    }
  }
}

/** The record and its comment must end where the file ends: what stands behind them was put there by somebody. */
export async function validateZipEndOfCentralDirectory(reader: Reader<unknown>): Promise<void> {
  const RECORD = 22
  const LONGEST_COMMENT = 65_535
  if (reader.size < RECORD) throw new Error('ZIP archive is truncated')
  const length = Math.min(reader.size, RECORD + LONGEST_COMMENT)
  const bytes = await reader.readUint8Array(reader.size - length, length)
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  for (let at = length - RECORD; at >= 0; at--) {
    const isRecord = view.getUint32(at) === 0x504b0506
    if (!isRecord || at + RECORD + view.getUint16(at + 20, true) !== length) continue
    const end = view.getUint32(at + 12, true) + view.getUint32(at + 16, true)
    if (end > reader.size - length + at) throw new Error('ZIP archive central directory is invalid')
    return
  }
  throw new Error('ZIP archive is missing its central directory')
}

/** By their paths; goes by what the archive says of itself, which `unpack` holds it to. */
async function listFiles(reader: Reader<unknown>, limits: ZipLimits): Promise<Map<string, FileEntry>> {
  const files = new Map<string, FileEntry>()
  let total = 0
  // Our own checks name what is wrong. The library's own decompression is the faster one.
  const zip = new ZipReader(reader, { strictness: 'tolerant', useWebWorkers: false, useCompressionStream: false })
  for await (const entry of zip.getEntriesGenerator()) {
    const { filename: path, uncompressedSize: size, compressedSize } = entry
    assertSafeArchivePath(path)
    if (entry.directory || !(isBackupJsonPath(path) || isBackupResourcePath(path))) {
      throw new Error(`Unsupported backup entry: ${path}`)
    }
    if (files.has(path)) throw new Error(`Duplicate ZIP entry: ${path}`)
    if (files.size >= limits.maxEntries) throw new Error('ZIP contains too many entries')
    if (size > Math.min(limits.maxEntryUncompressedBytes, backupEntryByteLimit(path))) {
      throw new Error(`ZIP entry is too large: ${path}`)
    }
    if (isBomb(size, compressedSize, limits)) throw new Error(`ZIP entry compression ratio is unsafe: ${path}`)
    total += size
    if (total > limits.maxTotalUncompressedBytes) throw new Error('ZIP uncompressed size exceeds the safety limit')
    files.set(path, entry)
  }
  // Entries may share their packed bytes.
  if (isBomb(total, reader.size, limits)) throw new Error('ZIP archive compression ratio is unsafe')
  return files
}

const isBomb = (size: number, packedSize: number, { maxCompressionRatio }: ZipLimits) =>
  size > UNSUSPICIOUS_SIZE && size > maxCompressionRatio * Math.max(packedSize, 1)

/** The manifest must name each entry once, with its size, and no other. */
export function validateManifestEntries(
  manifest: BackupManifest,
  files: ReadonlyMap<string, { uncompressedSize: number }>,
): void {
  const seen = new Set([BACKUP_MANIFEST_PATH])
  for (const { path, size } of listEntries(manifest)) {
    if (seen.has(path)) throw new Error(`Manifest contains a duplicate path: ${path}`)
    seen.add(path)
    const file = files.get(path)
    if (!file) throw new Error(`Backup entry is missing: ${path}`)
    if (file.uncompressedSize !== size) throw new Error(`Backup entry size mismatch: ${path}`)
  }
  for (const path of files.keys()) {
    if (!seen.has(path)) throw new Error(`Backup contains an entry not listed in manifest: ${path}`)
  }
  validateBackupManifestGraph(manifest)
}

const listEntries = ({ data, sessions, resources }: BackupManifest): BackupJsonEntry[] => [
  ...[data.settings, data.copilots, data.sessionSettings].filter(entry => entry !== undefined),
  ...sessions,
  ...resources,
]

/** Piece by piece, and not one byte more than it says. */
async function* unpack(reader: Reader<unknown>, file: FileEntry, size: number): AsyncGenerator<Uint8Array> {
  let rest = size
  try {
    for await (const bytes of isStored(file) ? readStored(reader, file) : inflate(file)) {
      rest -= bytes.length
      if (rest < 0) break
      yield bytes
    }
  } catch (error) {
    throw new Error(`Backup entry is damaged: ${file.filename}`, { cause: error })
  }
  if (rest !== 0) throw new Error(`Backup entry size mismatch: ${file.filename}`)
}

const isStored = ({ compressionMethod, encrypted }: FileEntry) => compressionMethod === 0 && !encrypted

/** Pictures and documents are packed in themselves. Read as they stand they take a third of the time. */
async function* readStored(
  reader: Reader<unknown>,
  { offset, uncompressedSize }: FileEntry,
): AsyncGenerator<Uint8Array> {
  const HEADER = 30
  const header = await reader.readUint8Array(offset, HEADER)
  const view = new DataView(header.buffer, header.byteOffset, HEADER)
  const start = offset + HEADER + view.getUint16(26, true) + view.getUint16(28, true)
  for (let at = 0; at < uncompressedSize; at += PIECE) {
    yield await reader.readUint8Array(start + at, Math.min(PIECE, uncompressedSize - at))
  }
}

async function* inflate(file: FileEntry): AsyncGenerator<Uint8Array> {
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>()
  let fault: unknown
  const unpacking = file.getData(writable).catch(error => {
    fault = error
  })
  // Not every browser gives the pieces of a stream to `for await`.
  const pieces = readable.getReader()
  try {
    for (let next = await pieces.read(); !next.done; next = await pieces.read()) yield next.value
  } catch (error) {
    throw fault ?? error
  } finally {
    pieces.cancel().catch(() => {}) // there may be nothing left to end
  }
  await unpacking
  if (fault) throw fault
}

async function collect(pieces: AsyncIterable<Uint8Array>): Promise<Uint8Array<ArrayBuffer>> {
  const all: Uint8Array[] = []
  for await (const piece of pieces) all.push(piece)
  const bytes = new Uint8Array(all.reduce((length, piece) => length + piece.length, 0))
  let at = 0
  for (const piece of all) {
    bytes.set(piece, at)
    at += piece.length
  }
  return bytes
}
