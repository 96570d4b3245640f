// Makes a chat's room ready before the first tool needs it: the room itself, and the files of the chat in it.
import type { SeedBlobsRequest } from '../../../../shared/sandbox/requests'
import {
  hasParsedText,
  type SandboxSeedAttachment,
  sandboxAttachmentIdentity,
  sandboxAttachmentParsedRelPath,
  sandboxAttachmentRelPath,
} from '../../../../shared/sandbox-attachment-paths'
import { getLogger } from '../../../platform/logging/logger'
import type { SandboxProvider } from '../../sandbox/sandbox-provider'

const log = getLogger('code-execution')

export type RoomReply = { success: true } | { success: false; error: string }

/** Tools that start together wait for the same preparation. A file that could not be copied is tried again with the next one. */
export function createRoomPreparation(
  provider: SandboxProvider,
  sessionId: string,
  files: readonly SandboxSeedAttachment[],
): () => Promise<RoomReply> {
  const seeds = files.flatMap(listSeeds)
  let hasFiles = seeds.length === 0
  let running: Promise<RoomReply> | undefined

  async function prepare(): Promise<RoomReply> {
    const made = await provider.init(sessionId)
    if (!made.success) return { success: false, error: `Sandbox init failed: ${made.error}` }
    if (!hasFiles) hasFiles = await copyFiles(provider, seeds)
    return { success: true }
  }

  return () => {
    running ??= prepare().finally(() => {
      running = undefined
    })
    return running
  }
}

/** Blobs, by the place that each has in the room. A document comes with its text. */
function listSeeds(file: SandboxSeedAttachment): SeedBlobsRequest['items'] {
  const { name, storageKey, rawStorageKey } = file
  const targetFilename = sandboxAttachmentRelPath(name, sandboxAttachmentIdentity(file))
  const blobKey = rawStorageKey || storageKey
  if (!blobKey) return []
  const text = rawStorageKey && hasParsedText(file) ? storageKey : undefined
  return [
    { blobKey, targetFilename },
    ...(text ? [{ blobKey: text, targetFilename: sandboxAttachmentParsedRelPath(targetFilename) }] : []),
  ]
}

/** False when one is missing, which fails no tool. */
async function copyFiles(provider: SandboxProvider, items: SeedBlobsRequest['items']): Promise<boolean> {
  try {
    const { results } = await provider.seedBlobsIn(items)
    const missing = items.filter(
      item => !results.some(({ targetFilename, success }) => success && targetFilename === item.targetFilename),
    )
    if (missing.length === 0) return true
    log.warn(`Some files failed to copy: ${missing.map(({ targetFilename }) => targetFilename).join(', ')}`)
  } catch (error) {
    log.error('Failed to seed attachments in batch:', error)
  }
  return false
}
