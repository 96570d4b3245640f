/*
 * Answers the page's requests to open, inspect and restore backups. `open` puts a backup into a
 * map under a random id, and the later requests for that backup pass this id back. An entry leaves
 * the map when the page closes it, when the page itself goes away, or when the service stops.
 */
import { statfs } from 'node:fs/promises'
import { z } from 'zod'
import { BlobCopySchema } from '../../shared/backup/restored-blobs'
import type { ShellWindow } from '../desktop/shell/shell'
import { checked } from '../door/door'
import type { Service, ServiceParts } from '../door/services'
import { log } from '../logging/logger'
import type { OpenBackup } from './open-backup'

const text = z.string()

/** Stays free on the disk, for the databases of the page and for all that people do next. */
const ROOM_LEFT = 100 * 1024 * 1024

export function createRestoreService({ store, userData }: ServiceParts): Service {
  const backups = new Map<string, OpenBackup>()
  const find = (id: string) => {
    const backup = backups.get(id)
    if (!backup) throw new Error('The backup is no longer open')
    return backup
  }
  const close = async (id: string) => {
    const backup = backups.get(id)
    // Taken out before the wait, so a second call finds nothing to close and no new request gets a
    // backup that is closing.
    backups.delete(id)
    await backup?.close()
  }

  async function open({ pageGone }: ShellWindow, path: string) {
    const { OpenBackup } = await import('./open-backup')
    const backup = await OpenBackup.open(path, store.blobs)
    const id = crypto.randomUUID()
    backups.set(id, backup)
    const leave = () => void close(id).catch(error => log.warn('Failed to close a backup:', error))
    // The page may have gone while the archive was being opened. Its abort event has then already
    // passed, and a listener would never be called.
    if (pageGone.aborted) leave()
    else pageGone.addEventListener('abort', leave, { once: true })
    return { id, size: backup.size, manifest: backup.manifest }
  }

  return {
    name: 'Restore',
    answers: {
      'restore:open': checked(text, open),
      'restore:check': checked(text, (_, id) => find(id).checkOn()),
      'restore:read': checked(text, text, (_, id, path) => find(id).readJson(path)),
      'restore:compare-blobs': checked(text, z.array(text), (_, id, resourceIds) => find(id).compareBlobs(resourceIds)),
      'restore:require-room': checked(z.number(), async (_, bytes) => {
        const { bavail, bsize } = await statfs(userData)
        // With 50,000 free blocks of 4096 bytes, 204,800,000 bytes are free, so up to 99,942,400
        // may be asked for.
        if (bavail * bsize < bytes + ROOM_LEFT) throw Object.assign(new Error('ENOSPC: no room'), { code: 'ENOSPC' })
      }),
      'restore:write-blobs': checked(text, z.array(BlobCopySchema), (_, id, copies) => find(id).writeBlobs(copies)),
      'restore:close': checked(text, (_, id) => close(id)),
    },
    stop: async () => {
      // The keys are copied first because `close` deletes from the map, and one backup that fails
      // to close does not keep the others from it.
      await Promise.allSettled([...backups.keys()].map(close))
    },
  }
}
