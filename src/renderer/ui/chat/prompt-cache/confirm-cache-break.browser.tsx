/*
 * Runs the two confirmations against a real test application and clicks through their dialogs. The
 * chats differ in agent mode, which decides whether a model switch is questioned. The steps build
 * on each other: a refusal, a confirmation with the checkbox ticked, and then silence.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { createMessage } from '../../../../shared/session/message'
import { createTestApplication } from '../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { registerSharedDialogs } from '../../render/components/dialogs/register-shared-dialogs'
import { showOnPage } from '../../render/theme/test-page'
import { confirmDeletionIfNeeded, confirmModelSwitchIfNeeded } from './confirm-cache-break'

registerSharedDialogs()

test('each question is asked until people want to see it no more', async () => {
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
  showOnPage(<main />)
  await expect.element(page.getByRole('main')).toBeInTheDocument()
  const question = createMessage('user', 'x'.repeat(5000))
  const messages = [question, createMessage('assistant', 'Yes')]
  const agentMode = { value: 'on', locked: false, lockReason: null } as const
  const work = await rendererApplication.sessions.createSession({ name: 'Work', messages, settings: { agentMode } })
  const chat = await rendererApplication.sessions.createSession({ name: 'Chat', messages })
  // Nobody clicks here, so a dialog would leave these calls pending. Both have to resolve to true
  // by themselves.
  expect([await confirmModelSwitchIfNeeded('new'), await confirmModelSwitchIfNeeded(chat.id)]).toEqual([true, true])

  const dialog = page.getByRole('dialog')
  // Not awaited yet, because the promise settles only after the click on the next line.
  const refused = confirmModelSwitchIfNeeded(work.id)
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  expect(await refused).toBe(false)
  const confirmed = confirmModelSwitchIfNeeded(work.id)
  await dialog.getByRole('checkbox').click()
  await dialog.getByRole('button', { name: 'Switch' }).click()
  expect(await confirmed).toBe(true)
  // The ticked box now answers for the same chat that was questioned twice above.
  expect(await confirmModelSwitchIfNeeded(work.id)).toBe(true)

  // The silence covers model switches alone: deleting a message still opens its own dialog.
  const deleted = confirmDeletionIfNeeded(work.id, question.id)
  await dialog.getByRole('button', { name: 'Delete' }).click()
  expect(await deleted).toBe(true)
})
