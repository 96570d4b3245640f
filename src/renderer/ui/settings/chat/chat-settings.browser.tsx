/*
 * Tests the settings dialog of one chat from opening to what ends up stored. Each test makes a
 * chat, opens the dialog with `openDialog`, works its fields and then reads the chat again by its
 * id. Several tests change the stored chat while the dialog is open, or let the first write fail,
 * because the dialog stores only the edits and does so after it has closed. For that reason stored
 * values are mostly polled, while the promise from `openDialog` gives the answer of the dialog
 * itself.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createMessage, type Message } from '../../../../shared/session/message'
import type { Session } from '../../../../shared/session/session'
import { createTestApplication } from '../../../application/test-application'
import { startThread } from '../../../core/session/threads'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { storage } from '../../../platform/storage'
import { uiStore } from '../../../platform/ui-state/ui-store'
import { openDialog } from '../../render/components/dialogs/dialogs'
import { registerSharedDialogs } from '../../render/components/dialogs/register-shared-dialogs'
import { drawPictureFile, findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { registerChatSettings } from './register-chat-settings'

// Dialogs are opened by name, so both registrations have to run before the first `openDialog`. The
// shared ones are needed for the question about discarding changes.
registerChatSettings()
registerSharedDialogs()

beforeEach(async () => {
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
  // The dialogs open over an empty page; waiting for its main element makes sure that drawing has
  // finished before a test opens one.
  showOnPage(<main />)
  await expect.element(page.getByRole('main')).toBeInTheDocument()
})

const dialog = page.getByRole('dialog')
const field = (name: string) => dialog.getByRole('textbox', { name })
/**
 * The name has to match exactly, so that a button whose name merely contains the word is not
 * clicked.
 */
const click = (name: string) => dialog.getByRole('button', { name, exact: true }).click()
const read = (id: string) => rendererApplication.sessions.getSession(id)

/**
 * Makes a stored chat with a known name. The tests hand the returned object to the dialog, and it
 * stays as it was even when the stored chat moves on.
 */
function createChat(settings: Session['settings'] = {}, ...messages: Message[]): Promise<Session> {
  return rendererApplication.sessions.createSession({ name: 'Untitled', messages, settings })
}

test('only what was changed in the dialog is stored: all that came meanwhile stays', async () => {
  const [instructions, question] = [createMessage('system', 'Be kind.'), createMessage('user', 'Hello')]
  const session = await createChat({ temperature: 0.5 }, instructions, question)
  const { id } = session
  const closed = openDialog('session-settings', { session })
  await field('Temperature').fill('1')
  // The spaces around the text are there to be trimmed; the last check expects `Be brief.` without
  // them.
  await field('Instruction (System Prompt)').fill(' Be brief. ')
  expect(await findAccessibilityFaults()).toEqual([])

  // From here the stored chat changes behind the open dialog: a reply, a summary, a new name, a
  // star and the agent mode. The dialog still holds the old chat, so writing that back whole would
  // lose all of these.
  const reply = createMessage('assistant', 'Good morning')
  const summary = { ...createMessage('assistant', 'They greet.'), isSummary: true }
  const compactionPoints = [{ summaryMessageId: summary.id, boundaryMessageId: reply.id, createdAt: 1 }]
  const agentMode = { value: 'on', locked: true, lockReason: 'file_upload' } as const
  await rendererApplication.sessions.updateSessionWithMessages(id, latest => ({
    ...latest,
    name: 'A greeting',
    starred: true,
    settings: { ...latest.settings, agentMode },
    messages: [...latest.messages, reply, summary],
    compactionPoints,
  }))
  await click('Save')
  await closed
  // Polled because Save closes the dialog first and does not wait for the write.
  await expect.poll(async () => (await read(id))?.settings?.temperature).toBe(1)
  const stored = await read(id)
  expect(stored).toMatchObject({ name: 'A greeting', starred: true, settings: { agentMode }, compactionPoints })
  // Same messages in the same order: the instructions were changed in place, not removed and added
  // again.
  expect(stored?.messages.map(message => message.id)).toEqual([instructions.id, question.id, reply.id, summary.id])
  expect(stored?.messages[0]?.contentParts).toEqual([{ type: 'text', text: 'Be brief.' }])
})

test('instructions change in the thread that was on screen', async () => {
  const session = await createChat({}, createMessage('system', 'Be kind.'), createMessage('user', 'Hello'))
  const closed = openDialog('session-settings', { session })
  await field('Instruction (System Prompt)').fill('')
  // Starting a thread puts the messages on screen into `threads` and begins the new one with the
  // same instructions. Clearing must reach the old thread, which keeps only `Hello`, and leave `Be
  // kind.` in the new one.
  await rendererApplication.sessions.updateSessionWithMessages(session.id, startThread)
  await click('Save')
  await closed
  const texts = (messages: Message[] = []) => messages.flatMap(({ contentParts }) => contentParts)
  await expect
    .poll(async () => texts((await read(session.id))?.threads?.[0]?.messages))
    .toEqual([{ type: 'text', text: 'Hello' }])
  expect(texts((await read(session.id))?.messages)).toEqual([{ type: 'text', text: 'Be kind.' }])
})

test('a reset leaves the chat its model and what the agent may do; closing leaves everything', async () => {
  // These three fields survive a reset, while temperature, stream and maxTokens are given below in
  // order to be cleared.
  const kept = { provider: 'orvenna', modelId: 'gpt', workingDirectories: ['/home'] }
  const session = await createChat({ ...kept, temperature: 1, stream: false, maxTokens: 5 })
  const left = openDialog('session-settings', { session })
  await click('Reset')
  await field('Name').fill('Not this')
  // More than one button in the dialog can carry this name, so the last is taken.
  await dialog.getByRole('button', { name: 'Close' }).last().click()
  expect(await left).toBeUndefined()
  expect(await read(session.id)).toEqual(session)

  await expect.element(dialog).not.toBeInTheDocument()
  const saved = openDialog('session-settings', { session })
  await expect.element(field('Name')).toHaveValue('Untitled')
  // A name of nothing but spaces is empty once trimmed, so saving leaves the old name, as the last
  // line checks.
  await field('Name').fill('  ')
  await click('Reset')
  await click('Save')
  await saved
  // `toEqual` passes over keys whose value is undefined, so it does not matter whether a cleared
  // field is gone or still there without a value.
  await expect.poll(async () => (await read(session.id))?.settings).toEqual(kept)
  expect((await read(session.id))?.name).toBe('Untitled')
})

test('what was typed for one chat is not there when another one is opened at once', async () => {
  const [one, other] = [await createChat(), { ...(await createChat()), name: 'Other' }]
  void openDialog('session-settings', { session: one })
  await field('Name').fill('Trip')
  // Escape closes at once here, since only changed instructions lead to a question. The next
  // dialog opens without waiting for the first to be gone, which is when old field contents could
  // show up.
  await userEvent.keyboard('{Escape}')
  void openDialog('session-settings', { session: other })
  await expect.element(field('Name')).toHaveValue('Other')
})

test('instructions that were written are not lost to one press of a key', async () => {
  const session = await createChat()
  const closed = openDialog('session-settings', { session })
  await field('Instruction (System Prompt)').fill('Know the trains.')
  // The first attempt to close is answered with Continue Editing, and the text must still be
  // there. The second is answered with Discard Changes, which resolves to undefined and leaves the
  // stored chat alone.
  await userEvent.keyboard('{Escape}')
  await click('Continue Editing')
  await expect.element(field('Instruction (System Prompt)')).toHaveValue('Know the trains.')
  await dialog.getByRole('button', { name: 'Close' }).last().click()
  await click('Discard Changes')
  expect(await closed).toBeUndefined()
  expect(await read(session.id)).toEqual(session)
})

test('a chat that is not stored yet is handed back', async () => {
  const agentMode = { value: 'off', locked: false, lockReason: null } as const
  const session: Session = { id: 'new', name: 'New', messages: [], settings: { agentMode } }
  // With `disableAutoSave` the edited chat comes back only as the answer; the last line checks
  // that nothing was stored under its id.
  const answer = openDialog('session-settings', { session, disableAutoSave: true })
  await field('Name').fill('Trip')
  await field('Instruction (System Prompt)').fill('Know the trains.')
  await click('Save')
  const messages = [{ role: 'system', contentParts: [{ type: 'text', text: 'Know the trains.' }] }]
  expect(await answer).toMatchObject({ id: 'new', name: 'Trip', messages })
  expect(await read('new')).toBeNull()
})

test('what could not be stored can be tried again', async () => {
  const session = await createChat()
  const { sessions } = rendererApplication
  // Only the first write is rejected. The retry from the toast goes to the real method again and
  // must carry the same edits.
  vi.spyOn(sessions, 'updateSessionWithMessages').mockRejectedValueOnce(new Error('Disk full'))
  void openDialog('session-settings', { session })
  await field('Name').fill('Trip')
  await click('Save')
  await expect.poll(() => uiStore.getState().toasts.at(-1)?.content).toBe('Your changes could not be saved.')
  uiStore.getState().toasts.at(-1)?.action?.onClick?.()
  await expect.poll(async () => (await read(session.id))?.name).toBe('Trip')
})

// Each row gives a name for the title, the position of the file input on the page, the tag within
// the storage key, and a way to read the key from a chat.
test.each([
  ['the assistant', 0, 'assistant-avatar', (chat?: Session | null) => chat?.assistantAvatarKey],
  ['the background', 1, 'session-bg', (chat?: Session | null) => keyOf(chat?.backgroundImage)],
] as const)('%s gets the picture that people pick, and loses it with one click', async (_, place, tag, getKey) => {
  vi.spyOn(storage, 'setBlob').mockResolvedValue()
  vi.spyOn(storage, 'getBlob').mockResolvedValue('iVBORw==')
  const { id } = await createChat()
  // Reads the chat anew for each round, so the second dialog opens with the picture that the first
  // one stored.
  const edit = async (change: () => Promise<unknown>) => {
    const session = (await read(id)) as Session
    const closed = openDialog('session-settings', { session })
    await change()
    await click('Save')
    await closed
  }
  await edit(async () => {
    // A script cannot build the file list of an input directly, but a `DataTransfer` offers one.
    // Assigning it fires no event, so the change event is sent by hand below.
    const files = new DataTransfer()
    files.items.add(await drawPictureFile())
    // Both file inputs are looked up in the document by position, so the dialog must have been
    // drawn first.
    await expect.element(dialog.getByRole('button', { name: 'Edit Avatars' })).toBeVisible()
    const input = document.querySelectorAll('[type=file]')[place] as HTMLInputElement
    input.files = files.files
    input.dispatchEvent(new Event('change', { bubbles: true }))
    // The remove button appears once the pick has given a key. Saving earlier would find Save
    // disabled or store nothing.
    await expect.element(dialog.getByRole('button', { name: 'Remove' })).toBeVisible()
  })
  await expect.poll(async () => getKey(await read(id))).toMatch(`picture:${tag}:${id}:`)
  await edit(() => click('Remove'))
  await expect.poll(async () => getKey(await read(id))).toBeUndefined()
})

/**
 * Backgrounds can have other kinds of source, and those count as no key. The rows above may use
 * this constant before it is defined because they call it only when the tests run, after the whole
 * module has loaded.
 */
const keyOf = (source: Session['backgroundImage']) => (source?.type === 'storage-key' ? source.storageKey : undefined)
