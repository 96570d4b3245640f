// Pictures that people pick for a face or a background, kept as blobs.
import { readAsDataUrl } from '../../../agent/image/resize-image'

/** The largest that people may pick, in bytes. */
export const MAX_IMAGE_SIZE = 5 * 1024 * 1024

/** What a field for such a picture offers to pick. */
export const PICKED_IMAGE_TYPES = 'image/png,image/jpeg'

/** Has an image stored under the key as a data URL. Other files are left alone. Rejects when it can't be read or stored. */
export async function handleImageInputAndSave(
  file: File,
  storageKey: string,
  onSaved?: (storageKey: string) => void,
  save?: (storageKey: string, dataUrl: string) => Promise<unknown>,
): Promise<void> {
  if (!file.type.startsWith('image/')) return
  const dataUrl = await readAsDataUrl(file)
  await save?.(storageKey, dataUrl)
  onSaved?.(storageKey)
}
