// Pictures by a model of people's own, which answers with the pictures themselves.
import type { ImageGeneration } from '../../../shared/session/image-generation'
import { createModel } from '../../models/dependencies/create-model'
import { createModelDependencies } from '../../models/dependencies/page-model-dependencies'
import { apiRequest } from '../../models/request/api-request'
import { storage } from '../../platform/storage'
import { StorageKeyGenerator } from '../../platform/storage/storage-keys'
import { confirmOrder, countMissing, getPaintedOutcome } from './outcome'
import { addGeneratedImage, updateRecord } from './picture-records'
import { loadReference, readReferences } from './references'
import { trackPictures } from './track-pictures'
import { waitForRoom } from './wait-for-room'

/** Each answer is paid for, and a browser that finds its connection closed would ask again by itself. */
const onceThroughMainProcess: typeof apiRequest = {
  ...apiRequest,
  post: (url, headers, body, options) => apiRequest.post(url, headers, body, { ...options, useProxy: true, retry: 0 }),
}

export async function paintPictures(record: ImageGeneration, signal: AbortSignal): Promise<ImageGeneration | null> {
  const { id, prompt, aspectRatio } = record
  if (!(await updateRecord(id, { status: 'generating' }))) return null
  const model = await createModel(
    record.model,
    await createModelDependencies({ apiRequestClient: onceThroughMainProcess }),
  )
  const references = await Promise.all((await readReferences(record.referenceImages)).map(loadReference))
  signal.throwIfAborted()
  trackPictures(record, { path: 'direct' })

  let kept = 0
  const keep = async (picture: string) => {
    const key = StorageKeyGenerator.picture(`image-gen:${id}`)
    await waitForRoom(() => storage.setBlob(key, picture))
    await addGeneratedImage(id, key)
    kept += 1
  }
  const images = references.length ? references.map(imageUrl => ({ imageUrl })) : undefined
  const wish = { prompt, images, num: countMissing(record), aspectRatio }
  const pictures = await confirmOrder(model.paint(wish, signal, keep))
  for (const picture of pictures.slice(kept)) await keep(picture)
  return updateRecord(id, getPaintedOutcome)
}
