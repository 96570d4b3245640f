// A first message that calls for the agent gets no answer until people have chosen how they want it.
import { useQuery } from '@tanstack/react-query'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { createMessage, type Message as MessageRecord } from '../../../../shared/session/message'
import { startWorkChat, type WorkChat } from '../../../application/test-work-chat'
import { submitNewUserMessage } from '../../../engine/sending/send-message'
import { currentModelFactory } from '../../../models/dependencies/create-model'
import { messageInputID } from '../../../platform/ui-state/message-input'
import { uiStore } from '../../../platform/ui-state/ui-store'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { Message } from './message'

/**
 * Has the id that `Reply` looks for, so an answer shows in these tests only if it is written into
 * this same message.
 */
const SUGGESTION: MessageRecord = {
  id: 'reply',
  role: 'assistant',
  finishReason: 'agent-mode-suggested',
  contentParts: [{ type: 'agent-mode-suggestion', reason: 'You want files to be sorted.' }],
}

let chat: WorkChat
// Each test begins with a question and the suggestion that stands in place of its answer, in a
// store of its own.
beforeEach(async () => {
  await page.viewport(900, 700)
  chat = await startWorkChat([
    { id: 'question', role: 'user', contentParts: [{ type: 'text', text: 'Sort my files' }] },
    SUGGESTION,
  ])
  chat.application.settings.updateSettings({ autoGenerateTitle: false }) // The same model would be asked for a name.
  const agentMode = { value: 'auto', locked: false, lockReason: null } as const
  // Starts out undecided and unlocked, so that the `on` or `off` expected later can only come from
  // the click.
  await chat.application.sessions.updateSession(chat.sessionId, ({ settings }) => ({
    settings: { ...settings, agentMode },
  }))
  // Drawn last, because `Reply` reads `chat` while it renders.
  showOnPage(<Reply />)
})
afterEach(() => chat.end())

/**
 * Takes the message from the session query and not from the constant, so that what the engine
 * writes shows on the page. The bare text box has the id of the real message box and stands in as
 * the target for the focus.
 */
function Reply() {
  const { data } = useQuery(chat.application.sessionQueryBridge.queries.session(chat.sessionId))
  const reply = data?.messages.find(({ id }) => id === 'reply')
  return (
    <main>
      {reply && <Message id="reply" msg={reply} sessionId={chat.sessionId} />}
      <textarea id={messageInputID} aria-label="Message" />
    </main>
  )
}

// Only Work Mode locks the choice, with `message_sent` as the reason; Chat Mode leaves it open to
// change.
test.each([
  ['Use Work Mode', { value: 'on', locked: true, lockReason: 'message_sent' }],
  ['Continue in Chat Mode', { value: 'off', locked: false, lockReason: null }],
])('"%s" has the answer written in its place, once, in that mode', async (button, agentMode) => {
  // Repeats the last thing the model was asked: `u: Sort my files` comes back as `Heard u: Sort my
  // files`.
  const answer = vi.fn((asked: string[]) => `Heard ${asked.at(-1)}`)
  chat.answer = answer
  // Would suggest the agent once more if it were asked. That it is never called shows that a
  // choice settles the matter for this message.
  const suggest = vi.fn(async () => ({ contentParts: [{ type: 'text', text: '{"suggest": true}' }] }))
  Object.assign(await currentModelFactory.createModel({}), { chat: suggest })
  await expect.element(page.getByText('You want files to be sorted.')).toBeVisible()
  // Spied on only after the setup has made its own writes, so the first recorded result belongs to
  // the click.
  const writes = vi.spyOn(chat.application.sessionWrites, 'update')
  // Native clicks on the element run one right after the other, with no wait in which the button
  // could be drawn as loading. Two clicks must still give one answer.
  const element = page.getByRole('button', { name: button }).element() as HTMLElement
  element.click()
  element.click()
  await expect.element(page.getByRole('textbox', { name: 'Message' })).toHaveFocus() // People write on.
  await expect.element(page.getByText('Heard u: Sort my files')).toBeVisible()
  // The whole chat is compared, so a suggestion left behind or a second answer would fail here.
  await expect.poll(chat.describe).toEqual(['u: Sort my files', 'a: Heard u: Sort my files'])
  const session = await chat.application.sessionQueryBridge.getSession(chat.sessionId)
  expect(session?.settings?.agentMode).toEqual(agentMode)
  expect(answer).toHaveBeenCalledOnce()
  expect(suggest).not.toHaveBeenCalled()
  // Whoever closes the program right after the click finds the choice, and the reply that was begun with it.
  const first = await writes.mock.results[0]?.value
  // The first write must hold both the mode and the empty, generating reply. The `{}` accepts any
  // question, but the list must have exactly two messages.
  expect(first.session).toMatchObject({
    settings: { agentMode },
    messages: [{}, { generating: true, contentParts: [] }],
  })
})

test('in the smallest window people can read both choices', async () => {
  await page.viewport(280, 600)
  for (const choice of ['Continue in Chat Mode', 'Use Work Mode']) {
    const label = page.getByText(choice, { exact: true })
    await expect.element(label).toBeVisible()
    // A label that is cut off still counts as visible; its content is then wider than its box,
    // which this comparison catches.
    expect(label.element().scrollWidth).toBeLessThanOrEqual(label.element().clientWidth)
  }
})

// The suggestion must stay as it was, even after the other reply has ended.
test('while another reply is being written people are told to wait, and nothing begins by itself', async () => {
  // The promise runs its function at once, so `end` is the real resolver before anything can call
  // it.
  let end = () => {}
  const ended = new Promise<void>(resolve => {
    end = resolve
  })
  chat.answer = () => ended.then(() => 'Done')
  // Not awaited here, because the answer is held back until `end()` is called further down.
  const running = submitNewUserMessage(chat.sessionId, {
    newUserMsg: createMessage('user', 'A joke, please'),
    needGenerating: true,
  })
  // The click must come while the other reply is open, so the test first waits for it to show up
  // as unfinished.
  await expect.poll(chat.describe).toContain('a: …')
  await page.getByRole('button', { name: 'Use Work Mode' }).click()
  const toasts = () => uiStore.getState().toasts.map(({ content }) => content)
  await expect.poll(toasts).toContain('Wait for the current replies to finish')
  // The check for accessibility runs at a narrow width, with the choices and the reply in progress
  // on the page.
  await page.viewport(280, 700)
  expect(await findAccessibilityFaults()).toEqual([])
  end()
  await running
  // The suggestion is the second message, after the question. It is read once the running reply is
  // complete, so a choice that had merely been queued would show here.
  expect((await chat.readShown())[1]).toMatchObject(SUGGESTION)
})
