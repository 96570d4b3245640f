/*
 * Runs the whole message list in a real browser and measures where rows stand on the page. Tests
 * draw a session, hand in changed copies of it through `show`, and compare pixels before and
 * after, mostly once scrolling has come to rest. They cover following a growing reply, keeping the
 * reader's place, jumps, the buttons and rail that lead through a chat, and the forms a row can
 * take. Message ids are their index in the chat, with even ones from the user, and many expected
 * numbers rest on that.
 */
import { type ComponentProps, createRef } from 'react'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { Message, MessageContentPart } from '../../../../../shared/session/message'
import type { Session } from '../../../../../shared/session/session'
import { createTestApplication } from '../../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../../platform/application'
import { scrollToMessage } from '../../../../platform/ui-state/scroll-messages'
import { uiStore } from '../../../../platform/ui-state/ui-store'
import { findAccessibilityFaults, showOnPage } from '../../../render/theme/test-page'
import { useSessionLockState } from '../../page/use-session-lock-state'
import { MessageList, type MessageListHandle } from './message-list'

// Some tests change the window or the settings, so each begins with 900 by 600 pixels and a newly
// made application.
beforeEach(async () => {
  await page.viewport(900, 600)
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
})

const LINE = 'A line of a reply that goes on.\n\n'

/**
 * Question 0, Answer 1, Question 2 and so on. The prefix keeps added messages apart from those
 * already in the chat: with "new" the first id is "new0", not "0".
 */
function createMessages(count: number, prefix = ''): Message[] {
  return Array.from({ length: count }, (_, index) => {
    const text = index % 2 ? `Answer ${index}. ${LINE.repeat(3)}` : `Question ${index}`
    return { id: `${prefix}${index}`, role: index % 2 ? 'assistant' : 'user', contentParts: [{ type: 'text', text }] }
  })
}

/**
 * The random id makes every session a chat of its own, also for whatever is remembered by chat.
 */
function createSession(count: number): Session {
  return { id: crypto.randomUUID(), name: 'Chat', messages: createMessages(count) }
}

/** The chat with a longer last reply. */
function grow(session: Session, lines: number): Session {
  // Only the last message is replaced, and its text is written anew instead of extended. All
  // others stay the same objects, which lets the list tell what has not changed.
  const last = session.messages.at(-1) as Message
  const reply: Message = { ...last, generating: true, contentParts: [{ type: 'text', text: LINE.repeat(lines) }] }
  return { ...session, messages: session.messages.with(-1, reply) }
}

/**
 * The key is the session id. A changed copy of the same session therefore updates the list that
 * stands there, while another session takes it down and mounts a new one.
 */
function showList(session: Session) {
  const list = createRef<MessageListHandle>()
  const draw = (current: Session | null) => (
    <main className="flex h-150 flex-col">
      {current && <List key={current.id} ref={list} currentSession={current} className="flex-1" />}
    </main>
  )
  const shown = showOnPage(draw(session))
  return { list, show: (current: Session | null) => shown.draw(draw(current)) }
}

/**
 * The lock state comes from a hook, which has to be called inside a component.
 */
function List(properties: Omit<ComponentProps<typeof MessageList>, 'sessionLocks'>) {
  return <MessageList {...properties} sessionLocks={useSessionLockState(properties.currentSession)} />
}

const scroller = () => document.querySelector('.message-scroller') as HTMLElement
const patience = { timeout: 10_000 }
/**
 * The place must be above zero, or a list with nothing to scroll would count as being at its end.
 * Up to 4 pixels may be missing. The result is a promise that has to be awaited.
 */
const isAtEnd = () =>
  expect
    .poll(() => {
      const { scrollHeight, clientHeight, scrollTop } = scroller()
      return scrollTop > 0 && scrollHeight - clientHeight - scrollTop <= 4
    }, patience)
    .toBe(true)
const toTheEnd = page.getByRole('button', { name: 'Scroll to the bottom' })
/**
 * Two frames without movement count as rest. It tells only about this moment, so tests poll it
 * until it is true.
 */
const hasComeToRest = async () => {
  const place = scroller().scrollTop
  await frame()
  await frame()
  return scroller().scrollTop === place
}
/**
 * A row that is not in the document gives NaN, which fails every comparison, so a missing row
 * can't pass as one in its place.
 */
const topOf = (id: string) => document.getElementById(id)?.getBoundingClientRect().top ?? Number.NaN
const frame = () => new Promise(resolve => requestAnimationFrame(resolve))

/** Lets a reply grow as one that streams. */
async function stream(from: number, to: number, session: Session, show: (session: Session) => void): Promise<void> {
  // Both ends are included, one version for each frame: from 5 to 20 draws 16 versions.
  for (let lines = from; lines <= to; lines++) {
    show(grow(session, lines))
    await frame()
  }
}

test('the end of a growing reply stays in view until people move up, and again when they ask for it', async () => {
  const session = createSession(30)
  const { show } = showList(session)
  await expect.element(page.getByText('Answer 29')).toBeVisible()
  await isAtEnd()
  await stream(5, 20, session, show)
  await isAtEnd()
  await stream(21, 23, session, show)

  // A single pixel upwards has to be enough to stop the following.
  await userEvent.wheel(scroller(), { delta: { y: -1 } })
  await expect.poll(hasComeToRest).toBe(true)
  const place = scroller().scrollTop
  await stream(24, 32, session, show)
  // Nine more versions have been drawn below, and the place must be exactly the same, with no
  // tolerance.
  expect(scroller().scrollTop).toBe(place)

  await toTheEnd.click()
  await isAtEnd()
  await stream(33, 40, session, show)
  await isAtEnd()
})

test('a chat that has just begun shows its messages while the first reply grows without a pause', async () => {
  const session = createSession(2)
  const { show } = showList(session)
  // Rows may be in the document and still have `visibility: hidden`, so being there is not enough.
  const isShown = () => {
    const row = document.querySelector('.message-row')
    return row?.checkVisibility({ visibilityProperty: true }) ?? false
  }
  // The reply grows in each round until a row is visible. If the rows waited for a pause in the
  // growth, the loop would run out after 59 versions and the check below would fail.
  for (let lines = 1; lines < 60 && !isShown(); lines++) await stream(lines, lines, session, show)
  expect(isShown()).toBe(true)
})

test('nothing jumps while people scroll up to messages that were never drawn', async () => {
  const session = createSession(80)
  const messages = session.messages.map((message, index): Message => {
    // Gives 0, 7, 1, 8, 2 and so on up to 12 extra lines, so neighbours differ in height and no
    // single guess fits the rows that were never drawn.
    const text = LINE.repeat((index * 7) % 13)
    return { ...message, contentParts: [...message.contentParts, { type: 'text', text }] }
  })
  showList({ ...session, messages })
  await isAtEnd()
  // Leaves the end first, so that following it can't interfere with the steps below.
  await userEvent.wheel(scroller(), { delta: { y: -10 } })
  await expect.poll(hasComeToRest).toBe(true)
  const STEP = 100
  for (let steps = 0; steps < 40; steps++) {
    // The first message that reaches below 200 pixels is chosen anew for each step, as the one
    // before moves down and out of view.
    const row = [...scroller().querySelectorAll('article')].find(row => row.getBoundingClientRect().bottom > 200)
    const top = () => row?.getBoundingClientRect().top ?? 0
    const before = top()
    scroller().scrollTop -= STEP
    await frame()
    await new Promise(resolve => setTimeout(resolve)) // What has been painted.
    // Scrolling up by 100 has to move the row down by 100. A row at 230 must then be at 330, give
    // or take less than 2. If heights above it were corrected without moving the place along, the
    // difference would show here.
    expect(Math.abs(top() - before - STEP)).toBeLessThan(2)
  }
})

// The numbers are the index, how many messages go and how many come. Message 101 is the one
// measured and survives in each case; the last case removes 60 to 100, and so also the message cut
// by the upper edge.
test.each([
  ['come far above', 10, 0, 80],
  ['come right above', 100, 0, 80],
  ['go far above', 10, 60, 0],
  ['go right above', 60, 40, 0],
  ['go with the one that is read', 60, 41, 0],
])('people go on reading the same message while others %s', async (_, place, removed, added) => {
  const session = createSession(200)
  const { list, show } = showList(session)
  await isAtEnd()
  list.current?.scrollToMessage('101', 'auto')
  await expect.poll(hasComeToRest).toBe(true)
  // Puts the top of message 100 five pixels above the window. If it stands at 250, the list
  // scrolls 255 further and it ends at -5, which makes 101 the next one below it.
  scroller().scrollTop = scroller().scrollTop + topOf('100') + 5
  await expect.poll(hasComeToRest).toBe(true)
  const before = topOf('101')
  show({ ...session, messages: session.messages.toSpliced(place, removed, ...createMessages(added, 'new')) })
  // Each of the ten frames is measured, so a jump that is put right one frame later fails too.
  for (let frames = 0; frames < 10; frames++) {
    await frame()
    await new Promise(resolve => setTimeout(resolve)) // What has been painted.
    expect(Math.abs(topOf('101') - before)).toBeLessThan(1) // Places are whole pixels, heights are not.
  }
})

test('people go on reading the same text while the window gets another width', async () => {
  const { list } = showList(createSession(200))
  await isAtEnd()
  list.current?.scrollToMessage('101', 'auto')
  await expect.poll(hasComeToRest).toBe(true)
  // The element itself is kept, not its id: the same piece of text must survive all widths. It is
  // taken from the middle of the window, 150 pixels down.
  const text = document.elementFromPoint(450, 150)
  const before = text?.getBoundingClientRect().top ?? Number.NaN
  // All three widths are compared with the first place, so small shifts can't add up unnoticed.
  for (const width of [700, 420, 1100]) {
    await page.viewport(width, 600)
    await expect.poll(() => scroller().clientWidth).toBeLessThanOrEqual(width)
    await expect.poll(hasComeToRest).toBe(true)
    expect(Math.abs((text?.getBoundingClientRect().top ?? Number.NaN) - before)).toBeLessThan(2)
  }
})

test('a jump to any message is one call, which says whether the message is on screen', async () => {
  const session = createSession(2000)
  showList(session)
  await isAtEnd()
  // An unknown chat and an unknown message both answer with false.
  expect(scrollToMessage('another chat', '700')).toBe(false)
  expect(scrollToMessage(session.id, 'nowhere')).toBe(false)
  // One from the middle, then the last and the first, where the list can't bring a message to the
  // centre.
  for (const id of ['700', '1999', '0']) {
    expect(scrollToMessage(session.id, id, 'center')).toBe(true)
    await expect.poll(() => topOf(id)).toBeGreaterThanOrEqual(0)
    expect(topOf(id)).toBeLessThan(600)
  }
})

test('at the end of a chat, what people press stays under their pointer while the text below it changes', async () => {
  const session = createSession(30)
  // Two branches follow message 28: the current one holds message 29, the other is empty. The
  // buttons that switch between them stand at message 28, above the text that changes.
  const lists = [session.messages.slice(29), []].map((messages, index) => ({ id: `${index}`, messages }))
  const forked = { ...session, messageForksHash: { 28: { position: 0, createdAt: 0, lists } } }
  const { show } = showList(forked)
  await isAtEnd()
  const next = page.getByRole('button', { name: 'Next reply' })
  const top = () => next.element().getBoundingClientRect().top
  for (const lines of [40, 1, 60]) {
    // Measured anew in each round, since the round with one line may leave the button elsewhere.
    const before = top()
    await next.click()
    const message: Message = {
      id: `${lines}`,
      role: 'assistant',
      contentParts: [{ type: 'text', text: LINE.repeat(lines) }],
    }
    // The test itself draws the text that follows the click, with another id, so the last row is a
    // new one and not a grown one.
    show({ ...forked, messages: session.messages.with(-1, message) })
    await expect.poll(() => document.getElementById(message.id)).not.toBeNull()
    await expect.poll(hasComeToRest).toBe(true)
    // A list can't scroll past its end. With only one line below it the button may have to move,
    // so this round is not measured.
    if (lines > 1) expect(Math.abs(top() - before)).toBeLessThan(2)
  }
})

test('a chat shows its messages in the first frame, and a far message is in place in the next', async () => {
  const { list } = showList(createSession(5000))
  const isShown = (id: string) => {
    // The zeros make a message that is not in the document count as not shown.
    const { top = 0, bottom = 0 } = document.getElementById(id)?.getBoundingClientRect() ?? {}
    return bottom > 0 && top < 600 && bottom > top
  }
  // Timers also run between frames, so the list is looked at soon after it appears and not some
  // frames later.
  while (!document.querySelector('.message-list')) await new Promise(resolve => setTimeout(resolve))
  expect(isShown('4999')).toBe(true)
  list.current?.scrollToMessage('1234', 'auto')
  // The first callback runs before the jump is painted, the second after that.
  await frame()
  await frame()
  expect(isShown('1234')).toBe(true)
})

test('a chat that opens at its end does not offer the way there, though the last one was left further up', async () => {
  // Has to be set before the list is drawn, as it plays the part of what the last chat left
  // behind.
  uiStore.setState({ messageScrollingAtBottom: false })
  showList(createSession(30))
  const button = await vi.waitUntil(() => document.querySelector('[aria-label="Scroll to the bottom"]'))
  const seen = []
  for (let frames = 0; frames < 10; frames++) {
    // Looks in every frame, because a button that flashes up for a moment would be gone by the
    // time a single check came. One visible frame adds true to the set and fails the test.
    seen.push(button.checkVisibility({ opacityProperty: true, visibilityProperty: true }))
    await frame()
  }
  expect(new Set(seen)).toEqual(new Set([false]))
})

test('a chat opens where it was left, and one that was left at its end opens there, however much was added', async () => {
  const [first, second] = [createSession(60), createSession(60)]
  const { list, show } = showList(first)
  await isAtEnd()
  list.current?.scrollToMessage('20', 'auto')
  await expect.element(page.getByText('Question 20', { exact: true })).toBeInViewport()
  await expect.poll(() => list.current?.scrollToMessage('nowhere')).toBe(false)
  const top = () => page.getByText('Question 20', { exact: true }).element().getBoundingClientRect().top
  const left = top()

  // Takes down the first list, so its place has to be remembered outside the component.
  show(second)
  await isAtEnd()
  show(first)
  await expect.element(page.getByText('Question 20', { exact: true })).toBeInViewport()
  await expect.poll(() => Math.abs(top() - left)).toBeLessThan(2)

  // The second chat was left at its end and comes back with a reply of 50 lines. Its old place in
  // pixels would now be far above the end.
  show(grow(second, 50))
  await isAtEnd()
})

test('only the message that changes is drawn again', async () => {
  const session = createSession(30)
  const { show } = showList(session)
  await isAtEnd()
  // The step from a finished reply to one being written may change more than the text, so it is
  // over before the watching starts.
  await stream(5, 6, session, show)
  const changed = new Set<string | undefined>()
  const observer = new MutationObserver(records => {
    for (const { target } of records) changed.add((target as Element).closest?.('article')?.id)
  })
  // Only children, classes and labels are watched. Changes of other attributes, such as the style
  // of a row, are not reported.
  observer.observe(scroller(), {
    subtree: true,
    childList: true,
    attributes: true,
    attributeFilter: ['class', 'aria-label'],
  })
  await stream(7, 12, session, show)
  observer.disconnect()
  changed.delete(undefined) // The list itself.
  expect([...changed]).toEqual(['29'])
})

test('a message that has just been sent rises to the top, and its reply is followed', async () => {
  const session = createSession(30)
  const { list, show } = showList(session)
  await isAtEnd()
  // The list is told before the message is there, and the messages are drawn only afterwards.
  list.current?.setIsNewMessage(true)
  list.current?.scrollToBottom('auto')
  const sent: Message = { id: 'sent', role: 'user', contentParts: [{ type: 'text', text: 'And now?' }] }
  const reply: Message = { id: 'reply', role: 'assistant', generating: true, contentParts: [] }
  const answered = { ...session, messages: [...session.messages, sent, reply] }
  show(answered)
  await expect.poll(() => document.getElementById('sent')?.getBoundingClientRect().top, patience).toBeLessThan(120)
  // Growing replaces the text of the last message, here the empty reply, and keeps its id.
  await stream(1, 25, answered, show)
  await isAtEnd()
})

describe('getting about', () => {
  // Markers count questions from 1, so marker n leads to the message with id 2(n - 1): marker 2481
  // to 4960, marker 11 to 20.
  const marker = (number: number) => page.getByRole('button', { name: `Jump to message ${number}`, exact: true })
  // Being at rest comes first, so a message that merely passes the top during a smooth scroll does
  // not count.
  const isAtTop = (id: string) =>
    expect.poll(async () => (await hasComeToRest()) && topOf(id) >= 0 && topOf(id) < 40, patience).toBe(true)

  test('the rail shows what the user said, and leads there by pointer and by keyboard', async () => {
    showList(createSession(5000))
    await isAtEnd()
    await marker(2481).hover()
    await expect.element(page.getByText('Question 4960', { exact: true })).toBeVisible()
    expect(await findAccessibilityFaults()).toEqual([])
    await marker(2481).click()
    await isAtTop('4960')

    marker(2481).element().focus()
    await userEvent.keyboard('{Home}')
    await expect.element(marker(1)).toHaveFocus()
    // Up on the first marker has to stay there. Twice down then leads to marker 3, which is
    // message 4; going round to the last one would end at message 2.
    await userEvent.keyboard('{ArrowUp}{ArrowDown}{ArrowDown}{Enter}')
    await isAtTop('4')
    await userEvent.keyboard('{End}')
    await expect.element(marker(2500)).toHaveFocus()
    // There are 2500 questions, but only a small part of their markers may be in the document.
    expect(page.getByRole('button', { name: 'Jump to message' }).elements().length).toBeLessThan(60)
  })

  test('each click on "previous" and "next" goes one question further, however fast they come', async () => {
    showList(createSession(40))
    await isAtEnd()
    // Clicks the element directly, without the waiting that a click through the page brings, so
    // the next click comes while the list still moves.
    const click = (name: string) => (page.getByRole('button', { name, exact: true }).element() as HTMLElement).click()
    click('Jump to message 11')
    await isAtTop('20')
    // From 20 over 18 and 16 to 14. Each click has to count from where the last one leads, not
    // from where the list happens to be.
    for (let clicks = 0; clicks < 3; clicks++) click('Back to previous message')
    await isAtTop('14')
    for (let clicks = 0; clicks < 2; clicks++) click('Next message')
    await isAtTop('18')
    click('Next message')
    await isAtTop('20')
    // Leads to message 38, which has only its answer below it, so the list reaches its end before
    // the question reaches the top.
    click('Jump to message 20')
    await isAtEnd()
  })
})

test('on a small screen a bar leads back to what the user said before', async () => {
  await page.viewport(240, 600)
  showList(createSession(40))
  await isAtEnd()
  const previous = page.getByRole('button', { name: 'Back to previous message' })
  // The bar stays in the document when it is not offered, but then lies in something inert.
  const isOffered = () => !previous.element().closest('[inert]')
  const isOfferedSoon = async () => {
    // Gives the bar 40 frames to appear, so that false means it stayed away and not that it was
    // asked too early.
    for (let frames = 0; frames < 40 && !isOffered(); frames++) await frame()
    return isOffered()
  }
  expect(await isOfferedSoon()).toBe(false)
  await page.viewport(400, 600) // The lines get longer and fewer: nobody has scrolled.
  expect(await isOfferedSoon()).toBe(false)
  await expect
    .poll(() => {
      // Each poll also scrolls 10 pixels up, until people have moved far enough for the bar to be
      // offered.
      scroller().scrollTop -= 10
      return isOffered()
    }, patience)
    .toBe(true)
  await previous.click()
  const tops = () =>
    [...document.querySelectorAll('[data-message-role=user]')].map(row => row.getBoundingClientRect().top)
  // The question has to stop a little below the upper edge, between 20 and 60 pixels, and not
  // right at it.
  await expect.poll(() => tops().some(top => top > 20 && top < 60), patience).toBe(true)
})

test('what people open in a reply that has just come goes on below their pointer', async () => {
  const step = (index: number): MessageContentPart[] => [
    { type: 'text', text: `Step ${index}. ${LINE.repeat(3)}` },
    { type: 'tool-call', state: 'result', toolCallId: `${index}`, toolName: 'read_file' },
  ]
  const session: Session = {
    ...createSession(10),
    settings: { agentMode: { value: 'on', locked: true, lockReason: null } },
  }
  // What is passed in `more` comes last and so replaces the parts built from the steps, which the
  // finished reply below makes use of.
  const write = (steps: number, more: Partial<Message>): Session => {
    const contentParts = Array.from({ length: steps }, (_, index) => step(index)).flat()
    const reply: Message = { id: 'reply', role: 'assistant', contentParts, ...more }
    return { ...session, messages: [...session.messages, reply] }
  }
  const { show } = showList(session)
  for (let steps = 0; steps <= 12; steps++) {
    show(write(steps, { generating: true }))
    await frame()
  }
  const { contentParts } = write(12, {}).messages.at(-1) as Message
  // The reply ends: it is no longer being written and gets a closing text. Its 12 steps are then
  // found under one button.
  show(write(12, { contentParts: [...contentParts, { type: 'text', text: 'All is read.' }] }))
  const process = page.getByRole('button', { name: '12 steps' })
  await expect.element(process).toBeInViewport()
  await isAtEnd()
  await expect.poll(hasComeToRest).toBe(true)
  const topOfProcess = () => Math.round(process.element().getBoundingClientRect().top)
  const top = topOfProcess()
  // Open, closed and open again, each compared with the place before the first click. The list is
  // at its end, where following the growing height would pull the button away.
  for (const isOpen of [true, false, true]) {
    await process.click()
    await expect.element(process).toHaveAttribute('aria-expanded', `${isOpen}`)
    await frame()
    await expect.poll(hasComeToRest).toBe(true)
    expect(topOfProcess()).toBe(top)
  }
})

test('on a small screen what can be done with the last reply covers nothing of it', async () => {
  await page.viewport(280, 600)
  showList(createSession(20))
  await isAtEnd()
  const last = [...document.querySelectorAll('article')].at(-1) as HTMLElement
  const edge = (selector: string, side: 'top' | 'bottom') => last.querySelector(selector)?.getBoundingClientRect()[side]
  // If the bar is missing there is no number to compare, and if the figures are missing the NaN
  // fails, so the test can't pass without both.
  expect(edge('.message-action-bar', 'top')).toBeGreaterThanOrEqual(edge('.message-stats', 'bottom') ?? Number.NaN)
})

describe('what stands in the list', () => {
  test('system prompts can be hidden, and archived threads come first', async () => {
    const session = createSession(4)
    const prompt: Message = { id: 'prompt', role: 'system', contentParts: [{ type: 'text', text: 'Be kind' }] }
    const earlier: Message = { id: 'earlier', role: 'user', contentParts: [{ type: 'text', text: 'Long ago' }] }
    const threads = [{ id: 't', name: 'Old', createdAt: 0, messages: [earlier] }]
    showList({ ...session, threads, messages: [prompt, ...session.messages] })
    await expect.element(page.getByText('Be kind')).toBeVisible()
    expect(
      page
        .getByText(/Long ago|Question 0/)
        .elements()
        .map(element => element.textContent?.trim()),
    ).toEqual(['Long ago', 'Question 0'])

    // The setting changes while the list stands there, and the prompt has to go without the chat
    // being opened again.
    rendererApplication.settings.updateSettings({ hideSystemPromptMessage: true })
    await expect.element(page.getByText('Be kind')).not.toBeInTheDocument()
  })

  test('a message that can not be drawn shows its text, which can be copied, and leaves the others alone', async () => {
    const said: Message['contentParts'] = [{ type: 'text', text: 'What **was** said' }]
    // The second part is a text without its text, which the types forbid, hence the cast. The
    // first part is sound and is what must still be readable.
    const broken = { id: 'broken', role: 'assistant', contentParts: [...said, { type: 'text' }] } as Message
    const session = createSession(4)
    showList({ ...session, messages: [broken, ...session.messages] })
    await expect.element(page.getByRole('alert')).toMatchTextContent('Something went wrong!')
    await expect.element(page.getByText('What **was** said')).toBeVisible()
    await expect.element(page.getByText('Question 2')).toBeVisible()

    // Stands in for the real clipboard and has to be in place before the click.
    const copied = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
    await page.getByRole('article').filter({ hasText: 'was' }).getByRole('button', { name: 'Copy' }).click()
    expect(copied).toHaveBeenCalledWith(expect.stringContaining('What **was** said'))
  })

  test('a summary is one line until it is opened, and people are led into it', async () => {
    const session = createSession(40)
    const summary: Message = {
      id: 'summary',
      role: 'assistant',
      isSummary: true,
      contentParts: [{ type: 'text', text: 'They spoke of tides' }],
    }
    const { list } = showList({ ...session, messages: [summary, ...session.messages] })
    await isAtEnd()
    // The list opens at its end, 40 messages below the summary. The jump alone must bring it into
    // view and unfold it, as nobody has clicked on it.
    list.current?.scrollToMessage('summary')
    await expect.element(page.getByText('They spoke of tides')).toBeInViewport()
    expect(await findAccessibilityFaults()).toEqual([])
    await userEvent.click(page.getByRole('button', { name: 'Earlier messages summarized' }))
    await expect.element(page.getByText('They spoke of tides')).not.toBeInTheDocument()
  })
})
