// Deletes the blobs that nobody names any more: pictures, texts and long results of deleted chats and messages. What
// anybody may still need stays, so a search that fails or takes too long deletes nothing.
import { rendererApplication } from '../../platform/application'
import type { ImageGenerationPage } from '../../platform/databases/image-generation-storage'
import { platform } from '../../platform/desktop/platform'
import { getLogger } from '../../platform/logging/logger'
import { CurrentVersion } from '../../platform/migration/current-version'
import { storage } from '../../platform/storage'
import { belongsToWhoeverNamesIt, createBlobFinder } from '../../platform/storage/named-blobs'
import { getRecentlyWrittenBlobKeys, LONGEST_WINDOW, listBlobsOfForms } from '../../platform/storage/recent-blob-writes'
import { StorageKey } from '../../platform/storage/storage-keys'
import { getPreConstructedMessages } from '../../platform/ui-state/drafts'

/**
 * Who names blobs outside of the stored values. Those need no line here: all of them are searched, so chats count that
 * the list has lost, and so do threads, branches, copilots, settings and queued messages.
 */
const owners: Readonly<Record<string, () => AsyncIterable<unknown>>> = {
  'the list of chats': listChatRecords,
  'the history of images': listImageRecords,
  'the replies that are being written': listChatsWithReplies,
  'what screens remember': async function* () {
    yield localStorage
  },
}

/** Who holds blobs that no record may name yet. They are asked again whenever something is about to be deleted. */
const holders: readonly (() => Iterable<string | undefined>)[] = [
  () => getRecentlyWrittenBlobKeys(LONGEST_WINDOW),
  listBlobsOfForms,
  listBlobsOfDrafts,
]

/** Nobody reads these values since each chat has got its own, and deleted ones are still in there: they go as well. */
const LEFT_BEHIND: ReadonlySet<string> = new Set([StorageKey.ChatSessions, StorageKey.ChatSessionsList])
/** What is remembered of a parsed file, beside its text. */
const NOTES = ['_parserType', '_tokenMap']

// In milliseconds
const SHORT_BUDGET = 30_000
const LONG_BUDGET = 300_000
const FIRST_PASS_AFTER = 10 * 60_000
const FIRST_PASS_IN_BROWSER = 10_000
const INTERVAL = 6 * 60 * 60_000
const KEPT_FOR_LOST_CHATS = 30 * 24 * 60 * 60_000

const VALUES_AT_ONCE = 50
const IMAGE_RECORDS_AT_ONCE = 100
const DELETED_AT_ONCE = 25

const log = getLogger('storage_clear')

export interface CleanupOptions {
  /** How long the pass may take, in milliseconds. */
  deadlineMs?: number
  /** This pass leaves them alone. */
  extraProtectedKeys?: Iterable<string>
}

/** Looks for them now and then, when no reply is being written. */
export function startBlobCleanup(): void {
  const run = async () => {
    const isReplyRunning = rendererApplication.generationRuntime.listAll().some(({ phase }) => phase !== 'paused')
    setTimeout(run, isReplyRunning ? FIRST_PASS_AFTER : INTERVAL)
    if (isReplyRunning) return
    try {
      const count = await cleanupOrphanedBlobs({ deadlineMs: LONG_BUDGET })
      if (count > 0) log.info(`deleted ${count} blobs that nobody names any more`)
    } catch (error) {
      log.warn('cleanup failed:', error)
    }
  }
  // In a plain browser few pages live for long.
  setTimeout(run, platform.isDesktopLike ? FIRST_PASS_AFTER : FIRST_PASS_IN_BROWSER)
}

/**
 * After damage nobody names the files of lost chats any more. They stay for as long as people may still bring the chats
 * back from a backup: this value names them all.
 */
export async function keepFilesOfLostChats(): Promise<void> {
  const files = await storage.getBlobKeys()
  if (files.length > 0) await storage.setItemNow(StorageKey.FilesOfLostChats, { since: Date.now(), files })
}

async function forgetOldLosses(): Promise<void> {
  const kept = await storage.getItem<{ since: number } | null>(StorageKey.FilesOfLostChats, null)
  if (kept && Date.now() - kept.since > KEPT_FOR_LOST_CHATS) await storage.removeItem(StorageKey.FilesOfLostChats)
}

let lastPass: Promise<unknown> = Promise.resolve()
let deletedCount = 0

/** One pass follows the other. Resolves to the number of blobs that all of them have deleted since the call. */
export async function cleanupOrphanedBlobs(options: CleanupOptions = {}): Promise<number> {
  const before = deletedCount
  const pass = lastPass.then(() => runPass(options))
  lastPass = pass.catch(() => {}) // its caller hears of it
  await pass
  return deletedCount - before
}

/** For a write that found the disk full, before it is tried once more. Nothing when it failed. */
export async function tryFreeOrphanedBlobs(): Promise<number | undefined> {
  try {
    return await cleanupOrphanedBlobs()
  } catch (error) {
    log.warn('Orphaned blob cleanup after a storage quota failure did not complete:', error)
    return undefined
  }
}

async function runPass({ deadlineMs = SHORT_BUDGET, extraProtectedKeys = [] }: CleanupOptions): Promise<void> {
  // Chats of an older version may lie where nobody searches.
  if (Number(await storage.getItem(StorageKey.ConfigVersion, null)) < CurrentVersion) return
  await forgetOldLosses()
  const search = new BlobSearch(await storage.getBlobKeys(), performance.now() + deadlineMs)
  try {
    search.keep(extraProtectedKeys)
    await search.run()
    for (let unnamed = await search.take(); unnamed.length > 0; unnamed = await search.take()) {
      await Promise.all(unnamed.map(key => deleteBlob(key, search.values)))
    }
    for (const key of LEFT_BEHIND) if (search.values.has(key)) await storage.removeItem(key)
  } catch (error) {
    if (!(error instanceof SearchEndedError)) throw error
    log.warn(`${error.message}: nothing more is deleted`, error.cause ?? '')
  } finally {
    search.end()
  }
}

/** Finds the blobs that nobody names, and still does when they are taken. */
class BlobSearch {
  private readonly unnamed: Set<string>
  /** The keys of values; one that changes meanwhile is searched again. */
  private readonly unsearched = new Set<string>()
  /** The keys of all that were there at the beginning. */
  values: ReadonlySet<string> = new Set()
  readonly end = storage.onChange(key => this.unsearched.add(key))

  constructor(
    blobs: readonly string[],
    private readonly deadline: number,
  ) {
    this.unnamed = new Set(blobs.filter(belongsToWhoeverNamesIt))
  }

  keep(blobs: Iterable<string | undefined>): void {
    for (const blob of blobs) if (blob !== undefined) this.unnamed.delete(blob)
  }

  async run(): Promise<void> {
    this.values = new Set(await storage.getAllKeys())
    this.keepHeld()
    if (this.unnamed.size === 0) return
    for (const key of this.values) if (!LEFT_BEHIND.has(key)) this.unsearched.add(key)
    await this.searchValues()
    await this.searchOwners()
  }

  /** The next ones, to be deleted at once. */
  async take(): Promise<string[]> {
    this.checkTime()
    await this.searchValues()
    this.keepHeld()
    const taken = [...this.unnamed].slice(0, DELETED_AT_ONCE)
    this.keep(taken)
    return taken
  }

  private async searchValues(): Promise<void> {
    while (this.unsearched.size > 0 && this.unnamed.size > 0) {
      this.checkTime()
      const keys = [...this.unsearched].slice(0, VALUES_AT_ONCE)
      for (const key of keys) this.unsearched.delete(key)
      this.keep(await storage.findNamedBlobs(keys, [...this.unnamed]))
    }
  }

  private async searchOwners(): Promise<void> {
    const find = createBlobFinder(this.unnamed)
    for (const [name, list] of Object.entries(owners)) {
      try {
        for await (const records of list()) {
          this.checkTime()
          this.keep(find(JSON.stringify(records)))
        }
      } catch (error) {
        if (error instanceof SearchEndedError) throw error
        throw new SearchEndedError(`failed to search ${name}`, { cause: error })
      }
    }
  }

  private keepHeld(): void {
    for (const list of holders) this.keep(list())
  }

  private checkTime(): void {
    if (performance.now() > this.deadline) throw new SearchEndedError('reference scan exceeded its time budget')
  }
}

class SearchEndedError extends Error {}

async function deleteBlob(key: string, values: ReadonlySet<string>): Promise<void> {
  try {
    await storage.delBlob(key)
    deletedCount += 1
    for (const note of NOTES) if (values.has(key + note)) await storage.removeItem(key + note)
  } catch (error) {
    log.warn(`failed to delete blob ${key}`, error)
  }
}

async function* listChatRecords() {
  yield await platform.getSessionMetaStorage().getAllIncludingHidden()
}

/** On a full disk the stored ones may lag behind. */
async function* listChatsWithReplies() {
  const { generationRuntime, sessionQueryBridge } = rendererApplication
  const ids = new Set(generationRuntime.listAll().map(({ sessionId }) => sessionId))
  for (const id of ids) yield sessionQueryBridge.getCachedSession(id) ?? null
}

async function* listImageRecords() {
  const images = platform.getImageGenerationStorage()
  for (let cursor: number | null = 0; cursor !== null; ) {
    const page: ImageGenerationPage = await images.getPage(cursor, IMAGE_RECORDS_AT_ONCE)
    yield page.items
    cursor = page.nextCursor
  }
}

/** Those of files that are being prepared, too. */
function listBlobsOfDrafts() {
  return getPreConstructedMessages().flatMap(({ pictureKeys, files, preprocessedFiles }) => [
    ...pictureKeys,
    ...files.flatMap(({ key }) => [key, `${key}_raw`]),
    ...preprocessedFiles.flatMap(({ storageKey, rawStorageKey }) => [storageKey, rawStorageKey]),
  ])
}
