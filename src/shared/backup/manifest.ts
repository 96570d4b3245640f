// The last entry of a backup says what all the others are, and which chat uses which file.
import { z } from 'zod'
import { SessionMetaRecordSchema } from '../session/session'

export const BACKUP_FORMAT = 'parlane-backup'
export const BACKUP_FORMAT_VERSION = 2

/** What people choose; "key" leaves keys, passwords and sign-ins in the settings. */
export const BackupExportItemSchema = z.enum(['setting', 'key', 'conversations', 'copilot'])
export type BackupExportItem = z.infer<typeof BackupExportItemSchema>

const MAX_LISTED = 50_000

const count = z.int().min(0)
const name = z.string().min(1)

export const BackupChecksumSchema = z.object({
  algorithm: z.literal('sha256'),
  value: z.string().regex(/^[0-9a-f]{64}$/),
})
export type BackupChecksum = z.infer<typeof BackupChecksumSchema>

/** The size is that of the bytes before they are compressed. */
export const BackupJsonEntrySchema = z.object({
  path: name.max(4096),
  size: count,
  checksum: BackupChecksumSchema,
})
export type BackupJsonEntry = z.infer<typeof BackupJsonEntrySchema>

export const BackupSessionEntrySchema = BackupJsonEntrySchema.extend({
  id: name,
  meta: SessionMetaRecordSchema,
  resourceIds: z.array(name).max(MAX_LISTED),
})
export type BackupSessionEntry = z.infer<typeof BackupSessionEntrySchema>

export const BackupResourceKindSchema = z.enum([
  'image',
  'parsed-attachment',
  'raw-attachment',
  'parsed-link',
  'tool-result',
  'avatar',
  'background',
  'copilot-image',
])
export type BackupResourceKind = z.infer<typeof BackupResourceKindSchema>

/** Who uses a file: one chat alone, the settings and copilots alone, or several. */
export const BackupResourceScopeSchema = z.enum(['session', 'shared', 'global'])
export type BackupResourceScope = z.infer<typeof BackupResourceScopeSchema>

/** Whether the stored text is a data URL, of which the archive holds the bytes, or stands there as it is. */
export const BackupEncodingSchema = z.enum(['utf8', 'data-url-base64'])
export type BackupEncoding = z.infer<typeof BackupEncodingSchema>

export const BackupResourceEntrySchema = BackupJsonEntrySchema.extend({
  id: name,
  /** All that were stored with the same content. */
  originalStorageKeys: z.array(name).min(1).max(MAX_LISTED),
  sessionIds: z.array(name).max(MAX_LISTED),
  scope: BackupResourceScopeSchema,
  encoding: BackupEncodingSchema,
  mimeType: name,
  /** This and the name are those of whoever was found first to use it. */
  kind: BackupResourceKindSchema,
  filename: z.string().optional(),
})
export type BackupResourceEntry = z.infer<typeof BackupResourceEntrySchema>

export const BackupWarningSchema = z.object({
  code: z.enum(['session-read-failed', 'resource-read-failed', 'external-resource-skipped', 'rag-rebuild-failed']),
  itemType: z.enum(['session', 'resource']),
  itemId: z.string().optional(),
  message: z.string(),
})
export type BackupWarning = z.infer<typeof BackupWarningSchema>

export const BackupManifestSchema = z.object({
  format: z.literal(BACKUP_FORMAT),
  formatVersion: z.literal(BACKUP_FORMAT_VERSION),
  exportedAt: z.iso.datetime(),
  application: z.object({ name: z.literal('Parlane'), version: z.string(), platform: z.string() }),
  exportItems: z.array(BackupExportItemSchema),
  /** The version of the stored data, as the migration counts it. */
  sourceConfigVersion: count.optional(),
  data: z.object({
    settings: BackupJsonEntrySchema.optional(),
    copilots: BackupJsonEntrySchema.optional(),
    sessionSettings: BackupJsonEntrySchema.optional(),
  }),
  sessions: z.array(BackupSessionEntrySchema).max(MAX_LISTED),
  resources: z.array(BackupResourceEntrySchema).max(MAX_LISTED),
  warnings: z.array(BackupWarningSchema).max(MAX_LISTED),
  stats: z.object({
    sessionCount: count,
    resourceCount: count,
    deduplicatedResourceCount: count,
    warningCount: count,
  }),
})
export type BackupManifest = z.infer<typeof BackupManifestSchema>

/** Whether all that the manifest names fits together; fails with the first thing that does not. */
export function validateBackupManifestGraph({ sessions, resources, warnings, stats }: BackupManifest): void {
  assertDistinct(ids(sessions), 'Duplicate session id in manifest: ')
  for (const { id, meta } of sessions) if (meta.id !== id) fail(`Session metadata id does not match: ${id}`)

  const sessionsById = new Map(sessions.map(({ id, resourceIds }) => [id, new Set(resourceIds)]))
  const resourcesById = new Map(resources.map(({ id, sessionIds }) => [id, new Set(sessionIds)]))
  assertDistinct(ids(resources), 'Duplicate resource id in manifest: ')
  const knownKeys = new Set<string>()
  for (const { id, originalStorageKeys, sessionIds, scope } of resources) {
    if (new Set(originalStorageKeys).size < originalStorageKeys.length) {
      fail(`Resource contains a duplicate storage key: ${id}`)
    }
    for (const key of originalStorageKeys) {
      if (knownKeys.has(key)) fail(`Duplicate resource storage key in manifest: ${key}`)
      knownKeys.add(key)
    }
    if (new Set(sessionIds).size < sessionIds.length) fail(`Resource contains a duplicate session id: ${id}`)
    const unknown = sessionIds.find(sessionId => !sessionsById.has(sessionId))
    if (unknown !== undefined) fail(`Resource references an unknown session: ${unknown}`)
    if (scope === 'session' && sessionIds.length !== 1) {
      fail(`Session-scoped resource must reference exactly one session: ${id}`)
    }
    if (scope === 'global' && sessionIds.length) fail(`Global resource must not reference a session: ${id}`)
  }

  for (const { id, resourceIds } of sessions) {
    if (new Set(resourceIds).size < resourceIds.length) fail(`Session contains a duplicate resource id: ${id}`)
    for (const resourceId of resourceIds) {
      const users = resourcesById.get(resourceId) ?? fail(`Session references an unknown resource: ${resourceId}`)
      if (!users.has(id)) fail(`Session/resource mapping is inconsistent: ${id}/${resourceId}`)
    }
  }
  for (const { id, sessionIds } of resources) {
    const forgetful = sessionIds.find(sessionId => !sessionsById.get(sessionId)?.has(id))
    if (forgetful !== undefined) fail(`Resource/session mapping is inconsistent: ${id}/${forgetful}`)
  }

  const areCounted =
    stats.sessionCount === sessions.length &&
    stats.resourceCount === resources.length &&
    stats.warningCount === warnings.length
  if (!areCounted) fail('Backup manifest statistics do not match its entries')
}

const ids = (entries: readonly { id: string }[]) => entries.map(({ id }) => id)

function assertDistinct(values: readonly string[], problem: string): void {
  const seen = new Set<string>()
  for (const value of values) {
    if (seen.has(value)) fail(problem + value)
    seen.add(value)
  }
}

function fail(problem: string): never {
  throw new Error(problem)
}
