import type { ImageGeneration } from '../../../shared/session/image-generation'
import type { ImageGenerationPage } from '../../platform/databases/image-generation-storage'
import { platform } from '../../platform/desktop/platform'
import { getLogger } from '../../platform/logging/logger'
import { storage } from '../../platform/storage'
import { listBlobsOfForms } from '../../platform/storage/recent-blob-writes'
import { imageGenerationStore, setCurrentRecordId } from './current-generation'
import { refreshHistory } from './picture-records'

const log = getLogger('image-generation-actions')

const RECORDS_AT_ONCE = 100

/** Pictures with these keys belong to the history of pictures alone. */
const OWN_PICTURES = /^picture:image-(?:gen|creator-ref):/

const listPictures = ({ generatedImages, referenceImages }: ImageGeneration) => [...generatedImages, ...referenceImages]

/** Takes along the pictures that nobody else needs: no other record, and no request that people are writing. */
export async function deleteRecord(id: string): Promise<void> {
  const images = platform.getImageGenerationStorage()
  const record = await images.getById(id)
  await images.delete(id)
  if (imageGenerationStore.getState().currentRecordId === id) setCurrentRecordId(null)
  refreshHistory()
  if (!record) return
  const unneeded = new Set(listPictures(record).filter(key => OWN_PICTURES.test(key)))
  const spare = (keys: readonly string[]) => {
    for (const key of keys) unneeded.delete(key)
  }
  try {
    spare(listBlobsOfForms()) // One of them may become a record while the others are read.
    for (let cursor: number | null = 0; cursor !== null && unneeded.size > 0; ) {
      const page: ImageGenerationPage = await images.getPage(cursor, RECORDS_AT_ONCE)
      spare(page.items.flatMap(listPictures))
      cursor = page.nextCursor
    }
    spare(listBlobsOfForms())
  } catch (error) {
    return log.error('The other records could not be read, so all pictures stay:', error)
  }
  for (const key of unneeded) {
    await storage.delBlob(key).catch(error => log.warn(`The picture ${key} could not be deleted:`, error))
  }
}
