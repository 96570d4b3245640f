/*
 * Draws messages in a real browser and checks what people can see, open and reach there. Each test
 * starts with a new application, builds records with reply and puts them on the page with
 * showMessages. Several checks need real layout, such as the place of a row, the height of a
 * bubble or the width of the page. As parts appear late, tests first wait for something visible
 * before they measure.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { Message as MessageRecord } from '../../../../shared/session/message'
import type { Settings } from '../../../../shared/settings/settings'
import { createTestApplication } from '../../../application/test-application'
import { IDLE_SESSION_LOCK_STATE } from '../../../core/session/lock-state'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { registerSettingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { BlockCodeCollapsedStateProvider } from '../../render/markdown/code/collapsed-state'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { Message, type MessageProps } from './message'

// The size is set again each time, because a test may change it.
beforeEach(async () => {
  await page.viewport(900, 700)
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
})

const text = (value: string) => ({ type: 'text' as const, text: value })
/**
 * Each record gets its own id, which also serves as the key of its row. Spread an existing record
 * instead of calling this again if it has to stay the same message.
 */
const reply = (changes: Partial<MessageRecord>): MessageRecord => ({
  id: crypto.randomUUID(),
  role: 'assistant',
  contentParts: [],
  ...changes,
})

/**
 * Besides what showOnPage gives, view is returned, so that a test can draw the same page again
 * with other messages.
 */
function showMessages(
  messages: MessageRecord[],
  properties: Partial<MessageProps> = {},
  appearance: Parameters<typeof showOnPage>[1] = {},
) {
  const view = (messages: MessageRecord[]) => (
    <BlockCodeCollapsedStateProvider>
      <main>
        {messages.map(msg => (
          <Message key={msg.id} id={msg.id} msg={msg} sessionId="chat" {...properties} />
        ))}
      </main>
    </BlockCodeCollapsedStateProvider>
  )
  return { ...showOnPage(view(messages), appearance), view }
}

/**
 * One part of each sort: a thought, a finished call and the answer. Slices of it give replies with
 * fewer parts.
 */
const steps: MessageRecord['contentParts'] = [
  { type: 'reasoning', text: 'Hidden thoughts', duration: 3000 },
  { type: 'tool-call', state: 'result', toolCallId: '1', toolName: 'search' },
  text('The answer'),
]

test('the steps of a finished reply can be folded, and an agent shows its answer alone', async () => {
  // 12,300 milliseconds are what the button later calls 12.3s.
  const finished = reply({ contentParts: steps, generationDuration: 12_300 })
  showMessages([finished], { sessionMode: 'work' })
  await expect.element(page.getByText('The answer')).toBeVisible()
  // The call is absent from the page and not merely hidden until the button is clicked.
  await expect.element(page.getByText('search')).not.toBeInTheDocument()
  await page.getByRole('button', { name: 'Worked for 12.3s' }).click()
  await expect.element(page.getByText('search')).toBeVisible()
  await page.getByRole('button', { name: 'Deeply thought' }).click()
  await expect.element(page.getByText('Hidden thoughts')).toBeVisible()
})

test('what people read in a step stays open when the reply ends, and when its row comes back', async () => {
  const running = reply({ contentParts: steps, generating: true })
  const { draw, view } = showMessages([running], { sessionMode: 'work' })
  const thoughts = page.getByText('Hidden thoughts')
  await page.getByRole('button', { name: 'Deeply thought' }).click()
  await expect.element(thoughts).toBeVisible()
  const getPlace = () => thoughts.element().getBoundingClientRect().top
  // Taken while the reply runs, to compare with the place after its end: what people are reading
  // must not jump.
  const place = getPlace()
  // The same id in a new object, so this is the same row whose reply has ended.
  draw(view([{ ...running, generating: false }]))
  // No generationDuration is given here; the expected 3.0s matches the 3000 milliseconds of the
  // thought.
  await expect.element(page.getByRole('button', { name: 'Worked for 3.0s' })).toBeVisible()
  await expect.element(thoughts).toBeVisible()
  expect(getPlace()).toBe(place)
  // The row leaves the page completely, so what was open has to be remembered outside it for the
  // next check to pass.
  draw(view([]))
  await expect.element(thoughts).not.toBeInTheDocument()
  draw(view([{ ...running, generating: false }]))
  await expect.element(thoughts).toBeVisible()
})

test('calls that wait for the user stay in sight, also in a chat that folds its steps', async () => {
  // A paused call has no result yet and depends on people to go on, so folding it away would leave
  // the reply stuck out of sight.
  const wait = (toolCallId: string, toolName: string) =>
    ({ type: 'tool-call', state: 'paused', toolCallId, toolName }) as const
  showMessages([reply({ contentParts: [...steps, wait('2', 'first'), wait('3', 'second')] })], { sessionMode: 'work' })
  await expect.element(page.getByText('first')).toBeVisible()
  await expect.element(page.getByText('second')).toBeVisible()
})

test('a reply that was cut at its length leads to the setting of that', async () => {
  showMessages([reply({ contentParts: [text('Once upon a')], finishReason: 'length' })])
  await expect.element(page.getByRole('button', { name: 'Conversation Settings' })).toBeVisible()
})

test('a reply of nothing but steps begins with the first of them', async () => {
  // Only the call is left, without thought or answer.
  showMessages([reply({ contentParts: steps.slice(1, 2) })])
  const content = page.getByTestId('message-content')
  await expect.element(content.getByRole('list')).toBeVisible()
  // A single child shows that no empty element stands before the list of steps.
  expect(content.element().childElementCount).toBe(1)
})

test('a long system prompt is one line until it is unfolded', async () => {
  // Pairs of a letter and a space, without the last space: 200 gives 199 characters and 202 gives
  // 201.
  const prompt = (length: number) => reply({ role: 'system', contentParts: [text('a '.repeat(length / 2).trimEnd())] })
  // Both prompts are longer than the threshold of 150, yet only the one with 201 characters is
  // expected to fold.
  showMessages([prompt(200), prompt(202)], { collapseThreshold: 150 })
  const [short, long] = [page.getByRole('article').first(), page.getByRole('article').last()]
  await expect.element(long.getByRole('button', { name: 'Expand' })).toBeVisible()
  await expect.element(short.getByRole('button', { name: 'Expand' })).not.toBeInTheDocument()
  // Opened and closed again, to see that the button changes its name both ways.
  await long.getByRole('button', { name: 'Expand' }).click()
  await long.getByRole('button', { name: 'Collapse' }).click()
  await expect.element(long.getByRole('button', { name: 'Expand' })).toBeVisible()
})

// The last column is the settings page behind the link in the explanation; undefined means that no
// link is tried. The row with placeholders checks that the model's name has been filled in.
test.each<[string, Partial<MessageRecord>, RegExp, string | undefined]>([
  ['a wrong key', { error: 'API Error: x', errorExtra: { httpStatusCode: 401 } }, /Unauthorized \(401\)/, undefined],
  [
    'a failure of the service',
    { error: 'API Error: x', aiProvider: 'orvenna' },
    /Connection to ORVENNA failed/,
    '/provider/orvenna',
  ],
  ['a failure of nobody knows whom', { error: 'API Error: x' }, /Connection to AI Provider failed/, '/provider'],
  ['an unreadable picture', { error: 'OCR Error', errorCode: 10006 }, /OCR processing failed/, '/default-models'],
  [
    'a service error with placeholders',
    { error: 'x', errorCode: 20014, model: 'Luna' },
    /enabled for Model Luna\. .* in Settings$/,
    undefined,
  ],
])('%s is explained, and its link leads to the settings that help', async (_, failure, explanation, path) => {
  // Stands in for the real navigation, so that the path can be checked without leaving the page.
  const open = vi.fn()
  registerSettingsNavigation(open)
  showMessages([reply(failure)])
  await expect.element(page.getByText(explanation)).toBeVisible()
  if (path) {
    // The pattern is in lower case on purpose for the link inside the sentence; a button named
    // "Settings" would not match it.
    await page
      .getByRole('alert')
      .getByRole('button', { name: /settings/ })
      .click()
    expect(open).toHaveBeenCalledWith(path)
  }
})

test('a text of megabytes stays whole and is laid out in pieces, also without Markdown', async () => {
  rendererApplication.settings.updateSettings({ enableMarkdownRendering: false })
  // Each line has 26 UTF-16 units, as the balloon takes two, so 40,000 lines make 1,040,000.
  const long = 'Some plain words, and 🎈.\n'.repeat(40_000)
  showMessages([reply({ contentParts: [text(long)] })])
  const content = page.getByTestId('message-content')
  await expect.element(content).toBeVisible()
  // The pieces together must give exactly the text that was put in, with nothing lost or added
  // where it is divided.
  expect(content.element().textContent).toBe(long)
  // The browser lays out a text as a whole.
  const texts = document.createTreeWalker(content.element(), NodeFilter.SHOW_TEXT)
  // With fewer than 20,000 units in each text node, the whole needs at least 53 of them.
  while (texts.nextNode()) expect(texts.currentNode.nodeValue?.length).toBeLessThan(20_000)
})

test('what a model has read in a picture opens as a whole', async () => {
  // A line break and a trailing space are part of the text, so the comparison below also notices
  // trimming.
  const ocrResult = `A sign\n${'with many words '.repeat(50)}`
  showMessages([reply({ role: 'user', contentParts: [{ type: 'image', storageKey: '', ocrResult }] })])
  await page.getByRole('button', { name: 'Click to view full text' }).click()
  const dialog = page.getByRole('dialog', { name: 'OCR Text Content' })
  await expect.element(dialog.getByRole('region')).toBeVisible()
  expect(dialog.getByRole('region').element().textContent).toBe(ocrResult)
})

test('pictures that follow each other stand side by side', async () => {
  // The picture is held in its own URL, so nothing has to be fetched.
  const picture = {
    type: 'image' as const,
    storageKey: '',
    url: 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7',
  }
  showMessages([reply({ role: 'user', contentParts: [text('Look'), picture, picture, text('and'), picture] })])
  const tops = () => [...document.querySelectorAll('figure')].map(figure => figure.getBoundingClientRect().top)
  // The figures may appear after the first render, so their number is awaited before the places
  // are compared.
  await expect.poll(() => tops().length).toBe(3)
  const [first, second, third = 0] = tops()
  // An equal top edge means the same row. The third picture has words before it and must therefore
  // stand lower.
  expect(second).toBe(first)
  expect(third).toBeGreaterThan(second ?? 0)
})

test('files that were sent without a word stand there without an empty bubble', async () => {
  const files = [{ id: 'notes', name: 'notes.md', fileType: 'text/markdown' }]
  // The same files twice, first without and then with a text, so that only the second message may
  // show a bubble.
  showMessages([reply({ role: 'user', files }), reply({ role: 'user', files, contentParts: [text('Read this')] })])
  await expect.element(page.getByText('notes.md').nth(1)).toBeVisible()
  const bubbles = [...document.querySelectorAll<HTMLElement>('.message-body')]
  // A bubble without height takes no room and is passed over, so an element may exist as long as
  // nobody sees it.
  expect(bubbles.filter(bubble => bubble.offsetHeight > 0).map(bubble => bubble.textContent)).toEqual(['Read this'])
})

test('the buttons of a message come with the pointer or the keyboard, and wait for running replies', async () => {
  // One reply is counted as running although both messages shown are finished: the lock comes from
  // the session and not from the message.
  const sessionLocks = { ...IDLE_SESSION_LOCK_STATE, generatingReplyCount: 1 }
  showMessages([reply({ contentParts: [text('One')] }), reply({ contentParts: [text('Two')] })], { sessionLocks })
  const bars = page.getByTestId('message-action-bar')
  // Read from the computed style, because a bar that is hidden by opacity is still in the page and
  // can take the focus.
  const opacity = (index: number) => getComputedStyle(bars.nth(index).element()).opacity
  await page.getByText('Two').hover()
  await expect.poll(() => [opacity(0), opacity(1)]).toEqual(['0', '1'])
  // The pointer stays on the second message, so the first bar can only have appeared because the
  // focus went into it.
  await userEvent.keyboard('{Tab}')
  await expect.poll(() => opacity(0)).toBe('1')
  expect(document.activeElement?.getAttribute('aria-label')).toBe('Edit')
  await expect
    .element(page.getByRole('button', { name: 'Wait for the current replies to finish' }).first())
    .toBeDisabled()
})

/**
 * A collection for the check of accessibility. The response body has five line breaks and so
 * splits into six lines, more than the three shown at first; this brings in the fold button too.
 */
const everyKind = [
  reply({ role: 'system', contentParts: [text('Be kind')] }),
  reply({ role: 'user', contentParts: [text('Look at [this](https://x.org) `code`\n\n```ts\nconst a = 1\n```')] }),
  reply({
    contentParts: steps,
    model: 'Luna',
    finishReason: 'length',
    usage: { totalTokens: 5 } as MessageRecord['usage'],
  }),
  reply({ error: 'API Error: x', errorExtra: { responseBody: 'a long text\n'.repeat(5), requestId: '1' } }),
  reply({ generating: true, status: [{ type: 'retrying', attempt: 1, maxAttempts: 3 }] }),
  reply({ generating: true, status: [{ type: 'preparing_tool_call', progress: { kind: 'size_kb', value: 3 } }] }),
]

// Four runs instead of every combination: each layout is seen light and dark, wide and narrow, and
// the narrow ones also run from right to left.
test.each<[Settings['messageLayout'], NonNullable<Parameters<typeof showOnPage>[1]>, number]>([
  ['bubble', { colorScheme: 'light' }, 900],
  ['bubble', { colorScheme: 'dark', dir: 'rtl' }, 320],
  ['left', { colorScheme: 'dark' }, 900],
  ['left', { colorScheme: 'light', dir: 'rtl' }, 320],
])('every kind of message can be read by everybody (%s, %o, %i wide)', async (messageLayout, appearance, width) => {
  await page.viewport(width, 900)
  rendererApplication.settings.updateSettings({ messageLayout })
  // The buttons are always shown here, so that they are part of the check without a pointer over
  // them.
  showMessages(everyKind, { buttonGroup: 'always' }, appearance)
  // The two running replies stand last. Waiting for their texts makes sure that the page is
  // complete before it is examined.
  await expect.element(page.getByText('Preparing tool call · 3.0 KB')).toBeInTheDocument()
  await expect.element(page.getByText('Retrying 1/3')).toBeInTheDocument()
  expect(await findAccessibilityFaults()).toEqual([])
  // A page wider than its window would have to be scrolled sideways, which is easiest to cause at
  // 320 pixels.
  expect(document.documentElement.scrollWidth).toBeLessThanOrEqual(width)
})
