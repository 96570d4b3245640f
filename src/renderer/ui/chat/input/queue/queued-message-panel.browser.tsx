/*
 * Drives the message box of a busy chat in a browser and checks what the queue then holds and what
 * the page shows. Before each test the queues and toasts are emptied, and a new application gets a
 * session whose generation lock is never given back. The helpers fill the queue through the
 * engine, read its texts back and find its rows on the page. They share the session id through a
 * module variable, so they work only once the setup has run.
 */
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createMessage, type Message } from '../../../../../shared/session/message'
import { createTestApplication } from '../../../../application/test-application'
import { IDLE_SESSION_LOCK_STATE } from '../../../../core/session/lock-state'
import { enqueueUserMessage } from '../../../../engine/queue/deliver-messages'
import { getQueue, getQueuedMessageText, messageQueueStore, pauseQueue } from '../../../../engine/queue/message-queue'
import { withSessionGenerationLock } from '../../../../engine/sending/session-lock'
import { rendererApplication, setRendererApplication } from '../../../../platform/application'
import { uiStore } from '../../../../platform/ui-state/ui-store'
import { findAccessibilityFaults, showOnPage } from '../../../render/theme/test-page'
import { InputBox } from '../input-box'

let sessionId: string
beforeEach(async () => {
  // The stores belong to their modules and outlive a test, so what the last one left has to be
  // cleared.
  messageQueueStore.setState({ queues: {}, paused: {} })
  uiStore.setState({ toasts: [] })
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
  const settings = { agentMode: { value: 'on', locked: false, lockReason: null } } as const
  sessionId = (await rendererApplication.sessions.createSession({ name: 'Work', messages: [], settings })).id
  // Not awaited, since the setup would then never finish.
  void withSessionGenerationLock(sessionId, () => new Promise(() => {})) // A reply that never ends.
})

/** The message box of a chat in work mode in which a reply is being written. */
function show(appearance = {}) {
  const model = { provider: 'orvenna', modelId: 'gpt-6-luna' }
  // Handed to the box directly, so that it takes the chat for busy whatever the application itself
  // reports.
  const lockState = { ...IDLE_SESSION_LOCK_STATE, anyReplyGenerating: true, generatingReplyCount: 1 }
  const actions = { onSelectModel: () => {}, onSubmit: async () => {} }
  showOnPage(
    <InputBox key={sessionId} sessionId={sessionId} model={model} lockState={lockState} {...actions} />,
    appearance,
  )
}
const queue = (...messages: Message[]) => messages.map(message => enqueueUserMessage(sessionId, message))
const waiting = () => getQueue(sessionId).map(({ message }) => getQueuedMessageText(message))
const items = page.getByTestId('queued-message-item')

test('Enter puts a message into the queue until that is full, and the draft stays then', async () => {
  show()
  const field = page.getByTestId('message-input')
  await expect.element(field).toHaveAttribute('placeholder', 'Type a message, press Enter to queue it')
  await field.fill('first')
  // The second Enter meets an empty field and adds nothing, so "first" is there only once.
  await userEvent.keyboard('{Enter}{Enter}')
  expect(waiting()).toEqual(['first'])
  expect(field.element()).toHaveValue('')

  // With "first" these make 20, which is as many as the queue takes, so the next message is
  // refused with a toast.
  queue(...Array.from({ length: 19 }, (_, index) => createMessage('user', `${index}`)))
  await field.fill('one more')
  await userEvent.keyboard('{Enter}')
  expect(uiStore.getState().toasts.map(({ content }) => content)).toEqual(['Message queue is full'])
  expect(field.element()).toHaveValue('one more')
})

test('a waiting message is changed in its place, and one without a word left is removed', async () => {
  queue(createMessage('user', 'one'), createMessage('user', 'two'))
  show()
  const edit = async (keys: string) => {
    await items.first().getByRole('button', { name: 'Edit' }).click()
    await userEvent.keyboard(keys)
  }
  // Escape drops the edit, so the queue is as before although the text had grown by a line.
  await edit('{End} more{Shift>}{Enter}{/Shift}lines{Escape}')
  expect(waiting()).toEqual(['one', 'two'])
  // No End key this time: the editor opens with the caret behind the text, so the words are added
  // there.
  await edit(' more{Shift>}{Enter}{/Shift}lines{Enter}')
  expect(waiting()).toEqual(['one more\nlines', 'two'])
  // A single space in place of the whole text is nothing after trimming, which removes the
  // message.
  await edit('{Control>}a{/Control} {Enter}')
  expect(waiting()).toEqual(['two'])
})

test('a message with a picture can’t be interjected, and nothing can while the queue is paused', async () => {
  const picture = createMessage('user', 'Look')
  queue(createMessage('user', 'one'), {
    ...picture,
    contentParts: [...picture.contentParts, { type: 'image', storageKey: 'k' }],
  })
  show()
  const steer = page.getByTestId('queued-message-steer')
  await expect.element(steer.first()).toBeEnabled()
  await expect.element(steer.last()).toBeDisabled()
  // The first message could be steered a moment ago, so the pause alone accounts for the change.
  pauseQueue(sessionId, 'error')
  await expect.element(steer.first()).toBeDisabled()
})

test.each([{ colorScheme: 'light' }, { colorScheme: 'dark', dir: 'rtl' }])(
  'nobody is shut out: %j',
  async appearance => {
    queue(createMessage('user', 'one'), createMessage('user', 'two'))
    show(appearance)
    // One row is asked to interject and the other opened for editing, so a single check sees both
    // states.
    await page.getByTestId('queued-message-steer').first().click()
    await items.last().getByRole('button', { name: 'Edit' }).click()
    expect(await findAccessibilityFaults()).toEqual([])
    // A pause swaps the header of the panel. The check is repeated only once its button is
    // visible.
    pauseQueue(sessionId, 'stopped')
    await expect.element(page.getByTestId('queued-message-send-now')).toBeVisible()
    expect(await findAccessibilityFaults()).toEqual([])
  },
)
