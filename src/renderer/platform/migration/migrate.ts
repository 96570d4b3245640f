import { platform } from '../desktop/platform'
import { storage } from '../storage'
import { StorageKey } from '../storage/storage-keys'
import { CurrentVersion } from './current-version'

/**
 * Brings forward what an older version has stored, before anybody reads it; a new store gets its first chats. After that
 * the program may have to start again, and this never resolves.
 */
export async function migrate(): Promise<void> {
  if (Number(await storage.getItem(StorageKey.ConfigVersion, null)) >= CurrentVersion) return
  // Nearly no start needs the rest.
  const [{ migrateStorage, storeMissing }, { migrateOnData }] = await Promise.all([
    import('./migrate-storage'),
    import('./migrate-on-data'),
  ])
  await migrateStorage()
  await migrateOnData({
    getData: async (key, initial) => (await storage.getItem<typeof initial | null>(key, null)) ?? initial,
    setData: (key, value) => storage.setItemNow(key, value),
    setAll: values => storage.setAll(values),
    addChats: storeMissing,
    setBlob: (key, text) => storage.setBlob(key, text),
    async addToChatList(records) {
      const list = platform.getSessionMetaStorage()
      const known = new Set((await list.getAllIncludingHidden()).map(({ id }) => id))
      await list.createMany(records.filter(({ id }) => !known.has(id)))
    },
    async addImages(records) {
      const images = platform.getImageGenerationStorage()
      for (const record of records) if (!(await images.getById(record.id))) await images.create(record)
    },
  })
}
