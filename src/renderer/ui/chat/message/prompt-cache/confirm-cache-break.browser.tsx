/*
 * Follows one long work conversation through the questions about its cached context: first the
 * functions are called directly and answered in the dialog, then the delete action is used from
 * the message menu. The steps build on each other, since an answer given early is remembered in
 * the application for the later ones.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { createMessage, type Message } from '../../../../../shared/session/message'
import { createTestApplication } from '../../../../application/test-application'
import { IDLE_SESSION_LOCK_STATE } from '../../../../core/session/lock-state'
import { rendererApplication, setRendererApplication } from '../../../../platform/application'
import { registerSharedDialogs } from '../../../render/components/dialogs/register-shared-dialogs'
import { showOnPage } from '../../../render/theme/test-page'
import { TestId } from '../../../test-ids'
import { MessageActions } from '../message-actions/message-actions'
import { confirmDeletionIfNeeded, confirmModelSwitchIfNeeded } from './confirm-cache-break'

registerSharedDialogs()

/**
 * alwaysVisible spares the test from moving the pointer over the message first.
 */
const bar = { sessionLocks: IDLE_SESSION_LOCK_STATE, sessionMode: 'work', alwaysVisible: true } as const

test('each question is asked once, and until people want to see it no more', async () => {
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
  showOnPage(<main />)
  await expect.element(page.getByRole('main')).toBeInTheDocument()
  const question = createMessage('user', 'x'.repeat(5000))
  const reply = createMessage('assistant', 'Yes')
  const messages = [question, reply]
  const agentMode = { value: 'on', locked: false, lockReason: null } as const
  const work = await rendererApplication.sessions.createSession({ name: 'Work', messages, settings: { agentMode } })
  // Same messages as the work session but no agent mode, so a different outcome is due to the
  // mode.
  const chat = await rendererApplication.sessions.createSession({ name: 'Chat', messages })
  // Neither call may open a dialog, or the await would hang: no session was created under 'new',
  // and the other is a plain chat.
  expect([await confirmModelSwitchIfNeeded('new'), await confirmModelSwitchIfNeeded(chat.id)]).toEqual([true, true])

  const dialog = page.getByRole('dialog')
  // Kept as a promise, because it settles once the dialog is answered; awaiting it here would
  // block the click that answers it.
  const refused = confirmModelSwitchIfNeeded(work.id)
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  expect(await refused).toBe(false)
  const confirmed = confirmModelSwitchIfNeeded(work.id)
  await dialog.getByRole('checkbox').click()
  await dialog.getByRole('button', { name: 'Switch' }).click()
  expect(await confirmed).toBe(true)
  // The checkbox ticked above now counts, so this resolves without a dialog.
  expect(await confirmModelSwitchIfNeeded(work.id)).toBe(true)

  // Refusals to be asked are kept by kind: the one for switching models leaves this question
  // alive.
  const deleted = confirmDeletionIfNeeded(work.id, question.id)
  await dialog.getByRole('button', { name: 'Delete' }).click()
  expect(await deleted).toBe(true)

  // The menu asks for a second click only where no dialog will ask.
  await page.viewport(1000, 700)
  const { draw } = showOnPage(null)
  const deleteFromMenu = async (msg: Message) => {
    // The key makes React build the actions afresh for the other message, so an open menu or a
    // pending second click is not carried over.
    draw(<MessageActions key={msg.id} {...bar} sessionId={work.id} msg={msg} />)
    await page.getByRole('button', { name: 'More' }).click()
    await page.getByTestId(TestId.message.actionDelete).click()
  }
  // Nothing follows the reply, so its deletion brings no dialog and the menu asks itself. The
  // question comes before the reply and gets the dialog.
  await deleteFromMenu(reply)
  await expect.element(page.getByTestId(TestId.message.actionDeleteConfirm)).toBeVisible()
  await deleteFromMenu(question)
  await expect.element(dialog).toMatchTextContent('Delete this message?')
  await dialog.getByRole('button', { name: 'Cancel' }).click()
})
