/*
 * Splits the given files by size, registers those that fit with the knowledge base controller and
 * reports what happened through toasts. uploadFile turns a failure into a toast and false, so one
 * bad file doesn't stop the others and uploadFiles only has to count. The base's files are
 * invalidated once, after the attempts are over, and only if at least one file went in.
 */
import { partition } from 'es-toolkit'
import {
  KNOWLEDGE_BASE_MAX_FILE_SIZE,
  KNOWLEDGE_BASE_MAX_FILE_SIZE_LABEL,
} from '../../../../../shared/errors/knowledge-base-errors'
import type { PlainTextKey } from '../../../../locales/text-keys'
import { translate } from '../../../../locales/translate'
import { trackEvent } from '../../../../platform/analytics/track-event'
import { platform } from '../../../../platform/desktop/platform'
import { invalidateFiles } from '../../../../platform/knowledge-base/knowledge-base-queries'
import { toastActions } from '../../../../platform/ui-state/toasts'
import { toastError } from '../../../render/error-notices/toast-error'
import { getMediaType } from './document-formats'

/** Tells what went wrong and what did not. Gives the files that are too large, and how many are in the base now. */
export async function uploadFiles(baseId: number, files: readonly File[]) {
  // The limit itself still fits: a file of exactly that many bytes is welcome, one byte more makes
  // it oversized.
  const [welcome, oversized] = partition(files, ({ size }) => size <= KNOWLEDGE_BASE_MAX_FILE_SIZE)
  if (oversized.length > 0) {
    const values = { count: oversized.length, limit: KNOWLEDGE_BASE_MAX_FILE_SIZE_LABEL }
    toastActions.add(translate('{{count}} file(s) exceed the {{limit}} knowledge base upload limit.', values))
  }
  const outcomes = await Promise.all(welcome.map(file => uploadFile(baseId, file)))
  const count = outcomes.filter(Boolean).length
  if (count > 0) {
    // The total includes the oversized files. Of 4 files with one too large and two refused,
    // people read "1 of 4" and "3 file(s) failed".
    tellSuccess(count, files.length)
    trackEvent('knowledge_base_document_added', {
      added: count,
      attempted: files.length,
      types: new Set(welcome.map(getMediaType)).size,
    })
    await invalidateFiles(baseId)
  }
  return { oversized, count }
}

/** Out of a web page, say. */
const NOT_ON_DISK: PlainTextKey = 'This file is not on your disk. Save it there first, then add it.'

/** Only notes the file. It is read later, from where it lies. */
async function uploadFile(baseId: number, file: File): Promise<boolean> {
  try {
    const path = await platform.getLocalFilePath(file)
    if (!path) throw new Error(NOT_ON_DISK)
    await platform
      .getKnowledgeBaseController()
      .uploadFile(baseId, { name: file.name, path, type: getMediaType(file), size: file.size })
    return true
  } catch (error) {
    toastError(error, (reason = '') =>
      translate('Failed to upload {{filename}}: {{error}}', { filename: file.name, error: reason }),
    )
    return false
  }
}

/**
 * Called only after at least one success. Where nothing went in, the toasts for the single
 * failures have to be enough.
 */
function tellSuccess(success: number, total: number): void {
  const failed = total - success
  toastActions.add(
    failed === 0
      ? translate('Successfully uploaded {{count}} file(s)', { count: success })
      : translate('Successfully uploaded {{success}} of {{total}} file(s). {{failed}} file(s) failed.', {
          success,
          total,
          failed,
        }),
  )
}
