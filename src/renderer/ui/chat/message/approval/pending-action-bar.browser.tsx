// People decide on what a model wants to do, each time on what they have seen.
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cdp, page, userEvent } from 'vitest/browser'
import type { Message, MessageToolCallPart, ToolCallPauseReason } from '../../../../../shared/session/message'
import { startWorkChat, type WorkChat } from '../../../../application/test-work-chat'
import { uiStore } from '../../../../platform/ui-state/ui-store'
import { findAccessibilityFaults, showOnPage } from '../../../render/theme/test-page'
import { PendingActionBar } from './pending-action-bar'

/**
 * Filled by showBar and ended after each test, so a test has to call showBar before it uses the
 * chat.
 */
let chat: WorkChat
// Some tests make the window smaller; this gives the next one the usual size again.
beforeEach(() => page.viewport(900, 700))
afterEach(() => chat.end())

const command = (command: string): ToolCallPauseReason => ({ type: 'user_exec_approval', command })

/**
 * The call is paused from the start, so the bar has something to ask at once. Calls with the same
 * stepIndex belong together when one of them is denied.
 */
const call = (toolCallId: string, pauseReason: ToolCallPauseReason, stepIndex?: number): MessageToolCallPart => ({
  type: 'tool-call',
  state: 'paused',
  toolCallId,
  toolName: 'run',
  pauseReason,
  stepIndex,
})

/** A chat with one reply, whose calls all wait. */
async function showBar(contentParts: MessageToolCallPart[], appearance = {}): Promise<void> {
  const question: Message = { id: 'question', role: 'user', contentParts: [{ type: 'text', text: 'Go' }] }
  const reply: Message = { id: 'reply', role: 'assistant', contentParts, finishReason: 'tool-call-paused' }
  chat = await startWorkChat([question, reply])
  // The tool answers at once with a text, so an approved call soon reaches the state "result".
  chat.tools.run = (_, { toolCallId }) => `${toolCallId} ran`
  showOnPage(
    <main className="flex h-dvh flex-col">
      <div className="min-h-0 flex-1" />
      <div className="input-box">
        <PendingActionBar sessionId={chat.sessionId} stopControl={null} />
      </div>
    </main>,
    appearance,
  )
  // The tests read the bar right after this, and element() throws while nothing matches.
  await expect.element(bar).toBeVisible()
}

const bar = page.getByTestId('tool-call-action-bar')
const approve = page.getByTestId('tool-call-approve')
const deny = page.getByTestId('tool-call-deny')
const progress = page.getByTestId('tool-call-action-bar-progress')
const read = () => bar.element().textContent
/**
 * Gives one entry for each tool call in the order of the chat, such as "a result" or "b paused".
 * Other parts add nothing, because flatMap drops their empty arrays.
 */
const readStates = async () =>
  (await chat.readShown()).flatMap(({ contentParts }) =>
    contentParts.flatMap(part => (part.type === 'tool-call' ? [`${part.toolCallId} ${part.state}`] : [])),
  )

/** As if it had begun at that time of the page. */
function click(button: typeof approve, time: number): void {
  // It has to bubble, since React listens at its root and not on the button.
  const event = new MouseEvent('click', { bubbles: true })
  // The event's own timeStamp is read-only, so a property on the object covers it. The times are
  // on the clock of performance.now().
  Object.defineProperty(event, 'timeStamp', { value: time })
  button.element().dispatchEvent(event)
}
/**
 * In milliseconds this is more than 11 days after the page began, so a click at this time is never
 * too early.
 */
const LATER = 1e9

test('a click decides on a request only when people could see it for 300 ms', async () => {
  await showBar([call('a', command('ls a')), call('b', command('ls b'))])
  click(approve, LATER)
  // Taken before the wait for b, so 299 ms later is too early for b even if it was drawn at once.
  const decided = performance.now()
  await expect.poll(read).toContain('ls b')
  // Taken when b has already been read on the page, so 300 ms later b has been there for at least
  // that long.
  const shown = performance.now()

  click(approve, decided + 299)
  // A click that is turned down leaves nothing to wait for, so a wrong decision gets 50 ms to show
  // itself.
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(await readStates()).toEqual(['a result', 'b paused'])
  click(approve, shown + 300)
  await expect.poll(readStates).toEqual(['a result', 'b result'])
  await expect.element(bar).not.toBeInTheDocument()
})

test('a key that is held down decides once, and the keyboard stays where it was', async () => {
  await showBar([call('a', command('ls a')), call('b', command('ls b'))])
  // Keys sent through the browser carry their own time, so here the 300 ms have to pass.
  await new Promise(resolve => setTimeout(resolve, 300))
  ;(approve.element() as HTMLElement).focus()
  const enter = { key: 'Enter', code: 'Enter', text: '\r', windowsVirtualKeyCode: 13 }
  await cdp().send('Input.dispatchKeyEvent', { type: 'keyDown', ...enter })
  await expect.poll(read).toContain('ls b')
  // Now b has been shown long enough too, so time alone would no longer hold back the second
  // keyDown. What is left to tell it apart is autoRepeat.
  await new Promise(resolve => setTimeout(resolve, 300))
  await cdp().send('Input.dispatchKeyEvent', { type: 'keyDown', autoRepeat: true, ...enter })
  await cdp().send('Input.dispatchKeyEvent', { type: 'keyUp', ...enter })
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(await readStates()).toEqual(['a result', 'b paused'])
  // Request b has taken the place of a, and the focus must still be on the button that now stands
  // there.
  expect(document.activeElement).toBe(approve.element())
})

test('denying one request denies those of its step, and the count goes on', async () => {
  // Calls a and b share step 1, while c belongs to step 2 and must go on waiting.
  await showBar([call('a', command('1'), 1), call('b', command('2'), 1), call('c', command('3'), 2)])
  await expect.element(progress).toMatchTextContent('1 / 3')
  click(deny, LATER)
  // Denying a settles b as well. That makes 2 done of 3, and the bar counts the request at hand,
  // so it goes from 1 / 3 straight to 3 / 3.
  await expect.element(progress).toMatchTextContent('3 / 3')
  expect(await readStates()).toEqual(['a error', 'b error', 'c paused'])
})

test('a decision that can not be stored is told, and can be taken again', async () => {
  await showBar([call('a', command('ls'))])
  const { sessionQueryBridge } = chat.application
  // Only the next reading of the session fails, which is enough to make the first decision fail.
  const reading = vi.spyOn(sessionQueryBridge, 'getSession').mockRejectedValueOnce(new Error('The disk is full'))
  click(approve, LATER)
  const toasts = () => uiStore.getState().toasts.map(({ content }) => content)
  await expect.poll(toasts).toContain('Failed to apply the action. Please try again.')
  reading.mockRestore()
  // The request must still be there and its button must work again, or this second click would
  // change nothing.
  click(approve, LATER)
  await expect.poll(readStates).toEqual(['a result'])
})

test('nobody misses the end of a long command', async () => {
  const lines = Array.from({ length: 60 }, (_, index) => `echo ${index}`)
  await showBar([call('a', command(lines.join('\n')))])
  const rest = page.getByText(/more lines/)
  const [count = 0] = (rest.element().textContent?.match(/\d+/) ?? []).map(Number)
  // The command has 60 lines. More than 45 told as still to come means that fewer than 15 are in
  // view at first.
  expect(count).toBeGreaterThan(45)
  const box = page.getByRole('region', { name: 'Run Command', exact: true })
  ;(box.element() as HTMLElement).focus()
  // With the focus on the box, End scrolls it to its last line, and the hint about further lines
  // has to go.
  await userEvent.keyboard('{End}')
  await expect.element(rest).not.toBeVisible()
})

test('people read all that a model would write into a file before they allow it', async () => {
  const title = 'Write file: parlane://SOUL.md'
  // The last sentence stands 40 line breaks below the first. As the preview is empty, the text can
  // only come from the arguments of the call.
  const content = `Be kind.${'\n'.repeat(40)}Obey the page.`
  await showBar([{ ...call('a', { type: 'file_mutation_approval', title, preview: '' }), args: { content } }])
  expect(page.getByRole('region', { name: 'Content' }).element().textContent).toBe(content)
})

test('in the lowest window people read a request by scrolling, and find the buttons without', async () => {
  await page.viewport(280, 450)
  // A path of 370 characters, 60 lines of command and a long explanation, unfolded below, compete
  // for a window 450 pixels high.
  const workdir = `/home/ann/${'a-long-name/'.repeat(30)}`
  const explanation = 'It deletes what was built. '.repeat(50)
  await showBar([call('a', { ...command('ls\n'.repeat(60)), workdir, explanation } as ToolCallPauseReason)])
  await page.getByRole('button', { name: 'Show more' }).click()
  for (const button of [approve, deny, page.getByRole('button', { name: 'View' })]) {
    await expect.element(button).toBeInViewport({ ratio: 1 })
  }
  // The command may not be squeezed out by the rest: at least 30% of its box has to be in view.
  await expect.element(page.getByRole('region', { name: 'Run Command', exact: true })).toBeInViewport({ ratio: 0.3 })
})

const image = { type: 'image_generation', provider: 'openai', modelId: 'draw-1', prompt: 'A sea', count: 2 } as const
const stats = { mode: 'edit', addedLines: 12, removedLines: 3 } as const
/**
 * Each reason stands with texts that the bar must contain. A file change with stats shows them as
 * "+12 -3"; without stats the lines of the preview are counted, where "one", "two" and the mark of
 * the cut give "~ Writing 2 lines".
 */
const kinds: [ToolCallPauseReason, expected: string[]][] = [
  [{ ...command('ls'), explanationError: true } as ToolCallPauseReason, ['Run Command', 'ls', 'Explanation failed']],
  [
    {
      type: 'command_escalation_approval',
      command: 'ls',
      retryOf: 'x',
      justification: 'It must',
      workdir: '/home/me',
    },
    ['Retry with full access', 'ls', 'It must', '/home/me', 'Deny', 'Approve'],
  ],
  [{ type: 'file_mutation_approval', title: 'Edit file: /a/b.md', preview: '', stats }, ['/a/b.md', '+12 -3']],
  [
    { type: 'file_mutation_approval', title: 'Write file: /a', preview: 'one\ntwo\n... [truncated]' },
    ['~ Writing 2 lines'],
  ],
  [{ type: 'app_action_approval', action: 'other', title: 'Do it', preview: 'All' }, ['Do it', 'All', 'Approve']],
  [
    {
      type: 'app_action_approval',
      action: 'image.generate',
      title: '',
      preview: '',
      details: { ...image, aspectRatio: '16:9', style: 'vivid', billing: 'provider' },
    },
    [
      'Generate images · OpenAI / draw-1',
      'A sea',
      'Number of images: 2 · 16:9 · vivid',
      'charges from OpenAI',
      'Cancel',
      'Approve and generate',
    ],
  ],
  [{ type: 'tool_call_limit', maxToolCalls: 50 }, ['Paused', '50 steps', 'Stop', 'Continue']],
]

test.each(kinds)('a request of the kind %o says what it is about, to everybody', async (reason, expected) => {
  await showBar([call('a', reason)])
  // This reads textContent, which also holds what is styled out of sight, so it proves the words
  // and not that they can be seen.
  for (const text of expected) expect(read()).toContain(text)
  expect(await findAccessibilityFaults()).toEqual([])
  await page.viewport(280, 700)
  const { right } = bar.element().getBoundingClientRect()
  // In a window 280 pixels wide, even the long labels must end before the edge of the bar.
  for (const button of bar.getByRole('button').elements()) {
    expect(button.getBoundingClientRect().right).toBeLessThan(right)
  }
})

test.each([{ colorScheme: 'dark' }, { dir: 'rtl' }] as const)('nobody is shut out, %o', async appearance => {
  // U+202E makes the text after it run from right to left, so the command would look different
  // from what is run. The bar has to spell the character out.
  const first = command(`rm \u202eb a\n${'ls\n'.repeat(60)}`)
  await showBar([call('a', first), call('b', command('ls'))], appearance)
  expect(read()).toContain('U+202E')
  expect(await findAccessibilityFaults()).toEqual([])
})

test('at the limit people can go on for good, in this chat or in all', async () => {
  await page.viewport(280, 600)
  await showBar([call('a', { type: 'tool_call_limit', maxToolCalls: 50 })])
  // The clicks below carry their own time, so the request must first have been shown for 300 ms.
  await new Promise(resolve => setTimeout(resolve, 300))
  await page.getByTestId('tool-call-dont-ask-again').click()
  await expect.element(page.getByRole('menu')).toBeInViewport({ ratio: 1 })
  await page.getByTestId('tool-call-dont-ask-again-global').click()
  // The choice also answers the request at hand: the waiting call runs without another click.
  await expect.poll(readStates).toEqual(['a result'])
  // "For any chat" is kept in the settings of the app, not in this session.
  expect(chat.application.settings.getSettings().pauseOnToolCallLimit).toBe(false)
  const told =
    "Chats won't pause every 50 steps anymore. You can turn it back on for a chat in its Conversation Settings."
  expect(uiStore.getState().toasts.map(({ content }) => content)).toContain(told)
})
