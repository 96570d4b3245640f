import { platform } from '../desktop/platform'
import type { ArchiveWriter } from './archive-writer'

/** A file in a place that people choose; null when they choose none. */
export async function createArchive(title: string, name: string, signal: AbortSignal): Promise<ArchiveWriter | null> {
  if (!platform.isDesktopLike) return (await import('./page-archive')).createArchiveInPage(name, signal)
  const id = crypto.randomUUID()
  const discard = () => platform.discardBackupArchive(id)
  const closeQuestion = () => void discard()
  signal.addEventListener('abort', closeQuestion)
  const isPlaced = await platform.createBackupArchive(id, title, name)
  signal.removeEventListener('abort', closeQuestion)
  if (!isPlaced) return null
  return {
    async addJson(path, parts) {
      for (const [index, part] of parts.entries()) {
        const entry = await platform.addTextToBackup(id, path, part, index === parts.length - 1)
        if (entry) return entry
      }
      throw new Error(`There is nothing to write: ${path}`)
    },
    addFile: file => platform.addFileToBackup(id, file),
    async finish() {
      await platform.finishBackupArchive(id)
      return { boundedMemory: true }
    },
    discard,
  }
}
