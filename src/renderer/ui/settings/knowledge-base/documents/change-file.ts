import { isExpectedKnowledgeBaseFileStateError } from '../../../../../shared/errors/knowledge-base-errors'
import type { KnowledgeBaseFile, Outcome } from '../../../../../shared/knowledge-base/requests'
import { invalidateFiles } from '../../../../platform/knowledge-base/knowledge-base-queries'
import { getLogger } from '../../../../platform/logging/logger'
import { toastError } from '../../../render/error-notices/toast-error'

const log = getLogger('knowledge-base')

/** Pauses, deletes and the like. Whatever comes of it, people see the file as it is then. */
export async function changeFile(file: KnowledgeBaseFile, change: (id: number) => Promise<Outcome>): Promise<void> {
  try {
    const { success, error } = await change(file.id)
    if (!success) throw new Error(error)
  } catch (error) {
    log.warn(`The file ${file.id} can't be changed:`, error)
    // The file had moved on before the click: nothing went wrong.
    if (!isExpectedKnowledgeBaseFileStateError(error)) {
      toastError(error, (reason = '') => `${file.filename}: ${reason}`)
    }
  }
  await invalidateFiles(file.kb_id)
}
