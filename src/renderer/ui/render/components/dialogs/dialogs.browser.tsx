/*
 * Tries the dialog registry with the shared dialogs and with two small ones made here. The tests
 * follow a dialog through opening, answer, fading and removal, mostly where two openings come
 * close together: questions that wait for their turn, a removal that comes too late, and state
 * that must not pass to the next opening. The last test runs the clearing of the chat list against
 * the sessions of a test application. The registry outlives a single test, so each question has to
 * be answered, or those of later tests would wait behind it.
 */
import NiceModal, { useModal } from '@ebay/nice-modal-react'
import { useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createTestApplication } from '../../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../../platform/application'
import { uiStore } from '../../../../platform/ui-state/ui-store'
import { atRest, findAccessibilityFaults, showOnPage } from '../../theme/test-page'
import { AdaptiveModal } from '../adaptive-modal'
import { openDialog, registerDialog, removeDialog } from './dialogs'
import { createFreshDialog } from './fresh-dialog'
import { registerSharedDialogs } from './register-shared-dialogs'

/**
 * Names for this file alone, so that openDialog and registerDialog accept them.
 */
declare module './dialogs' {
  interface Dialogs {
    note: { properties: { text: string }; answer: undefined }
    name: { properties: { text: string }; answer: undefined }
  }
}

registerSharedDialogs()

beforeEach(async () => {
  setRendererApplication(createTestApplication())
  await page.viewport(1000, 700)
  showOnPage(<main />)
  await expect.element(page.getByRole('main')).toBeInTheDocument()
})

const dialog = page.getByRole('dialog')
/**
 * Without exact, a name would also match as part of a longer one and in other letter case.
 */
const click = (name: string) => dialog.getByRole('button', { name, exact: true }).click()

test('a question is answered by its buttons, and every other way out means no', async () => {
  const question = { title: 'Delete chat', message: 'It is gone\nfor good.', danger: true }
  const first = openDialog('confirm', question)
  // Matching by text folds white space, so the line break in the message is found as a blank.
  await expect.element(dialog.getByText('It is gone for good.')).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])
  await click('Confirm')
  expect(await first).toBe(true)

  const second = openDialog('confirm', question)
  await click('Cancel')
  expect(await second).toBe(false)

  const third = openDialog('confirm', question)
  // A question opens a task later than it is asked, so a key pressed at once would come before
  // there is a dialog to close.
  await expect.element(dialog).toBeVisible()
  await userEvent.keyboard('{Escape}')
  expect(await third).toBe(false)
})

test('the box is not ticked when the next question comes', async () => {
  const question = { message: 'Resend?', dontShowAgainText: 'Not again' }
  const first = openDialog('confirm', question)
  await dialog.getByRole('checkbox', { name: 'Not again' }).click()
  await click('Confirm')
  // With a text for the box the answer is a record of both choices; without one, as above, it is a
  // plain boolean.
  expect(await first).toEqual({ confirmed: true, dontShowAgain: true })

  // The very same object is passed again. openDialog copies it into a new record, and that is how
  // createFreshDialog notices a new opening.
  const second = openDialog('confirm', question)
  await click('Confirm')
  expect(await second).toEqual({ confirmed: true, dontShowAgain: false })
})

test('two questions at once are asked one after the other, each with its own answer', async () => {
  const harmless = openDialog('confirm', { message: 'Rename it?' })
  // Asked before the first has an answer, so it waits in the queue. Were both shown at once, the
  // one click on Confirm could count for the deletion as well.
  const dangerous = openDialog('confirm', { message: 'Delete everything?' })
  await expect.element(dialog.getByText('Rename it?')).toBeVisible()
  await click('Confirm')
  expect(await harmless).toBe(true)
  await expect.element(dialog.getByText('Delete everything?')).toBeVisible()
  await click('Cancel')
  expect(await dangerous).toBe(false)
})

test('a dialog that is opened again at the very moment at which it has faded away stays', async () => {
  let fadedAway = () => {}
  const Note = NiceModal.create(({ text }: { text: string }) => {
    const modal = useModal()
    // Set anew with each draw, so it holds the handler, and with it the args, of the opening drawn
    // last.
    fadedAway = () => removeDialog(modal)
    return <p>{text}</p>
  })
  registerDialog('note', Note)
  void openDialog('note', { text: 'First' })
  await expect.element(page.getByText('First')).toBeVisible()
  await atRest()
  // Keeps the removal that belongs to the first opening, before the second draw replaces it.
  const end = fadedAway
  void openDialog('note', { text: 'Second' })
  // openDialog has already noted the second record as the latest, so the args of the first no
  // longer match and nothing is removed.
  end()
  await expect.element(page.getByText('Second')).toBeVisible()
  // By now this comes from the second draw; its args are the latest, so the dialog goes.
  fadedAway()
  await expect.element(page.getByText('Second')).not.toBeInTheDocument()
})

test('a dialog that opens for something else while it still fades away begins anew', async () => {
  const Name = createFreshDialog(({ text }: { text: string }) => {
    const modal = useModal()
    // The initial value counts only when the component is mounted. This dialog is hidden but not
    // removed, so only the new key from createFreshDialog can bring in "Second".
    const [typed, setTyped] = useState(text)
    return (
      <AdaptiveModal opened={modal.visible} onClose={() => void modal.hide()}>
        <input aria-label="Name" value={typed} onChange={event => setTyped(event.currentTarget.value)} />
      </AdaptiveModal>
    )
  })
  registerDialog('name', Name)
  void openDialog('name', { text: 'First' })
  const field = dialog.getByRole('textbox', { name: 'Name' })
  await field.fill('Written for the first')
  await userEvent.keyboard('{Escape}')
  // Opened without waiting for the fade, while the old field may still be there.
  void openDialog('name', { text: 'Second' })
  await expect.element(field).toHaveValue('Second')
})

test('the chats below the kept ones are archived, a failure is told, and undoing brings them all back', async () => {
  const { sessions } = rendererApplication
  for (const name of ['a', 'b', 'c']) await sessions.createSession({ name, messages: [] })
  const closed = openDialog('clear-session-list')
  const field = dialog.getByRole('textbox')
  await expect.element(field).toHaveValue('100')
  // A negative number is refused and the field keeps 100, while an emptied field counts as 0.
  await field.fill('-5')
  await expect.element(field).toHaveValue('100')
  await field.fill('')
  await expect.element(field).toHaveValue('0')
  await field.fill('01')

  // Fails once only; the second click on Archive reaches the real method. That it can be clicked
  // shows that a failure leaves the dialog open.
  vi.spyOn(sessions, 'archiveSessions').mockRejectedValueOnce(new Error('Disk full'))
  await click('Archive')
  await expect
    .poll(() => uiStore.getState().toasts.map(toast => toast.content))
    .toEqual(['Failed to archive chat. Please try again.'])
  await click('Archive')
  await closed
  // "01" is taken as 1, so of three chats one stays and two are archived.
  expect(await sessions.listAllSessionsMeta()).toHaveLength(1)
  const [archived] = await sessions.listArchivedSessionsMeta()
  // One archived chat is deleted before the undoing. The kept one and the one that can still
  // return make 2, so the missing one must not stop the other.
  await sessions.deleteSession(archived?.id ?? '')
  uiStore.getState().toasts.at(-1)?.action?.onClick?.()
  await expect.poll(async () => (await sessions.listAllSessionsMeta()).length).toBe(2)

  // The old dialog has to be gone, or the field found next could be its own. The new one starts
  // with the number used last.
  await expect.element(dialog).not.toBeInTheDocument()
  void openDialog('clear-session-list')
  await expect.element(field).toHaveValue('1')
})
