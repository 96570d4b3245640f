import { platform } from '../../desktop/platform'
import { WEB_DATABASE, webDatabase } from '../../web/web-database'
import type { MigrationData } from './migration-step'

/** Pictures and files once lay in the page's own storage on the desktop as well. */
export async function migrate_2_to_3({ setBlob }: MigrationData): Promise<boolean> {
  const names = (await indexedDB.databases()).map(({ name }) => name)
  if (!setBlob || !platform.isDesktopLike || !names.includes(WEB_DATABASE)) return false
  const database = await webDatabase.open()
  for (const key of await database.getAllKeys('blobs')) {
    const text = await database.get('blobs', key)
    if (!text) continue
    await setBlob(key, text)
    await database.delete('blobs', key)
  }
  return false
}
