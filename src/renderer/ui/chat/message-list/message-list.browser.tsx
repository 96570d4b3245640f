/*
 * Runs the real message list in a browser page and checks what people see: where it opens, when it
 * follows a growing reply, what is redrawn and what its rows show. Sessions are plain objects;
 * `showList` draws one and returns a `show` function that draws the next state, and `stream` calls
 * it frame by frame to imitate a reply being written. Since the list settles over several frames,
 * most checks of position poll until they hold.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import { type ComponentProps, createRef } from 'react'
import { beforeEach, describe, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { Message } from '../../../../shared/session/message'
import type { Session } from '../../../../shared/session/session'
import { createTestApplication } from '../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { useSessionLockState } from '../session-effects/use-session-lock-state'
import { MessageList, type MessageListHandle } from './message-list'

beforeEach(async () => {
  await page.viewport(900, 600)
  // Each test gets a new application, so a setting changed in one does not reach the next. It must
  // be set before `bootstrap` is called on it.
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
})

/**
 * The blank line at the end makes every repetition a paragraph of its own, so more lines mean a
 * higher row.
 */
const LINE = 'A line of a reply that goes on.\n\n'

/**
 * Ids are the indexes as strings: even ones are questions, odd ones answers, so 30 messages end
 * with the reply `29`. The random session id keeps two chats apart.
 */
function createSession(count: number, changes: Partial<Session> = {}): Session {
  const messages = Array.from({ length: count }, (_, index): Message => {
    const text = index % 2 ? `Answer ${index}. ${LINE.repeat(3)}` : `Question ${index}`
    return { id: `${index}`, role: index % 2 ? 'assistant' : 'user', contentParts: [{ type: 'text', text }] }
  })
  return { id: crypto.randomUUID(), name: 'Chat', messages, ...changes }
}

/** The chat with a longer last reply. */
function grow(session: Session, lines: number): Session {
  const last = session.messages.at(-1) as Message
  const reply: Message = { ...last, generating: true, contentParts: [{ type: 'text', text: LINE.repeat(lines) }] }
  // `with` copies the array but keeps the other message objects, so only the last one is new to
  // the list.
  return { ...session, messages: session.messages.with(-1, reply) }
}

function showList(session: Session) {
  const list = createRef<MessageListHandle>()
  // The key mounts a new list for each chat, while a later state of the same chat updates the
  // mounted one.
  const draw = (current: Session | null) => (
    <QueryClientProvider client={rendererApplication.queryClient}>
      <main className="flex h-150 flex-col">
        {current && <List key={current.id} ref={list} currentSession={current} className="flex-1" />}
      </main>
    </QueryClientProvider>
  )
  const shown = showOnPage(draw(session))
  return { list, show: (current: Session | null) => shown.draw(draw(current)) }
}

/**
 * The locks come from a hook, which has to run inside a component below the provider.
 */
function List(properties: Omit<ComponentProps<typeof MessageList>, 'sessionLocks'>) {
  return <MessageList {...properties} sessionLocks={useSessionLockState(properties.currentSession)} />
}

/**
 * Looked up on every call, because showing another chat replaces the element.
 */
const scroller = () => document.querySelector('[data-virtuoso-scroller]') as HTMLElement
const patience = { timeout: 10_000 }
/**
 * A `scrollTop` above 0 rules out a list that has not scrolled yet. The 4 pixels equal the
 * distance at which the follow controller takes up following again.
 */
const isAtEnd = () =>
  expect
    .poll(() => {
      const { scrollHeight, clientHeight, scrollTop } = scroller()
      return scrollTop > 0 && scrollHeight - clientHeight - scrollTop <= 4
    }, patience)
    .toBe(true)
const toTheEnd = page.getByRole('button', { name: 'Scroll to the bottom' })
const hasComeToRest = async () => {
  const place = scroller().scrollTop
  await frame()
  await frame()
  return scroller().scrollTop === place
}
const frame = () => new Promise(resolve => requestAnimationFrame(resolve))

/** Lets a reply grow as one that streams. */
async function stream(from: number, to: number, session: Session, show: (session: Session) => void): Promise<void> {
  // Both ends are included, so `stream(5, 20, …)` draws 16 states, one per frame.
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

  // A single pixel up must be enough to end the following.
  await userEvent.wheel(scroller(), { delta: { y: -1 } })
  // The place is noted only at rest; otherwise a glide still under way would change it and fail
  // the exact comparison below.
  await expect.poll(hasComeToRest).toBe(true)
  const place = scroller().scrollTop
  await stream(24, 32, session, show)
  expect(scroller().scrollTop).toBe(place)

  await toTheEnd.click()
  await isAtEnd()
  await stream(33, 40, session, show)
  await isAtEnd()
})

test('a chat that has just begun shows its messages while the first reply grows without a pause', async () => {
  const session = createSession(2)
  const { show } = showList(session)
  const isShown = () => {
    const row = document.querySelector('.message-row')
    return row?.checkVisibility({ visibilityProperty: true }) ?? false
  }
  // Draws a new state in every frame until the row is visible, at most 59 times. A list that
  // waited for a quiet moment before showing itself would fail here.
  for (let lines = 1; lines < 60 && !isShown(); lines++) await stream(lines, lines, session, show)
  expect(isShown()).toBe(true)
})

test('a chat opens where it was left, and one that was left at its end opens there, however much was added', async () => {
  const [first, second] = [createSession(60), createSession(60)]
  const { list, show } = showList(first)
  await isAtEnd()
  list.current?.scrollToMessage('20', 'auto')
  await expect.element(page.getByText('Question 20', { exact: true })).toBeInViewport()
  // An unknown id is refused, and the view stays at message 20.
  await expect.poll(() => list.current?.scrollToMessage('nowhere')).toBe(false)
  const top = () => page.getByText('Question 20', { exact: true }).element().getBoundingClientRect().top
  // Noted before the chat is replaced, to be compared with the place after it is opened again.
  const left = top()

  show(second)
  await isAtEnd()
  show(first)
  await expect.element(page.getByText('Question 20', { exact: true })).toBeInViewport()
  await expect.poll(() => Math.abs(top() - left)).toBeLessThan(2)

  // The second chat was left at its end; its last reply is now much longer, and it must still open
  // at the new end.
  show(grow(second, 50))
  await isAtEnd()
})

test('only the message that changes is drawn again', async () => {
  const session = createSession(30)
  const { show } = showList(session)
  await isAtEnd()
  // Turns the last message into a generating one before watching begins, so that this change is
  // not counted.
  await stream(5, 6, session, show)
  const changed = new Set<string | undefined>()
  const observer = new MutationObserver(records => {
    // Notes the id of the article around each change; changes outside any article give undefined,
    // which is removed below.
    for (const { target } of records) changed.add((target as Element).closest?.('article')?.id)
  })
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
  // Announced before the messages arrive, so the new rows are already drawn as those of a message
  // just sent.
  list.current?.setIsNewMessage(true)
  list.current?.scrollToBottom('auto')
  const sent: Message = { id: 'sent', role: 'user', contentParts: [{ type: 'text', text: 'And now?' }] }
  const reply: Message = { id: 'reply', role: 'assistant', generating: true, contentParts: [] }
  const answered = { ...session, messages: [...session.messages, sent, reply] }
  show(answered)
  await expect.poll(() => document.getElementById('sent')?.getBoundingClientRect().top, patience).toBeLessThan(120)
  // While the reply is short the question stays near the top; once it outgrows the room below, the
  // view has to follow its end.
  await stream(1, 25, answered, show)
  await isAtEnd()
})

test('on a small screen a bar leads back to what the user said before', async () => {
  await page.viewport(400, 600)
  showList(createSession(40))
  await isAtEnd()
  const previous = page.getByRole('button', { name: 'Back to previous message' })
  // The bar's button stays in the document while it is not offered; an `inert` ancestor marks
  // that.
  const isOffered = () => !previous.element().closest('[inert]')
  expect(isOffered()).toBe(false)
  await expect
    .poll(() => {
      // Moves up 10 pixels at each poll, since the bar appears only after some scrolling back.
      scroller().scrollTop -= 10
      return isOffered()
    }, patience)
    .toBe(true)
  await previous.click()
  const tops = () =>
    [...document.querySelectorAll('[data-message-role=user]')].map(row => row.getBoundingClientRect().top)
  // Some user message has to stop just below the upper edge, between 20 and 60 pixels down.
  await expect.poll(() => tops().some(top => top > 20 && top < 60), patience).toBe(true)
})

describe('what stands in the list', () => {
  test('system prompts can be hidden, archived threads come first, and a broken message leaves the others alone', async () => {
    const session = createSession(4)
    const prompt: Message = { id: 'prompt', role: 'system', contentParts: [{ type: 'text', text: 'Be kind' }] }
    // A text part without its text, which the cast lets through; drawing it fails and shows the
    // error in its row.
    const broken = { id: 'broken', role: 'assistant', contentParts: [{ type: 'text' }] } as Message
    const earlier: Message = { id: 'earlier', role: 'user', contentParts: [{ type: 'text', text: 'Long ago' }] }
    const threads = [{ id: 't', name: 'Old', createdAt: 0, messages: [earlier] }]
    showList({ ...session, threads, messages: [prompt, broken, ...session.messages] })
    await expect.element(page.getByText('Be kind')).toBeVisible()
    await expect.element(page.getByText('Something went wrong!')).toBeVisible()
    await expect.element(page.getByText('Question 2')).toBeVisible()
    expect(
      page
        .getByText(/Long ago|Question 0/)
        .elements()
        .map(element => element.textContent?.trim()),
    ).toEqual(['Long ago', 'Question 0'])

    // Changed while the list is shown, so the prompt must vanish without a new mount.
    rendererApplication.settings.updateSettings({ hideSystemPromptMessage: true })
    await expect.element(page.getByText('Be kind')).not.toBeInTheDocument()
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
    // The summary is the first of 41 messages, far outside the view; leading there must also open
    // it, as its text shows.
    list.current?.scrollToMessage('summary')
    await expect.element(page.getByText('They spoke of tides')).toBeInViewport()
    expect(await findAccessibilityFaults()).toEqual([])
    await userEvent.click(page.getByRole('button', { name: 'Earlier messages summarized' }))
    await expect.element(page.getByText('They spoke of tides')).not.toBeInTheDocument()
  })
})
