// People look for a word from long ago, with the keyboard alone, and are led to where it stands.
import type { Page } from 'playwright'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { TestId } from '../../src/renderer/ui/test-ids'
import type { Message, MessageContentPart, MessageRole } from '../../src/shared/session/message'
import { until } from './desktop'
import { type Program, startProgram } from './program'
import { type StoredChat, storeChats, WORK_MODE } from './stored-chats'

/**
 * Stores 62 chats once, and then each test searches them from the same start: the first chat open,
 * the page loaded anew, the focus in the message box. The word stands visibly in a single message
 * of the chat "Long", while the hidden prompts of the 60 small chats hold it too, so a search that
 * looked into those would give too many hits. Hits are read from the list of options, and marked
 * words from the highlights that the browser paints.
 */
const WORD = 'quokka'
const sentence = 'The boats lie in the harbour until the water rises again. '

let program: Program
let page: Page

beforeAll(async () => {
  program = await startProgram()
  page = program.page
  await page.getByTestId(TestId.chat.messageInput).waitFor()
  // Between one and nine sentences, so the messages differ in height and a place in the list
  // cannot be had by multiplying.
  const long = Array.from({ length: 5000 }, (_, index) => say(`long-${index}`, sentence.repeat(1 + (index % 9))))
  // Sixty paragraphs before and after put the word deep inside one message, so bringing the
  // message into view is not enough to show the word.
  long[1234] = say(
    'long-1234',
    `${`${sentence}\n\n`.repeat(60)}A **quokka** sat there.\n\n${`${sentence}\n\n`.repeat(60)}`,
  )
  const chats: StoredChat[] = Array.from({ length: 60 }, (_, index) => ({
    name: `Chat ${index}`,
    messages: [
      say(`prompt-${index}`, 'Speak of quokkas as a helpful assistant.', 'system'),
      say(`s-${index}`, sentence),
    ],
    settings: WORK_MODE, // in which nobody sees the prompt
  }))
  const step = (id: string): MessageContentPart => ({
    type: 'tool-call',
    state: 'result',
    toolCallId: id,
    toolName: 'web_search',
    args: {},
    result: {},
  })
  // The word stands in the 31st of 40 lines, far below the first ones.
  const code = Array.from({ length: 40 }, (_, line) => (line === 30 ? 'const numbat = 1' : `line(${line})`)).join('\n')
  const folded: Message[] = [
    { ...say('steps', ''), contentParts: [step('1'), { type: 'text', text: 'An echidna!' }, step('2'), step('3')] },
    say('code', `\`\`\`js\n${code}\n\`\`\``),
    say('answer', sentence.repeat(50)),
  ]
  // With a text after the last steps, the echidna is no longer the last thing the message says but
  // lies among its steps.
  folded[0]?.contentParts.push({ type: 'text', text: 'That is all.' })
  await storeChats(page, [
    ...chats,
    { id: 'long', name: 'Long', messages: long },
    { id: 'folded', name: 'Folded', messages: folded, settings: WORK_MODE },
  ])
})
afterAll(() => program?.stop())
beforeEach(async () => {
  await page.evaluate(() => location.assign('#/session/chat-0'))
  // A change of the hash alone does not load the page again, and the search keeps its word and
  // hits when closed; the reload clears what the test before left.
  await page.reload()
  await page.locator('#s-0').waitFor()
  await page.getByTestId(TestId.chat.messageInput).focus()
})

const say = (id: string, text: string, role: MessageRole = 'assistant'): Message => ({
  id,
  role,
  contentParts: [{ type: 'text', text }],
})
const field = () => page.getByTestId(TestId.session.searchInput)
const hits = () => page.getByRole('option')

/** Faster than any hand: the page gets each key as soon as it has taken the one before. */
async function typeAtOnce(text: string): Promise<void> {
  const keyboard = await page.context().newCDPSession(page)
  const control = { modifiers: 2, key: 'k', code: 'KeyK', windowsVirtualKeyCode: 75 }
  // All keys are sent without waiting for answers in between. Modifier 2 is Ctrl, so the first
  // pair is Ctrl+K and the letters follow on its heels.
  await Promise.all([
    keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...control }),
    keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', ...control }),
    ...[...text].map(key => keyboard.send('Input.dispatchKeyEvent', { type: 'keyDown', key, text: key })),
  ])
  await keyboard.detach()
}

/** Where people see marked words: 0 is the top of the window, 1 its bottom. */
const findMarks = () =>
  page.evaluate(() => {
    // Highlights are ranges without elements of their own, so no locator can find them.
    const all = [...(CSS.highlights.get('found-words') ?? [])] as Range[]
    // A range counts only if the element at its top left corner holds its text. Outside the window
    // elementFromPoint gives null, so words that are scrolled away, and those covered by something
    // else, drop out.
    const marks = all.filter(mark => {
      const { left, top } = mark.getBoundingClientRect()
      return document.elementFromPoint(left + 2, top + 2)?.contains(mark.startContainer)
    })
    return marks.map(mark => ({ text: String(mark), height: mark.getBoundingClientRect().top / innerHeight }))
  })

test('a word is typed right after the key, found past all that nobody sees, and stands marked in the view', async () => {
  await typeAtOnce(WORD)
  expect(await field().inputValue()).toBe(WORD)
  expect(await page.getByTestId(TestId.chat.messageInput).inputValue()).toBe('')
  // The open chat lacks the word, so the arrow is needed to get from searching this chat to
  // searching all.
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await hits().filter({ hasText: 'A quokka sat there.' }).waitFor()
  expect(await hits().count()).toBe(1)

  await page.keyboard.press('Enter')
  await page.locator('#long-1234').waitFor()
  // closeTo with one digit allows less than 0.05 either way: in a window 700 high, the word has to
  // begin between 245 and 315.
  await expect.poll(findMarks).toEqual([{ text: WORD, height: expect.closeTo(0.4, 1) }])
  // Typed without a click, which shows that the focus went back to the message box.
  await page.keyboard.type('I write on')
  expect(await page.getByTestId(TestId.chat.messageInput).inputValue()).toBe('I write on')
  await page.getByTestId(TestId.chat.messageInput).fill('')
})

test('from the list of chats Enter searches at once, and the key that opened the search closes it', async () => {
  await page.getByTestId(TestId.sidebar.root).getByRole('button', { name: 'Search' }).click()
  await page.keyboard.type('HARBOUR')
  // The Enter that ends a word of an input method.
  await field().dispatchEvent('keydown', { key: 'Enter', isComposing: true })
  expect(await hits().count()).toBe(0)
  await page.keyboard.press('Enter')
  await hits().first().waitFor()
  await page.keyboard.press('Control+k')
  expect(await field().count()).toBe(0)

  await page.keyboard.press('Control+k')
  await hits().first().waitFor() // They are still there.
  // The old word is replaced, not added to. The new one is found nowhere, because a space and no
  // full stop follows "harbour" in the sentence; a dot read as a pattern would match.
  await page.keyboard.type('harbour.')
  expect(await field().inputValue()).toBe('harbour.')
  await page.keyboard.press('Enter')
  await page.getByText('No results found').waitFor()
  await page.keyboard.press('Escape')
})

test('whoever goes on past what was found first is shown all that there is', async () => {
  await page.getByTestId(TestId.sidebar.root).getByRole('button', { name: 'Search' }).click()
  await page.keyboard.type('harbour')
  await page.keyboard.press('Enter')
  const last = page.getByText('Chat "Long":') // behind those at which the search pauses
  await until(async () => {
    // More hits are added as the end comes near, so the end moves away and has to be scrolled to
    // again until the last chat shows.
    await page.getByRole('listbox').evaluate(list => list.scrollTo(0, list.scrollHeight))
    return (await last.count()) === 1
  })
  await page.keyboard.press('Escape')
})

test('where the open chat lacks a word, all others are a key away', async () => {
  await page.keyboard.press('Control+k')
  await page.keyboard.type('quokka')
  await page.keyboard.press('Enter')
  await page.getByText('No results found').waitFor()
  // The first Enter searched the open chat only; the second goes on to all the others.
  await page.keyboard.press('Enter')
  await hits().filter({ hasText: 'A quokka sat there.' }).waitFor()
  await page.keyboard.press('Escape')
})

test.each(['echidna', 'numbat'])('what is folded opens for %s, which was found in it', async word => {
  await page.evaluate(() => location.assign('#/session/folded'))
  await page.locator('#answer').waitFor()
  await page.keyboard.press('Control+k')
  await page.keyboard.type(word)
  await page.keyboard.press('Enter')
  await hits().locator('article').first().waitFor()
  await page.keyboard.press('Enter')
  // The mark passes findMarks only if it can be seen, so this fails while the part that holds the
  // word is still folded.
  await expect.poll(findMarks).toEqual([{ text: word, height: expect.any(Number) }])
})
