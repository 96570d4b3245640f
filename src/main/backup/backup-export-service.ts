/*
 * Answers the page's requests to write a backup: choose a place, add texts and files, then finish
 * or discard. One export is current at a time, and each request names it by id, so a late request
 * for an earlier one can't touch its successor.
 */
import { z } from 'zod'
import { BackupFileRequestSchema } from '../../shared/backup/export-requests'
import { withoutDirections } from '../../shared/files/file-name'
import { checked } from '../door/door'
import type { Service, ServiceParts } from '../door/services'
import { BackupArchive } from './backup-archive'

const text = z.string()

/** From the question for its place to its end. */
interface Export {
  id: string
  stopping: AbortController
  archive?: BackupArchive
}

export function createBackupExportService({ shell, store }: ServiceParts): Service {
  let current: Export | undefined

  const find = (id: string): BackupArchive => {
    // Also thrown while people are still choosing the place, as there is no archive until then.
    if (current?.id !== id || !current.archive) throw new Error('There is no such backup')
    return current.archive
  }
  const discard = async (id = current?.id) => {
    if (!current || current.id !== id) return
    const { stopping, archive } = current
    // Cleared before anything is awaited, so no further piece is accepted while the file is being
    // removed.
    current = undefined
    stopping.abort()
    await archive?.discard()
  }
  const create = async (id: string, title: string, name: string): Promise<boolean> => {
    await discard()
    const begun: Export = { id, stopping: new AbortController() }
    current = begun
    const { signal } = begun.stopping
    const path = await shell.chooseSavePath(title, withoutDirections(name), signal).catch(error => {
      if (signal.aborted) return null
      throw error
    })
    if (!path || signal.aborted) return false
    begun.archive = await BackupArchive.create(path, store.blobs)
    // A discard during the opening found no archive to remove yet, so it has to be done here.
    if (signal.aborted) await begun.archive.discard()
    return !signal.aborted
  }

  return {
    name: 'Backup export',
    answers: {
      'backup:create-archive': checked(text, text, text, ({ pageGone }, id, title, name) => {
        pageGone.addEventListener('abort', () => void discard(id))
        return create(id, title, name)
      }),
      'backup:add-text': checked(text, text, z.instanceof(Uint8Array), z.boolean(), (_, id, path, piece, isLast) =>
        find(id).addText(path, piece, isLast),
      ),
      'backup:add-file': checked(text, BackupFileRequestSchema, (_, id, file) => find(id).addFile(file)),
      'backup:finish-archive': checked(text, async (_, id) => {
        // If this fails, the export stays current, and a discard can still remove the unfinished
        // file.
        await find(id).finish()
        current = undefined
      }),
      'backup:discard-archive': checked(text, (_, id) => discard(id)),
    },
    stop: discard,
  }
}
