/*
 * Decides whether a message with long files goes out at once or after a question. The ids of the
 * indexed files are gathered from the draft, their records are fetched, and those that aren't
 * ready lead to a dialog. Where the records can't be fetched the list is empty, and the message
 * goes out unasked.
 */
import { translate } from '../../../../locales/translate'
import { platform } from '../../../../platform/desktop/platform'
import type { DraftFile } from '../../../../platform/ui-state/draft-files'
import { openDialog } from '../../../render/components/dialogs/dialogs'

/**
 * A file that is still being prepared, or has no id, adds an empty array, which `flatMap` drops.
 */
const listIndexes = (files: readonly DraftFile[]) =>
  files.flatMap(({ prepared }) => prepared?.sessionAttachmentId ?? [])

export const hasLongFiles = (files: readonly DraftFile[]) => listIndexes(files).length > 0

/** Whether a message may go out: where its long files can't be searched yet, people decide. */
export async function confirmUnindexedFiles(files: readonly DraftFile[]): Promise<boolean> {
  const controller = platform.getSessionAttachmentRagController()
  // Where nobody can tell, people would wait in vain.
  const records = await controller.getAttachments(listIndexes(files)).catch(() => [])
  const unready = records.filter(({ status }) => status !== 'ready')
  const count = unready.length
  if (count === 0) return true
  // `every` would also be true of an empty list, but that case has returned above. With one file
  // indexing and one failed this is false, as waiting still helps the first.
  const isHopeless = unready.every(({ status }) => status === 'failed') // Whoever waits does so in vain.
  const answer = await openDialog('confirm', {
    title: isHopeless ? translate('Indexing failed') : translate('Document is still indexing'),
    message: isHopeless
      ? translate('{{count}} document(s) could not be indexed. The answer may not use the full document.', { count })
      : translate(
          '{{count}} document(s) are still being prepared. If you send now, the answer may not use the full document.',
          { count },
        ),
    confirmText: translate('Send anyway'),
    cancelText: isHopeless ? translate('Cancel') : translate('Wait'),
  })
  // Only a literal false holds the message back.
  return answer !== false
}
