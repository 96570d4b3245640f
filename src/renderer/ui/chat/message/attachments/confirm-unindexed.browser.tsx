/*
 * Checks in a browser which question people get before files without a finished index are sent,
 * and that the button for staying yields false. The records come from a spy on the controller, so
 * nothing is indexed here.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { LongFile, LongFileStatus } from '../../../../../shared/long-files/requests'
import { platform } from '../../../../platform/desktop/platform'
import type { DraftFile } from '../../../../platform/ui-state/draft-files'
import { registerSharedDialogs } from '../../../render/components/dialogs/register-shared-dialogs'
import { showOnPage } from '../../../render/theme/test-page'
import { confirmUnindexedFiles } from './confirm-unindexed'

registerSharedDialogs()

// One file that is still being indexed is enough for the wording that offers to wait. In the
// second row the ready file is left out first, and all that remain have failed.
test.each<[LongFileStatus[], string, string]>([
  [['ready', 'indexing', 'failed'], 'Document is still indexing', 'Wait'],
  [['ready', 'failed'], 'Indexing failed', 'Cancel'],
])('of files that are %s people read: %s', async (statuses, title, stay) => {
  const records = statuses.map(status => ({ status }) as LongFile)
  vi.spyOn(platform.getSessionAttachmentRagController(), 'getAttachments').mockResolvedValue(records)
  showOnPage(<main />)
  await expect.element(page.getByRole('main')).toBeInTheDocument()
  const file = new File([], 'book.txt')
  const draftFile: DraftFile = {
    key: 'book',
    file,
    status: 'completed',
    prepared: { file, storageKey: 'book', sessionAttachmentId: 1 },
  }
  // Not awaited yet: the promise settles only once the dialog is answered, so waiting here would
  // keep the click below from ever happening.
  const answer = confirmUnindexedFiles([draftFile])
  await page.getByRole('dialog', { name: title }).getByRole('button', { name: stay }).click()
  expect(await answer).toBe(false)
})
