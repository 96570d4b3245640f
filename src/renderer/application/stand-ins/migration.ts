import { storage } from '../../platform/storage'
import { StorageKey } from '../../platform/storage/storage-keys'

const CURRENT_VERSION = 15

/** Stands in for the migration of older data: marks today's form, so that later versions know what they find. */
export async function migrate(): Promise<void> {
  const version = await storage.getItem(StorageKey.ConfigVersion, null)
  if (version === null) await storage.setItemNow(StorageKey.ConfigVersion, CURRENT_VERSION)
}
