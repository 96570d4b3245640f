// A reply that used tools can be written anew as a whole, or from its last step on.
import type { ReactNode } from 'react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { Message as MessageRecord } from '../../../../../shared/session/message'
import { startWorkChat, type WorkChat } from '../../../../application/test-work-chat'
import { showOnPage } from '../../../render/theme/test-page'
import { Message } from '../message'

/**
 * The finished tool call gives the last step something to go on from, and the error makes the
 * reply a failed one. "Half" stands behind the call, so it must be missing from the last message
 * after either kind of retry.
 */
const FAILED: MessageRecord = {
  id: 'reply',
  role: 'assistant',
  error: 'Broken',
  contentParts: [
    { type: 'tool-call', state: 'result', toolCallId: 'a', toolName: 'run', args: {}, result: 'done' },
    { type: 'text', text: 'Half' },
  ],
}

let chat: WorkChat
let draw: (element: ReactNode) => void
const showReply = (msg: MessageRecord) => (
  <main>
    <Message id="reply" msg={msg} sessionId={chat.sessionId} buttonGroup="always" />
  </main>
)
// The chat has to be started before anything is drawn, because showReply reads its session id.
beforeEach(async () => {
  await page.viewport(900, 700)
  chat = await startWorkChat([{ id: 'question', role: 'user', contentParts: [{ type: 'text', text: 'Go' }] }, FAILED])
  chat.answer = () => 'All well'
  draw = showOnPage(showReply(FAILED)).draw
})
afterEach(() => chat.end())

/**
 * Without an exact match, "Retry" would also find "Retry from last step" and "Retry whole
 * message".
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()

// "[a result]" in the expected text shows that the tool call was kept. A retry of the whole
// message leaves the new answer alone.
test.each([
  ['"Retry" below the error goes on from there at once', ['Retry'], 'a: [a result] All well'],
  ['from the last step', ['Reply Again', 'Retry from last step'], 'a: [a result] All well'],
  ['as a whole', ['Reply Again', 'Retry whole message'], 'a: All well'],
])('it can be tried again: %s', async (_, buttons, expected) => {
  for (const button of buttons) await press(button)
  // The click is over before the answer is written, so the last message is polled for.
  await expect.poll(async () => (await chat.describe()).at(-1)).toBe(expected)
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

test('nobody reads that a good answer has failed, and Enter keeps it', async () => {
  // The same reply without its error: hasFailed becomes false, which changes the title and moves
  // the first focus to the whole message.
  draw(showReply({ ...FAILED, error: undefined }))
  await press('Reply Again')
  const dialog = page.getByRole('dialog', { name: 'Reply Again' })
  await expect.element(dialog.getByRole('button', { name: 'Retry whole message' })).toHaveFocus()
  await expect.element(dialog.getByText('failed')).not.toBeInTheDocument()
  await userEvent.keyboard('{Enter}')
  await expect.poll(async () => (await chat.describe()).at(-1)).toBe('a: All well')
})

test('on a small screen the menu that led to the question is gone while people answer it', async () => {
  await page.viewport(400, 700)
  await press('More')
  await page.getByRole('dialog').getByRole('button', { name: 'Reply Again' }).click()
  await expect.element(page.getByRole('button', { name: 'Retry whole message' })).toBeVisible()
  // The menu is a dialog here as well, so a count of one shows that it has closed and the question
  // alone is left.
  await expect.poll(() => page.getByRole('dialog').elements()).toHaveLength(1)
})
