import { withAgentPersonaLocks } from '../../../agent/memory/mutation-lock'
import { imageGenerationStore } from '../../../engine/pictures/current-generation'
import { stopAllMessageGenerations } from '../../../engine/replies/stop/stop-replies'
import { rendererApplication } from '../../../platform/application'
import { isZipBackupFile } from '../../../platform/backup/backup-kind'
import {
  type ImportOptions,
  type ImportWarning,
  importBackupArchive,
} from '../../../platform/backup/import-backup-archive'
import { importLegacyJsonBackup } from '../../../platform/backup/import-legacy-backup'
import { openBackup } from '../../../platform/backup/open-backup'
import { type RestoredStores, RestoreNotUndoneError } from '../../../platform/backup/restore-journal'
import { platform } from '../../../platform/desktop/platform'
import { storage } from '../../../platform/storage'
import { keepPageFor } from '../../../platform/work-under-way'

/**
 * Restores the backup in a picked file. Meanwhile, and from then on until the program starts anew, people must not reach
 * anything else in the window: what they would change could not be stored. When it fails, all is as it was before.
 */
export async function restoreBackup(file: File, options: ImportOptions = {}): Promise<ImportWarning[]> {
  if (!(await isZipBackupFile(file))) {
    return replaceStoredData(stores => importLegacyJsonBackup(file, stores, options))
  }
  const source = await openBackup(file)
  try {
    return await replaceStoredData(stores => importBackupArchive(source, stores, options))
  } finally {
    await source.close()
  }
}

/** Nothing else writes while the task does, nor after it. */
export function replaceStoredData<Result>(task: (stores: RestoredStores) => Promise<Result>): Promise<Result> {
  return withAgentPersonaLocks(() => keepPageFor(replace(task)))
}

async function replace<Result>(task: (stores: RestoredStores) => Promise<Result>): Promise<Result> {
  // It is paid for, and would be lost: nothing of it can be stored meanwhile.
  if (imageGenerationStore.getState().currentGeneratingId) {
    throw new Error('Another image is being generated. Please wait.')
  }
  const { generationRuntime, sessionWrites } = rendererApplication
  const busyChats = new Set(generationRuntime.listAll().map(({ sessionId }) => sessionId))
  await Promise.all([...busyChats].map(id => stopAllMessageGenerations(id)))
  await sessionWrites.settled()
  const restore = await storage.takeOver()
  try {
    await platform.copyStorage()
    return await task({
      storage: restore.storage,
      metaStorage: platform.getSessionMetaStorage(),
      pictureStorage: platform.getImageGenerationStorage(),
    })
  } catch (error) {
    if (error instanceof RestoreNotUndoneError) await platform.relaunch()
    else restore.release()
    throw error
  }
}
