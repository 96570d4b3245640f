/*
 * Takes picked files through a filter for images and a cut to the free places, then hands them one
 * at a time to `addPicture`, which shrinks and stores them. Reading and storing each catch their
 * own failure and show a toast, so one bad file neither stops those after it nor leaves
 * `pendingCount` too high.
 */
import { useCallback, useState } from 'react'
import { getImageBase64AndResize } from '../../../agent/image/resize-image'
import { MAX_REFERENCE_IMAGES } from '../../../core/images/image-creator'
import { addUploadedReference, getChosenReferences } from '../../../engine/pictures/chosen-references'
import { translate } from '../../../locales/translate'
import { getLogger } from '../../../platform/logging/logger'
import { toastActions } from '../../../platform/ui-state/toasts'
import { toastError } from '../../render/error-notices/toast-error'

const log = getLogger('image-references')

/** What models look at; more would only make the request long. */
const LONGEST_SIDE = 2048

/** Takes pictures to go by. `pendingCount` says how many are on their way into the list. */
export function useReferenceUpload() {
  const [pendingCount, setPendingCount] = useState(0)
  const addFiles = useCallback(async (files: readonly File[]) => {
    // Read at each call, so the callback needs no dependencies. Were the limit 5 with 3 already
    // chosen, four images would be cut to two.
    const free = MAX_REFERENCE_IMAGES - getChosenReferences().length
    // Below zero, `slice` would count from the back and let files through.
    const pictures = files.filter(({ type }) => type.startsWith('image/')).slice(0, Math.max(0, free))
    setPendingCount(count => count + pictures.length)
    for (const picture of pictures) {
      await addPicture(picture)
      setPendingCount(count => count - 1)
    }
  }, [])
  return { pendingCount, addFiles }
}

async function addPicture(file: File): Promise<void> {
  let picture: string
  try {
    picture = await getImageBase64AndResize(file, { longestSide: LONGEST_SIDE })
  } catch (error) {
    log.warn('Failed to read image file:', file.name, error)
    toastActions.add(translate('Advanced image formats are not supported. Please convert to JPG or PNG.'))
    return
  }
  try {
    await addUploadedReference(picture)
  } catch (error) {
    log.warn('Failed to store uploaded reference image:', error)
    toastError(error, reason => reason ?? translate('Failed'))
  }
}
