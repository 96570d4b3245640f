import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { BackupFileRequestSchema } from '../../shared/backup/export-requests'
import { withoutDirections } from '../../shared/files/file-name'
import { checked } from '../door/door'
import type { Service, ServiceParts } from '../door/services'
import { BackupArchive } from './backup-archive'

const text = z.string()

export function createBackupExportService({ shell, store }: ServiceParts): Service {
  let current: { id: string; archive: BackupArchive } | undefined

  const find = (id: string): BackupArchive => {
    if (current?.id !== id) throw new Error('There is no such backup')
    return current.archive
  }
  const discard = async (id = current?.id) => {
    if (!current || current.id !== id) return
    const { archive } = current
    current = undefined
    await archive.discard()
  }

  return {
    name: 'Backup export',
    answers: {
      'backup:create-archive': checked(text, text, async ({ pageGone }, title, name) => {
        const path = await shell.chooseSavePath(title, withoutDirections(name))
        pageGone.throwIfAborted()
        if (!path) return null
        await discard()
        const id = randomUUID()
        current = { id, archive: await BackupArchive.create(path, store.blobs) }
        pageGone.addEventListener('abort', () => void discard(id))
        return id
      }),
      'backup:add-text': checked(text, text, z.instanceof(Uint8Array), z.boolean(), (_, id, path, piece, isLast) =>
        find(id).addText(path, piece, isLast),
      ),
      'backup:add-file': checked(text, BackupFileRequestSchema, (_, id, file) => find(id).addFile(file)),
      'backup:finish-archive': checked(text, async (_, id) => {
        await find(id).finish()
        current = undefined
      }),
      'backup:discard-archive': checked(text, (_, id) => discard(id)),
    },
    stop: discard,
  }
}
