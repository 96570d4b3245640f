// Puts the files of a chat into its working folder. What people or the model have changed there stays as it is.
import { readFile, stat } from 'node:fs/promises'
import { basename, resolve } from 'node:path'
import { getErrorMessage } from '../../../shared/errors/error-status'
import type { SeedBlobsReply, SeedBlobsRequest, SeedItemResult } from '../../../shared/sandbox/requests'
import { sandboxAttachmentRelPath } from '../../../shared/sandbox-attachment-paths'
import { getLogger } from '../../logging/logger'
import type { Blobs } from '../../store/blobs'
import type { Sandbox } from './sandbox'
import type { SandboxSession } from './sandbox-session'
import { attachmentSeedManifestKey, readSeeds, recordSeed } from './seed-manifest'
import { writeIntoRoom } from './write-into-room'
import { pathContainsAttachmentSeedManifest, validateWritePath } from './write-paths'

type StoredBlobs = Pick<Blobs, 'getStoreBlob'>
const log = getLogger('sandbox')

/** One after the other, as each may be large. */
export async function seedBlobsToSandbox(
  sandbox: Sandbox,
  blobs: StoredBlobs,
  { items, sessionId }: SeedBlobsRequest,
): Promise<SeedBlobsReply> {
  const session = sandbox.getSession(sessionId)
  if (!session) return items.length ? { success: false, error: 'Sandbox not initialized', results: [] } : EMPTY
  const results: SeedItemResult[] = []
  for (const { blobKey, targetFilename } of items) {
    try {
      results.push({
        targetFilename,
        success: true,
        ...(await seedAttachmentBlob(session, blobs, blobKey, targetFilename)),
      })
    } catch (error) {
      log.error('seedBlobsToSandbox item failed:', error)
      const message = getErrorMessage(error)
      results.push({ targetFilename, success: false, skipped: false, error: message })
    }
  }
  return results.every(({ success }) => success)
    ? { success: true, results }
    : { success: false, results, error: 'Some attachments failed to seed' }
}

const EMPTY: SeedBlobsReply = { success: true, results: [] }

interface Seeded {
  sandboxPath: string
  /** It was there already. */
  skipped: boolean
}

/** A name that is taken by something else leads to a folder that only this attachment has. */
async function seedAttachmentBlob(
  session: SandboxSession,
  blobs: StoredBlobs,
  blobKey: string,
  targetFilename: string,
  isRelocated = false,
): Promise<Seeded> {
  const { workingDirectory } = session
  const sandboxPath = await resolveSandboxCopyTarget(session, targetFilename)
  const key = attachmentSeedManifestKey(workingDirectory, sandboxPath)
  const known = readSeeds(workingDirectory).get(key)
  const isThere = await stat(sandboxPath).then(
    found => found.isFile(),
    () => false,
  )
  if (isThere && known === blobKey) return { sandboxPath, skipped: true }

  const text = await blobs.getStoreBlob(blobKey)
  if (text === null) {
    if (isThere && known === undefined) return { sandboxPath, skipped: false }
    throw new Error(`Blob not found for key: ${blobKey}`)
  }
  const content = contentToFileBuffer(text)
  const isCopy = isThere && known === undefined && (await holds(sandboxPath, content))
  if (isThere && !isCopy) {
    const ownPlace = sandboxAttachmentRelPath(basename(targetFilename), blobKey)
    const isOwnPlace =
      isRelocated || key === attachmentSeedManifestKey(workingDirectory, resolve(workingDirectory, ownPlace))
    if (!isOwnPlace) return seedAttachmentBlob(session, blobs, blobKey, ownPlace, true)
  }
  // In its own place an unknown file can only be this attachment, as somebody has changed it.
  if (!isThere || known !== undefined) await writeIntoRoom(session, sandboxPath, content)
  recordSeed(workingDirectory, key, blobKey)
  return { sandboxPath, skipped: false }
}

/** Below the working folder, whatever links lie there. The folders that people chose are none of the attachments'. */
async function resolveSandboxCopyTarget({ workingDirectory }: SandboxSession, name: string): Promise<string> {
  const target = resolve(workingDirectory, name)
  if (['', '.', '..'].includes(name) || pathContainsAttachmentSeedManifest(target)) throw new Error('Invalid filename')
  const allowed = await validateWritePath(target, workingDirectory)
  if (!allowed.valid) throw new Error(allowed.error)
  return allowed.canonicalTarget
}

async function holds(path: string, content: Uint8Array): Promise<boolean> {
  return (await stat(path)).size === content.length && (await readFile(path)).equals(content)
}

/** Blobs are data URLs or plain texts. A text may begin like one, as many settings files do: "data:", and a list below. */
function contentToFileBuffer(text: string): Buffer {
  const [header = ''] = /^data:([\w.+-]+\/[\w.+-]+)?(;[^\s,]*)?,/.exec(text.slice(0, 200)) ?? []
  return Buffer.from(text.slice(header.length), header.endsWith(';base64,') ? 'base64' : 'utf8')
}
