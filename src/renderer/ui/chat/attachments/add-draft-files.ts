/*
 * Turns the files handed to a draft into stored pictures. Other files are refused with a toast,
 * and pictures beyond the limit are cut off with another. The rest get their places in the draft
 * before the first one is read, then each is resized, stored as a blob and entered under its key.
 */
import { translate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { getLogger } from '../../../platform/logging/logger'
import { storage } from '../../../platform/storage/storage'
import { StorageKeyGenerator } from '../../../platform/storage/storage-keys'
import type { Draft } from '../../../platform/ui-state/drafts'
import { toastActions } from '../../../platform/ui-state/toasts'
import { getImageBase64AndResize } from './resize-image'

export const MAX_IMAGES = 8

const log = getLogger('attachments')

/** Takes in what was picked, pasted or dropped: pictures. Other files are refused until the program can read them. */
export async function addDraftFiles(draft: Draft, files: readonly File[]): Promise<void> {
  const pictures = files.filter(file => file.type.startsWith('image/'))
  const others = files.filter(file => !pictures.includes(file))
  if (others.length > 0) refuseFiles(others)

  const room = MAX_IMAGES - draft.pictures.length
  if (pictures.length > room) {
    toastActions.add(
      translate('You can attach up to {{limit}} images. The extra images were skipped.', { limit: MAX_IMAGES }),
    )
  }
  const unreadable: File[] = []
  // With 6 pictures in the draft and 5 picked, room is 2 and the first two are taken. Without
  // Math.max a room of -1 would make slice drop just the last picture and keep the others.
  const places = pictures.slice(0, Math.max(0, room)).map(file => ({ file, id: draft.reservePicture() }))
  // One after the other, so that a handful of photos does not hold up the page.
  for (const { file, id } of places) {
    try {
      draft.fillPicture(id, await storePicture(file))
    } catch (error) {
      log.error(`The picture "${file.name}" can't be attached:`, error)
      unreadable.push(file)
      // The reserved place goes away with the failure, and the loop carries on with the next
      // picture.
      draft.removePicture(id)
    }
  }
  if (unreadable.length > 0) refuseFiles(unreadable)
}

async function storePicture(file: File): Promise<string> {
  const storageKey = StorageKeyGenerator.picture('input-box')
  const picture = await getImageBase64AndResize(file)
  // Stored before the key is returned: when this throws, the caller's catch runs and no key
  // reaches the draft.
  await storage.setBlob(storageKey, picture)
  rendererApplication.queryClient.setQueryData(['blob', storageKey], picture) // Shown without being read again.
  return storageKey
}

function refuseFiles(files: readonly File[]): void {
  const fileName = files.map(({ name }) => name).join(', ')
  toastActions.add(translate('Unsupported file type: {{fileName}}', { fileName }))
}
