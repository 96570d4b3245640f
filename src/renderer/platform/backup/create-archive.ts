import { platform } from '../desktop/platform'
import type { ArchiveWriter } from './archive-writer'

/** So much passes the bridge in well under a frame. */
const PIECE_BYTES = 1024 * 1024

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
    async addJson(path, json) {
      for (let start = 0; ; start += PIECE_BYTES) {
        const end = start + PIECE_BYTES
        const piece = new Uint8Array(await json.slice(start, end).arrayBuffer())
        const entry = await platform.addTextToBackup(id, path, piece, end >= json.size)
        if (entry) return entry
      }
    },
    addFile: file => platform.addFileToBackup(id, file),
    async finish() {
      await platform.finishBackupArchive(id)
      return { boundedMemory: true }
    },
    discard,
  }
}
