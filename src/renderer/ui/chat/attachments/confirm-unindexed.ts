import { translate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'
import type { DraftFile } from '../../../platform/ui-state/draft-files'
import { openDialog } from '../../render/components/dialogs/dialogs'

const listIndexes = (files: readonly DraftFile[]) =>
  files.flatMap(({ prepared }) => prepared?.sessionAttachmentId ?? [])

export const hasLongFiles = (files: readonly DraftFile[]) => listIndexes(files).length > 0

/** Whether a message may go out: where its long files can't be searched yet, people decide. */
export async function confirmUnindexedFiles(files: readonly DraftFile[]): Promise<boolean> {
  const controller = platform.getSessionAttachmentRagController()
  // Where nobody can tell, people would wait in vain.
  const records = await controller.getAttachments(listIndexes(files)).catch(() => [])
  const count = records.filter(({ status }) => status !== 'ready').length
  if (count === 0) return true
  const answer = await openDialog('confirm', {
    title: translate('Document is still indexing'),
    message: translate(
      '{{count}} document(s) are still being prepared. If you send now, the answer may not use the full document.',
      { count },
    ),
    confirmText: translate('Send anyway'),
    cancelText: translate('Wait'),
  })
  return answer !== false
}
