import { useEffect, useState } from 'react'
import { useTranslate } from '../../../locales/translate'
import { getLogger } from '../../../platform/logging/logger'
import { storage } from '../../../platform/storage'
import { holdBlobsOfForm } from '../../../platform/storage/recent-blob-writes'
import { StorageKeyGenerator } from '../../../platform/storage/storage-keys'
import { handleImageInputAndSave, MAX_IMAGE_SIZE } from './save-picked-image'

const log = getLogger('picked-picture')

/** Stores the picture that people pick at once. The tag begins the key that it gets; the size is in bytes. */
export function usePickedPicture(tag: string, onPicked: (storageKey: string) => void, maxSize = MAX_IMAGE_SIZE) {
  const t = useTranslate()
  const [error, setError] = useState<string>()
  const [isStoring, setStoring] = useState(false)
  const [picked] = useState(() => new Set<string>())
  useEffect(() => holdBlobsOfForm(picked), [picked])

  const pick = async (file: File) => {
    if (file.size > maxSize || !(await canBeDrawn(file))) {
      setError(t('Support jpg or png file smaller than 5MB'))
      return
    }
    setError(undefined)
    setStoring(true)
    const storageKey = StorageKeyGenerator.picture(tag)
    picked.add(storageKey)
    try {
      await handleImageInputAndSave(file, storageKey, onPicked, (key, picture) => storage.setBlob(key, picture))
    } catch (failure) {
      log.error('A picture could not be stored:', failure)
      setError(t('Your changes could not be saved.'))
    } finally {
      setStoring(false)
    }
  }
  return { pick, error, isStoring }
}

/** A name that ends in "png" promises nothing, and a download may have broken off. */
async function canBeDrawn(file: File): Promise<boolean> {
  try {
    const image = await createImageBitmap(file)
    image.close()
    return true
  } catch {
    return false // Why doesn't matter: people pick another one.
  }
}
