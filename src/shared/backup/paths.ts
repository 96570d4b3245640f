// Where things stand in a backup, and how large it may get. Whoever writes one and whoever reads it go by this.
import { sha256Hex } from './checksum'
import type { BackupResourceScope } from './manifest'

export const BACKUP_MANIFEST_PATH = 'manifest.json'
export const BACKUP_SETTINGS_PATH = 'settings.json'
export const BACKUP_COPILOTS_PATH = 'copilots.json'
export const BACKUP_SESSION_SETTINGS_PATH = 'session-settings.json'

const FIXED_PATHS: readonly string[] = [
  BACKUP_MANIFEST_PATH,
  BACKUP_SETTINGS_PATH,
  BACKUP_COPILOTS_PATH,
  BACKUP_SESSION_SETTINGS_PATH,
]

const MIB = 1024 * 1024

export const MAX_BACKUP_JSON_ENTRY_BYTES = 128 * MIB
export const MAX_BACKUP_RESOURCE_ENTRY_BYTES = 512 * MIB

export const DEFAULT_ZIP_LIMITS = {
  /** 50,000 chats, 50,000 files, and what has a fixed path. */
  maxEntries: 100_004,
  maxEntryUncompressedBytes: MAX_BACKUP_RESOURCE_ENTRY_BYTES,
  /** Places in an archive are numbers of 32 bits. */
  maxTotalUncompressedBytes: 4096 * MIB,
  /** What is packed more tightly than this was made to fill a disk. */
  maxCompressionRatio: 2000,
}
export type ZipLimits = typeof DEFAULT_ZIP_LIMITS

const LONGEST_COMPONENT = 200

/** "parlane-backup-2026-3-1.zip", by people's own calendar. */
/** Begins the names that backups have unless people choose others. */
export const BACKUP_NAME = 'parlane-backup-'

export function getBackupFilename(date: Date): string {
  return `${BACKUP_NAME}${date.getFullYear()}-${date.getMonth() + 1}-${date.getDate()}.zip`
}

/** The folder of a chat; ids come from outside, too. */
export async function safeSessionPathComponent(sessionId: string): Promise<string> {
  const component = encodeURIComponent(sessionId).replaceAll('.', '%2E')
  return component.length <= LONGEST_COMPONENT
    ? component
    : `id-${await sha256Hex(new TextEncoder().encode(sessionId))}`
}

export const getSessionPath = async (sessionId: string): Promise<string> =>
  `sessions/${await safeSessionPathComponent(sessionId)}/session.json`

/** Where a file stands, for people who look into the archive: beside the one chat that uses it, or with all others. */
export async function resourceFolder(scope: BackupResourceScope, [sessionId]: readonly string[]): Promise<string> {
  if (scope !== 'session' || sessionId === undefined) return 'resources/'
  return `sessions/${await safeSessionPathComponent(sessionId)}/resources/`
}

export const isBackupSessionPath = (path: string) => /^sessions\/[^/]+\/session\.json$/.test(path)
export const isBackupResourcePath = (path: string) => /^(sessions\/[^/]+\/resources\/.|resources\/)/s.test(path)
export const isBackupJsonPath = (path: string) => FIXED_PATHS.includes(path) || isBackupSessionPath(path)

export const backupEntryByteLimit = (path: string) =>
  isBackupJsonPath(path) ? MAX_BACKUP_JSON_ENTRY_BYTES : MAX_BACKUP_RESOURCE_ENTRY_BYTES

/** Refuses what could lead out of the folder into which somebody unpacks the archive. */
export function assertSafeArchivePath(path: string): void {
  const isSafe = !/[\0\\]|^[a-z]:/i.test(path) && path.split('/').every(part => !['', '.', '..'].includes(part))
  if (!isSafe) throw new Error(`Unsafe ZIP entry path: ${path}`)
}
