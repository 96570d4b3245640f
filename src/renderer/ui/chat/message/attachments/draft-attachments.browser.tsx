/*
 * Follows five files of a draft through the area above the message field: they are read, one is
 * opened as text, and one fails and is taken out. The test decides when reading ends, as each
 * file's promise stays open until it is resolved by the file's name. The steps build on each
 * other, and each dialog is closed before the next card is used.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createTestApplication } from '../../../../application/test-application'
import { setRendererApplication } from '../../../../platform/application'
import type { PreprocessedFile } from '../../../../platform/ui-state/draft-files'
import { getDraft } from '../../../../platform/ui-state/drafts'
import { messageInputID } from '../../../../platform/ui-state/message-input'
import { showOnPage } from '../../../render/theme/test-page'
import { DraftAttachments } from './draft-attachments'

test('files tell how they get on, open their text, and the one that stops the message comes into view', async () => {
  setRendererApplication(createTestApplication())
  // Small enough that the cards don't all fit. The area may take 30% of the height, 150 pixels,
  // while two cards a row make three rows of 108 pixels each, so the last file starts out of
  // sight.
  await page.viewport(320, 500)
  const draft = getDraft(crypto.randomUUID())
  showOnPage(
    <>
      <textarea id={messageInputID} aria-label="Message" />
      <DraftAttachments draft={draft} canSearch />
    </>,
  )
  // Keeps the way to end the reading of each file. What a step passes in is laid over empty
  // defaults, so it names only the fields that matter to it.
  const finish = new Map<string, (prepared: Partial<PreprocessedFile>) => void>()
  for (const name of ['a.md', 'b.md', 'c.md', 'd.md', 'e.pdf']) {
    const prepare = (file: File) =>
      new Promise<PreprocessedFile>(resolve =>
        finish.set(name, prepared => resolve({ file, content: '', storageKey: '', ...prepared })),
      )
    draft.addFile(new File([name], name), prepare)
  }
  const card = (name: string) => page.getByRole('button', { name, exact: true })
  await expect.poll(() => page.getByText('Preparing').elements().length).toBe(5)
  finish.get('a.md')?.({ content: 'The text of a', storageKey: 'a', parserType: 'local' })
  // The card names the parser without its cost, which belongs to the text's dialog.
  await card('a.md: Parser: Local').click()
  const dialog = page.getByRole('dialog', { name: 'File Content: a.md' })
  await expect.element(dialog.getByText('The text of a')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(dialog).not.toBeInTheDocument()

  // The last card is the one to fail, so that it has to be scrolled to.
  finish.get('e.pdf')?.({ error: 'local_parser_pdf_password_protected' })
  const failed = card('e.pdf: Password-protected')
  await expect.element(failed).toBeInViewport({ ratio: 0.9 })
  // The card carries these words as its `aria-label`, which `getByText` doesn't look at, so this
  // finds the line that is read out to screen readers.
  await expect.element(page.getByText('e.pdf: Password-protected')).toHaveAttribute('role', 'status')
  await failed.click()
  await expect.element(page.getByRole('dialog').getByText(/Remove the password/)).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await page.getByRole('button', { name: 'Remove: e.pdf' }).click()
  await expect.element(failed).not.toBeInTheDocument()
  await expect.element(page.getByRole('textbox')).toHaveFocus()
})
