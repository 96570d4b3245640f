/*
 * Hands a picture to the platform's exporter: a stored one as its blob, under its storage key, any
 * other by its address, under a random name.
 */
import { platform } from '../../../platform/desktop/platform'
import { storage } from '../../../platform/storage'
import type { ShownPicture } from '../../../platform/ui-state/ui-store'

/** Saves a picture where people keep their downloads. */
export async function downloadPicture(picture: ShownPicture): Promise<void> {
  if ('storageKey' in picture) {
    const blob = await storage.getBlob(picture.storageKey)
    if (!blob) throw new Error('The picture is gone')
    return platform.exporter.exportImageFile(picture.storageKey, blob)
  }
  const { url, source } = picture
  const name = `${source ? 'svg' : 'image'}_${crypto.randomUUID().slice(0, 8)}`
  // A source takes precedence over the address, in line with the "svg" in the name.
  const address = source ?? url
  if (address.startsWith('data:image/')) return platform.exporter.exportImageFile(name, address)
  return platform.exporter.exportByUrl(name, address)
}
