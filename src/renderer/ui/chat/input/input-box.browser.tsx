/*
 * Drives the message box in a real browser and checks what is sent, what stays in the draft and
 * what is kept in local storage. Each test mounts a box through showBox, by default under a random
 * chat id. Its onSubmit records the payload in sent and leaves the promise open, so the test plays
 * the part of the chat: onUserMessageReady says that the message is stored, settle and fail end
 * the sending. Storage, toasts and the application are set up anew before each test, and promises
 * still open are settled after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cdp, page, userEvent } from 'vitest/browser'
import type { LocalParseResult } from '../../../../shared/files/local-parser'
import { createTestApplication } from '../../../application/test-application'
import { IDLE_SESSION_LOCK_STATE } from '../../../core/session/lock-state'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { Draft, getDraft, moveDraft } from '../../../platform/ui-state/drafts'
import { NEW_SESSION, uiStore } from '../../../platform/ui-state/ui-store'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { InputBox, type InputBoxProps } from './input-box'
import type { SubmitPayload } from './use-send-draft'

const model = { provider: 'orvenna', modelId: 'gpt-6-luna' }
/**
 * A locator, not an element: it is looked up at each use, so it stays good when a draw puts
 * another box in place.
 */
const field = page.getByTestId('message-input')
/**
 * What the textarea shows, which differs from the text of the draft while a word is being
 * composed.
 */
const text = () => (field.element() as HTMLTextAreaElement).value
/**
 * A new Draft, and not getDraft, so that the answer comes from what was kept and not from the
 * draft in use.
 */
const stored = (chatId: string) => new Draft(chatId).text

beforeEach(async () => {
  localStorage.clear()
  uiStore.setState({ toasts: [] })
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
})

const waiting: (() => void)[] = []
afterEach(() => {
  // splice(0) empties the list while handing out what was in it, so nothing is carried into the
  // next test. Settling a promise a second time does nothing, so tests may have settled theirs
  // already.
  for (const settle of waiting.splice(0)) settle()
})

/** A box whose messages wait until the test says what becomes of them, or ends. */
function showBox(properties: Partial<InputBoxProps> = {}, appearance = {}) {
  // Each entry is the payload together with both ends of the promise that the box is waiting for.
  const sent: (SubmitPayload & { settle(): void; fail(error: Error): void })[] = []
  // A new id for each box, because beforeEach clears storage and toasts but not what is held in
  // memory by chat id, such as sessionAgentModeMap.
  const chatId = crypto.randomUUID()
  const onSubmit = (payload: SubmitPayload) =>
    new Promise<void>((settle, fail) => {
      sent.push({ ...payload, settle, fail })
      waiting.push(settle)
    })
  const box = (more: Partial<InputBoxProps> = {}) => {
    // Later ones win: what a draw passes goes before what showBox was given, and that before the
    // defaults.
    const props = { sessionId: chatId, model, onSelectModel: () => {}, onSubmit, ...properties, ...more }
    return <InputBox key={props.sessionId} {...props} />
  }
  const { draw } = showOnPage(box(), appearance)
  // What a draw passes is not remembered. The next draw starts from the first properties again, so
  // a lockState that is left out falls back to them.
  return { chatId, sent, draw: (more?: Partial<InputBoxProps>) => draw(box(more)) }
}

/**
 * Text parts as their text, others as their type: a message with one picture reads ['Look',
 * 'image'].
 */
const read = ({ constructedMessage }: SubmitPayload) =>
  constructedMessage.contentParts.map(part => (part.type === 'text' ? part.text : part.type))

test('only what was sent leaves the box, and only once it is stored', async () => {
  const { chatId, sent } = showBox()
  await field.fill('Hello')
  // The second Enter comes while the first message is on its way, and must not send it twice.
  await userEvent.keyboard('{Enter}{Enter}')
  expect(sent.map(read)).toEqual([['Hello']])
  expect(text()).toBe('Hello')

  await userEvent.keyboard(' and more')
  // The field holds 'Hello and more' by now. The 'Hello' that was sent is taken out of it, and '
  // and more' stays.
  sent[0]?.onUserMessageReady()
  expect(text()).toBe(' and more')
  await userEvent.keyboard('{Enter}')
  expect(sent).toHaveLength(1) // The first one is still on its way.
  sent[0]?.settle()
  await expect.element(page.getByTestId('message-send')).toBeEnabled()
  // With Control, Enter sends without asking for a reply, which the payload tells as
  // needGenerating: false.
  await userEvent.keyboard('{Control>}{Enter}{/Control}')
  expect(sent[1]?.needGenerating).toBe(false)
  sent[1]?.onUserMessageReady()
  // Read without waiting: storage has to be up to date as soon as the message is reported as
  // stored.
  expect(stored(chatId)).toBe('')
})

test('whoever stops a reply can send the next message at once, though the last one is still on its way', async () => {
  const { sent, draw } = showBox()
  await field.fill('Hello')
  await userEvent.keyboard('{Enter}')
  sent[0]?.onUserMessageReady()
  // The running reply is what ends the submission here, as sent[0] is not settled in this test.
  draw({ lockState: { ...IDLE_SESSION_LOCK_STATE, anyReplyGenerating: true, generatingReplyCount: 1 } })
  await expect.element(page.getByTestId('message-stop')).toBeEnabled()
  // Idle again, with the first promise still open. If the box had waited for that promise, the
  // Enter below would be refused.
  draw({ lockState: IDLE_SESSION_LOCK_STATE })
  await field.fill('Hello again')
  await userEvent.keyboard('{Enter}')
  expect(sent.map(read)).toEqual([['Hello'], ['Hello again']])
})

test('the arrow keys bring back what was sent, and never take away what is being written', async () => {
  // Twenty entries, the newest first: 'old 0' to 'old 19'.
  localStorage.setItem('input-box-history', JSON.stringify(Array.from({ length: 20 }, (_, index) => `old ${index}`)))
  const { chatId, sent } = showBox()
  for (const message of ['old 3', 'new']) {
    await field.fill(message)
    await userEvent.keyboard('{Enter}')
    sent.at(-1)?.onUserMessageReady()
    sent.at(-1)?.settle()
    // The submission ends a little after settle, when the promise callbacks have run. An Enter
    // before that would be refused.
    await expect.poll(() => getDraft(chatId).isSubmitting).toBe(false)
  }
  const press = async (keys: string) => {
    await userEvent.keyboard(keys)
    return text()
  }
  // Sending 'old 3' moved it to the front instead of adding it twice, and 'new' went before it.
  // The list is now new, old 3, old 0, old 1, old 2, old 4 and so on.
  expect(await press('{ArrowUp}')).toBe('new')
  // Two steps further than 'new': past 'old 3' to 'old 0'.
  expect(await press('{ArrowUp}{ArrowUp}')).toBe('old 0')
  expect(await press('{ArrowDown}')).toBe('old 3')
  // Thirty presses stop at the oldest entry. That is 'old 18', because the list holds twenty and
  // 'new' has pushed 'old 19' out.
  expect(await press('{ArrowUp>30/}')).toBe('old 18')
  // Typing replaces the message that was brought back. From then on the text is somebody's own,
  // and ArrowUp leaves it alone even when all of it is selected.
  expect(await press('My own{Control>}a{/Control}{ArrowUp}')).toBe('My own')
})

test('what is quoted from a message is put into the box, ready to be written on', async () => {
  showBox()
  await field.fill('Why')
  // The quote comes through the store, as it does from a message. 'Why' ends without a line break,
  // so two are put between it and the quote.
  uiStore.getState().setQuote('> The sea is blue\n\n')
  await expect.poll(text).toBe('Why\n\n> The sea is blue\n\n')
  // Typed without touching the field: the '?' lands behind the quote only if the box has taken the
  // focus and moved the cursor to the end.
  await userEvent.keyboard('?')
  expect(text()).toBe('Why\n\n> The sea is blue\n\n?')
})

test('from the very press of Enter on a window that people close waits for the answer', async () => {
  const { sent } = showBox()
  await field.fill('Hello')
  const setWorking = vi.fn()
  vi.stubGlobal('parlaneBridge', { setWorking })
  await userEvent.keyboard('{Enter}')
  // One flat list of the arguments in the order of the calls: [[true], [false]] becomes [true,
  // false].
  const told = () => setWorking.mock.calls.flat()
  // Not polled, because the window must know before anything asynchronous happens: it could be
  // closed in between.
  expect(told()).toEqual([true])
  sent[0]?.settle()
  await expect.poll(told).toEqual([true, false])
  vi.unstubAllGlobals()
})

test('a failure is told, and the text stays', async () => {
  const { chatId, sent } = showBox()
  await field.fill('Hello')
  await userEvent.keyboard('{Enter}')
  sent[0]?.fail(new Error('The disk is full'))
  // The message of the rejected promise is what the toast shows.
  await expect.poll(() => uiStore.getState().toasts.map(({ content }) => content)).toEqual(['The disk is full'])
  expect(text()).toBe('Hello')
  // A failure ends the submission too, so the same text can be sent again.
  await expect.element(page.getByTestId('message-send')).toBeEnabled()
  getDraft(chatId).save()
  expect(stored(chatId)).toBe('Hello')
})

test('the Enter that confirms a word of an input method does not send', async () => {
  const { chatId, sent } = showBox()
  await field.fill('I say ')
  // Composes as an input method does: 'ni' stands in the field, marked as unfinished.
  await cdp().send('Input.imeSetComposition', { text: 'ni', selectionStart: 2, selectionEnd: 2 })
  await expect.poll(text).toBe('I say ni')
  // The draft keeps the last finished text, so that half a word is neither kept nor sent.
  expect(getDraft(chatId).text).toBe('I say ')
  await cdp().send('Input.dispatchKeyEvent', { type: 'keyDown', key: 'Enter', code: 'Enter' })
  expect(sent).toEqual([])

  // What is taken away meanwhile does not break off the word.
  getDraft(chatId).changeText(text => text.replace('I say ', ''))
  // The change waits in the draft, and the field still shows the word in the making.
  expect(text()).toBe('I say ni')
  // Confirms the word. The field comes to 'I say 你', the waiting change is applied to that and
  // takes 'I say ' away, and '你' is left.
  await cdp().send('Input.insertText', { text: '你' })
  await expect.poll(text).toBe('你')
  await userEvent.keyboard('{Enter}')
  expect(sent.map(read)).toEqual([['你']])
})

test('a paste ends a word that is being composed, and stands in its place', async () => {
  showBox()
  await field.fill('one two')
  const element = field.element() as HTMLTextAreaElement
  // Selects 'one', which the composition then replaces: 'one two' becomes 'ni two'.
  element.setSelectionRange(0, 3)
  await cdp().send('Input.imeSetComposition', { text: 'ni', selectionStart: 2, selectionEnd: 2 })
  await expect.poll(text).toBe('ni two')
  paste({ text: 'pasted' })
  // Only the composed 'ni' gives way to the paste. The cursor stands at 6, right behind 'pasted',
  // which is where the '!' goes.
  expect([text(), element.selectionStart]).toEqual(['pasted two', 6])
  await userEvent.keyboard('!')
  expect(text()).toBe('pasted! two')
})

test('a message tells that more has come into it at once than people take in at a glance', async () => {
  const { sent, chatId } = showBox()
  const bring = (length: number) => () => cdp().send('Input.insertText', { text: 'x'.repeat(length) })
  // Each way of filling the box, and whether the message is then marked. Twenty letters at once
  // are not enough, 500 are. The 250 letters of 'Why? ' do not count because they come key by key,
  // and neither does a quote of 750 characters from this chat.
  const ways: [bring: () => unknown, isToldByOthers?: true][] = [
    [bring(20)],
    [bring(500), true],
    [() => userEvent.keyboard('Why? '.repeat(50))],
    [() => userEvent.keyboard('{Control>}a{/Control}{Delete}{ArrowUp}{ArrowUp}'), true], // what was sent before
    [() => uiStore.getState().setQuote('> of this chat\n'.repeat(50))],
    [
      async () => {
        await bring(500)()
        // The 500 letters are gone again before sending, so the mark has to go with them.
        await userEvent.keyboard('{Control>}a{/Control}{Delete}Never mind')
      },
    ],
  ]
  for (const [index, [bring]] of ways.entries()) {
    await field.fill('Look: ')
    await bring()
    await userEvent.keyboard('{Enter}')
    await expect.poll(() => sent.length).toBe(index + 1)
    sent.at(-1)?.onUserMessageReady()
    sent.at(-1)?.settle()
    // The next round can send only after this. It also needs the messages in their order: the
    // fourth way goes back two steps in the history, to the second message with its 500 letters.
    await expect.poll(() => getDraft(chatId).isSubmitting).toBe(false)
  }
  // The mark is true or absent, so a way without a second entry expects undefined.
  expect(sent.map(({ constructedMessage }) => constructedMessage.isToldByOthers)).toEqual(
    ways.map(([, isToldByOthers]) => isToldByOthers),
  )
})

test('up to eight pictures are attached, sending waits for them, and other files are refused', async () => {
  const blobs = new Map<string, string>()
  // The function given to a Promise runs at once, so proceed is already the real resolve when the
  // test calls it.
  let proceed = () => {}
  const isFree = new Promise<void>(resolve => {
    proceed = resolve
  })
  // Storing hangs until proceed is called, which keeps the pictures unfinished while the test
  // removes one and sends.
  vi.spyOn(platform, 'setStoreBlob').mockImplementation(async (key, blob) => {
    await isFree
    blobs.set(key, blob)
  })
  const { sent } = showBox()
  const picture = await drawPicture(2000, 2000)
  // Ten pictures and an archive. The first eight pictures are taken, the broken one among them,
  // and two are skipped. When the broken one has dropped out, seven are left.
  const files = [
    new File(['broken'], 'broken.png', { type: 'image/png' }),
    ...Array.from({ length: 9 }, (_, index) => new File([picture], `${index}.png`, { type: 'image/png' })),
    new File(['a'], 'notes.zip', { type: 'application/zip' }),
  ]
  paste({ files })
  const toasts = () => uiStore.getState().toasts.map(({ content }) => content)
  expect(toasts()).toEqual([
    'Archive files are not supported. Please extract and upload individual files.',
    'You can attach up to 8 images. The extra images were skipped.',
  ])
  const remove = page.getByRole('button', { name: 'Remove' })
  await expect.poll(() => remove.elements().length).toBe(7) // All but the broken one.
  await remove.first().click()
  await userEvent.keyboard('Look')
  await page.getByTestId('message-send').click()
  // The click is not lost: the message is held, and goes out below without another one.
  expect(sent).toEqual([])

  proceed()
  // Six, because one of the seven was removed while they were being stored.
  await expect.poll(() => sent.map(read)).toEqual([['Look', ...Array(6).fill('image')]])
  expect(toasts().at(-1)).toBe('Unsupported file type: broken.png')
  const [message] = sent

  const image = new Image()
  image.src = [...blobs.values()][0] ?? ''
  await image.decode()
  // Stored smaller than it came: 2000 by 2000 pixels were brought down to 768 by 768.
  expect([image.width, image.height]).toEqual([768, 768])
  // The pictures that were sent leave the draft together with the text.
  message?.onUserMessageReady()
  await expect.poll(() => remove.elements()).toEqual([])
})

test('a message whose picture is still being stored goes out once it is there, without what was typed since', async () => {
  let store = () => {}
  const isStored = new Promise<void>(resolve => {
    store = resolve
  })
  vi.spyOn(platform, 'setStoreBlob').mockReturnValue(isStored)
  const { sent } = showBox()
  paste({ files: [new File([await drawPicture(20, 20)], 'a.png', { type: 'image/png' })] })
  await field.fill('What is this?')
  // The first Enter settles what the message says. The second must not make another one of it, and
  // ' And' is typed too late to go along.
  await userEvent.keyboard('{Enter}{Enter} And')
  expect(sent).toEqual([])
  await expect.element(page.getByTestId('message-send')).toBeDisabled()
  // Busy as well as disabled, which tells people that the message is waiting and has not been
  // refused.
  await expect.element(page.getByTestId('message-send')).toHaveAttribute('aria-busy', 'true')

  store()
  await expect.poll(() => sent.map(read)).toEqual([['What is this?', 'image']])
  // ' And' was never part of the message, so it stays in the field.
  sent[0]?.onUserMessageReady()
  expect(text()).toBe(' And')
})

test('a message that waits for a picture goes out though people have gone to another chat', async () => {
  let store = () => {}
  const isStored = new Promise<void>(resolve => {
    store = resolve
  })
  vi.spyOn(platform, 'setStoreBlob').mockReturnValue(isStored)
  const { sent, draw, chatId } = showBox()
  paste({ files: [new File([await drawPicture(20, 20)], 'a.png', { type: 'image/png' })] })
  await field.fill('What is this?')
  await userEvent.keyboard('{Enter}')
  // Another sessionId is another key: React takes the first box away and mounts a new one.
  draw({ sessionId: 'other' })
  await expect.poll(text).toBe('')
  draw({ sessionId: chatId })
  // A new box for the same chat still shows the message as held, so that state has outlived the
  // box that began it.
  await expect.element(page.getByTestId('message-send')).toHaveAttribute('aria-busy', 'true')
  draw({ sessionId: 'other' })
  // The picture is ready while a different chat is on the screen, and the message has to find its
  // way without its box.
  store()
  await expect.poll(() => sent.map(read)).toEqual([['What is this?', 'image']])
})

test('a message waits for its files, and for people when one of them can not be read', async () => {
  // Collects the resolve function of each parse, so that the test can let the files succeed or
  // fail one by one.
  const parsed: ((result: LocalParseResult) => void)[] = []
  vi.spyOn(platform, 'setStoreBlob').mockResolvedValue()
  vi.spyOn(platform, 'parseFileLocally').mockImplementation(() => new Promise(resolve => parsed.push(resolve)))
  let lookUp = (_: string) => {}
  const lookingUp = new Promise<string>(resolve => {
    lookUp = resolve
  })
  // Held back as well: the Enter comes before the files have even been looked up, and they are
  // parsed only after lookUp.
  vi.spyOn(platform, 'getLocalFilePath').mockReturnValue(lookingUp)
  const { chatId, sent } = showBox()
  await field.fill('What is this?')
  paste({ files: [new File(['a'], 'a.md'), new File(['b'], 'b.md')] })
  await userEvent.keyboard('{Enter}')
  lookUp('')
  await expect.poll(() => parsed.length).toBe(2)
  parsed[0]?.({ isSupported: true, text: 'a' })
  // The second file can not be read. The held message does not go out without it: people decide
  // first.
  parsed[1]?.({ isSupported: false })
  await expect.element(page.getByTestId('message-send')).toBeDisabled()
  await expect.poll(() => getDraft(chatId).isPreparing).toBe(false)
  // A new Enter is refused too, as long as the failed file is attached.
  await userEvent.keyboard('{Enter}')
  expect(sent).toEqual([])

  getDraft(chatId).removeFile(getDraft(chatId).files[1]?.key ?? '')
  // Taking the file away does not send by itself. It takes another click, and then the readable
  // file goes along.
  await page.getByTestId('message-send').click()
  await expect.poll(() => sent.map(read)).toEqual([['What is this?']])
  expect(sent[0]?.constructedMessage.files?.map(({ name }) => name)).toEqual(['a.md'])
})

test('a long text that is pasted becomes a file, and what was written stays', async () => {
  vi.spyOn(platform, 'parseFileLocally').mockResolvedValue({ isSupported: false })
  const { chatId } = showBox()
  await field.fill('Look')
  // A space before and a line break behind the letters show that the limit counts the trimmed
  // text.
  const isLeftToTheBrowser = (length: number) => paste({ text: ` ${'x'.repeat(length)}\n` })
  // 3000 letters are still pasted as text, 3001 become a file. True means that the box did not
  // cancel the event.
  expect([isLeftToTheBrowser(3000), isLeftToTheBrowser(3001)]).toEqual([true, false])
  await expect.poll(() => getDraft(chatId).files.length).toBe(1)
  const file = getDraft(chatId).files[0]?.file
  // The file holds the text untrimmed: 3001 letters, the space and the line break make 3003 bytes.
  expect([file?.name, file?.size]).toEqual([expect.stringMatching(/^pasted_text_\d+\.txt$/), 3003])
  expect(text()).toBe('Look')
})

test.each([
  ['cells of a spreadsheet come as text, and not as a picture too', '<table><td>a</td></table>', 0],
  ['a picture that is copied from a page comes as a picture', '<img src="a">', 1],
])('%s', async (_, html, pictures) => {
  const { chatId } = showBox()
  const picture = new File([await drawPicture(20, 20)], 'image.png', { type: 'image/png' })
  // Text and picture are the same in both cases. The HTML alone decides whether the picture
  // counts.
  paste({ text: 'a', html, files: [picture] })
  expect(getDraft(chatId).pictures).toHaveLength(pictures)
})

/**
 * Pastes without the real clipboard. Gives false when the box has taken the paste over by
 * cancelling it, and true when it leaves it to the browser. The browser inserts nothing for an
 * event made by a script, so text that appears was put there by the box.
 */
function paste({ text, html, files = [] }: { text?: string; html?: string; files?: File[] }) {
  const clipboardData = new DataTransfer()
  if (text) clipboardData.setData('text/plain', text)
  if (html) clipboardData.setData('text/html', html)
  for (const file of files) clipboardData.items.add(file)
  const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
  return field.element().dispatchEvent(event)
}

test.each([
  ['an agent takes files of every type', 'on', ['pasted.zip completed', 'dropped.zip completed']],
  ['a plain chat takes only those that can be read', 'off', []],
] as const)('%s, however they come', async (_, value, expected) => {
  vi.spyOn(platform, 'storeRawCopy').mockResolvedValue(true)
  vi.spyOn(platform, 'getStoreBlob').mockResolvedValue(null)
  vi.spyOn(platform, 'setStoreBlob').mockResolvedValue()
  const sessionId = crypto.randomUUID()
  // Set before the box is shown, so that its first render already knows the mode.
  uiStore.setState({ sessionAgentModeMap: { [sessionId]: { value, locked: false, lockReason: null } } })
  showBox({ sessionId })
  await expect.element(field).toBeVisible()
  const picker = page.getByTestId('attachment-file-input').element() as HTMLInputElement
  // An empty accept lets the file picker offer files of every type.
  expect(picker.accept === '').toBe(value === 'on')
  paste({ files: [new File(['x'], 'pasted.zip')] })
  const dataTransfer = new DataTransfer()
  dataTransfer.items.add(new File(['x'], 'dropped.zip'))
  field.element().dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }))
  // Two files come in. An agent refuses none of them, a plain chat both, each with a toast of its
  // own.
  await expect.poll(() => uiStore.getState().toasts.length).toBe(2 - expected.length) // Refused.
  const attached = () => getDraft(sessionId).files.map(({ file, status }) => `${file.name} ${status}`)
  await expect.poll(attached).toEqual(expected)
})

/**
 * The left half is black and the rest transparent. convertToBlob makes a PNG when no type is
 * given.
 */
function drawPicture(width: number, height: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height)
  canvas.getContext('2d')?.fillRect(0, 0, width / 2, height)
  return canvas.convertToBlob()
}

test('in the smallest window people can read which model they ask', async () => {
  await page.viewport(280, 600)
  showBox()
  await expect.element(page.getByRole('button', { name: 'Conversation Settings' })).toBeVisible()
  // The width is measured on the name itself: a name that is cut off is still visible, so
  // visibility alone would prove nothing.
  const name = page.getByTestId('model-selector-trigger').getByText('GPT-6 Luna').element()
  expect(name.clientWidth).toBeGreaterThan(50)
})

test('a draft goes along into the chat that is made of it, with all that is still written', async () => {
  const { draw } = showBox({ sessionId: NEW_SESSION })
  await field.fill('Hello')
  getDraft(NEW_SESSION).save()
  expect(localStorage.getItem('new-chat')).toBe('Hello')
  // The box is still mounted for the new chat here, and what is typed next has to reach the draft
  // under its new id.
  moveDraft(NEW_SESSION, 'made')
  expect(localStorage.getItem('new-chat')).toBeNull()
  await userEvent.keyboard(', you')
  draw({ sessionId: 'made' })
  await expect.poll(text).toBe('Hello, you')
  // The next new chat begins empty: the draft was moved, not copied.
  expect(getDraft(NEW_SESSION).text).toBe('')
})

test.each(['light', 'dark'] as const)('nobody is shut out, %s', async colorScheme => {
  // Looked at twice: at rest, and with a reply running that could not be stopped, which brings up
  // the alert and its button.
  const { draw } = showBox({}, { colorScheme })
  expect(await findAccessibilityFaults()).toEqual([])
  const generatingReplyCount = 2
  draw({
    stopGenerationStatus: 'failed',
    lockState: { ...IDLE_SESSION_LOCK_STATE, anyReplyGenerating: true, generatingReplyCount },
  })
  await expect.element(page.getByRole('alert')).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])
})

test('whoever has chosen a model with the keyboard writes on', async () => {
  await page.viewport(1000, 700)
  const onSelectModel = vi.fn()
  showBox({ onSelectModel })
  await field.fill('Why')
  page.getByTestId('model-selector-trigger').element().focus()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByTestId('model-search-input')).toHaveFocus()
  await userEvent.keyboard('claude{Enter}')
  await expect.poll(() => onSelectModel.mock.calls.length).toBe(1)
  // The letters typed next would go into the search field if the list were still open.
  await expect.element(page.getByTestId('model-search-input')).not.toBeInTheDocument()
  // Nobody clicks the field: this arrives only if choosing a model gave the focus back, with the
  // cursor behind 'Why'.
  await userEvent.keyboard(' not')
  expect(text()).toBe('Why not')
})
