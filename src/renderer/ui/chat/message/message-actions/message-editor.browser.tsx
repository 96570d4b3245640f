/*
 * Runs the message editor in a real browser against a test application, from editMessage to what
 * is stored in the end. Each test opens a message made for it, works the dialog with keys and
 * clicks, and reads the message back from the store. Several change or delete the message while
 * the editor is open, because the edit must be applied to what is stored by then and not to what
 * was shown at first.
 */
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createMessage, type Message, type MessageContentPart } from '../../../../../shared/session/message'
import { createTestApplication } from '../../../../application/test-application'
import { findMessage } from '../../../../core/session/lookup'
import type { SessionMode } from '../../../../engine/actions/session-mode'
import { rendererApplication, setRendererApplication } from '../../../../platform/application'
import { uiStore } from '../../../../platform/ui-state/ui-store'
import { registerSharedDialogs } from '../../../render/components/dialogs/register-shared-dialogs'
import { findAccessibilityFaults, showOnPage } from '../../../render/theme/test-page'
import { editMessage } from './edit-message'

registerSharedDialogs()

const text = (value: string): MessageContentPart => ({ type: 'text', text: value })
const call: MessageContentPart = { type: 'tool-call', state: 'call', toolCallId: 'c', toolName: 'web_search' }
const picture: MessageContentPart = { type: 'image', storageKey: 'picture:sea' }

/**
 * Set by open and read by the functions it returns, so a reader from an earlier open looks into
 * the newest session. Use it up before opening again.
 */
let sessionId: string

beforeEach(async () => {
  await page.viewport(1000, 700)
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
  showOnPage(<main />)
  await expect.element(page.getByRole('main')).toBeInTheDocument()
})

const dialog = page.getByRole('dialog')
const fields = dialog.getByRole('textbox')
const click = (name: string) => dialog.getByRole('button', { name, exact: true }).click()
/**
 * The text of the focused field and the caret's place in it, which together tell which field has
 * the focus.
 */
const caret = () => {
  const field = document.activeElement as HTMLTextAreaElement
  return [field.value, field.selectionStart]
}

async function open(role: Message['role'], contentParts: MessageContentPart[], mode: SessionMode = 'chat') {
  const message = { ...createMessage(role), contentParts }
  const session = await rendererApplication.sessions.createSession({ name: 'Sea', messages: [message] })
  sessionId = session.id
  // Not awaited: it waits for the dialog to close, and the test has yet to type into it.
  void editMessage(sessionId, message, mode)
  await expect.element(fields.first()).toBeVisible()
  // Reads the store afresh on each call, so it can be polled until a save has arrived.
  return async () => {
    const stored = await rendererApplication.sessions.getSession(sessionId)
    return stored && findMessage(stored, message.id)
  }
}

test('each text has a field, the caret walks through them, and what a tool brought meanwhile stays', async () => {
  const read = await open('assistant', [text('First'), call, text('Last')])
  await expect.poll(caret).toEqual(['First', 5])
  expect(await findAccessibilityFaults()).toEqual([])
  // The caret stands after "First", at 5, so one step right leaves the field for the start of
  // "Last". Backspace at that start goes back and deletes nothing.
  await userEvent.keyboard('{ArrowRight}')
  expect(caret()).toEqual(['Last', 0])
  await userEvent.keyboard('{Backspace}')
  expect(caret()).toEqual(['First', 5])
  await userEvent.keyboard('!{ArrowDown}')
  expect(caret()).toEqual(['Last', 0])

  // The tool call gets its result while the editor is open. The save has to keep it, although the
  // editor was opened with the bare call.
  const result = { ...call, state: 'result' as const, result: 'Found' }
  const { id = '' } = (await read()) ?? {}
  await rendererApplication.sessions.updateMessage(sessionId, id, ({ contentParts }) => ({
    contentParts: contentParts.with(1, result),
  }))
  // Ctrl and Enter save. Only "First!" differs from what was shown, so it is the one text written.
  await userEvent.keyboard('{Control>}{Enter}{/Control}')
  await expect.poll(async () => (await read())?.contentParts).toEqual([text('First!'), result, text('Last')])
})

test('of an agent only the last text changes; a picture can get a text, and another speaker', async () => {
  const readReply = await open('assistant', [text('First'), call, text('Last')], 'work')
  // In work mode the editor offers the last text alone, and "First" must come out as it was.
  expect(await fields.elements()).toHaveLength(1)
  await fields.fill('End')
  await click('Save')
  await expect.poll(async () => (await readReply())?.contentParts).toEqual([text('First'), call, text('End')])
  await expect.element(dialog).not.toBeInTheDocument()

  const readPicture = await open('user', [picture])
  await click('User')
  // Escape may close only the role menu. If it closed the dialog as well, the next click would
  // find no button.
  await userEvent.keyboard('{Escape}')
  await click('User')
  await page.getByRole('menuitem', { name: 'Assistant' }).click()
  await fields.fill('The sea')
  await click('Save')
  // A message without text still gets one empty field, and what is typed there is added after the
  // picture.
  await expect.poll(readPicture).toMatchObject({ role: 'assistant', contentParts: [picture, text('The sea')] })
})

test('a long text that comes into an edit at once may be of others', async () => {
  const read = await open('user', [text('Hello')])
  // Fills in 500 characters as one change, as a paste would, and not letter by letter.
  await fields.fill('x'.repeat(500))
  await click('Save')
  await expect.poll(read).toMatchObject({ isToldByOthers: true })
})

test('what was deleted meanwhile is not saved, and says so', async () => {
  const read = await open('user', [text('Hello')])
  await fields.fill('Bye')
  // Deleted behind the open editor, so the save finds no message, closes the dialog and leaves a
  // notice.
  await rendererApplication.sessions.removeMessage(sessionId, (await read())?.id ?? '')
  await click('Save')
  await expect.element(dialog).not.toBeInTheDocument()
  expect(uiStore.getState().toasts.at(-1)?.content).toBe('This message has been deleted')
  expect(await read()).toBeUndefined()
})
