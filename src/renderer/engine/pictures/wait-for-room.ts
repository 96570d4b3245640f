import { delay } from 'es-toolkit'
import { translate } from '../../locales/translate'
import { explainStorageError, StorageFailure } from '../../platform/databases/storage-errors'
import { toastActions } from '../../platform/ui-state/toasts'
import { tryFreeOrphanedBlobs } from '../attachments/clean-up-blobs'

const PAUSE_MS = 5000
/** Ten minutes. A closed window is kept for as long. */
const MOST_ATTEMPTS = 120

/** What is to be stored has been paid for and is nowhere else: it waits until people have made room on their disk. */
export async function waitForRoom<Result>(store: () => Promise<Result>): Promise<Result> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await store()
    } catch (error) {
      const failure = explainStorageError(error)
      if (!(failure instanceof StorageFailure) || attempt === MOST_ATTEMPTS) throw failure
      if (attempt === 1) {
        await tryFreeOrphanedBlobs()
        continue
      }
      if (attempt === 2) toastActions.add(translate.any(failure.message))
    }
    await delay(PAUSE_MS)
  }
}
