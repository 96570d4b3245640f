/*
 * Checks in a real browser that revealing a paused step finds it, scrolls to it and opens it, and
 * that the highlight ends when it should. A small step component ties the hooks together as a
 * reply would, while scrolling is mocked and written to two shared lists. Time is faked, so the
 * tests move the clock themselves and then wait for real frames until the page has caught up.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { uiStore } from '../../../../platform/ui-state/ui-store'
import { showOnPage } from '../../../render/theme/test-page'
import {
  flashApprovalCardHighlight,
  revealPausedStep,
  useApprovalCardHighlighted,
  useAutoExpandOnSignal,
  usePausedStepElementRegistration,
} from './paused-step'

const scrolled: string[] = []
const led: string[] = []
beforeEach(() => {
  // Animation frames stay real, because the helper that waits for the page to be drawn depends on
  // them.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  vi.spyOn(Element.prototype, 'scrollIntoView').mockImplementation(function (this: Element) {
    scrolled.push(this.id)
  })
  // The push returns the new length, which is above 0, so the call is noted and reported as
  // successful in one go.
  const scrollToMessage = (_: string, { messageId }: { messageId: string }) => led.push(messageId) > 0
  uiStore.setState({ messageScrolling: { scrollToIndex() {}, scrollToMessage } })
  // Emptied in place, as the mocks and the tests share these very arrays.
  scrolled.length = led.length = 0
})
afterEach(() => {
  uiStore.setState({ messageScrolling: null })
  vi.useRealTimers()
})

function Step({ id, call }: { id: string; call: string }) {
  const root = usePausedStepElementRegistration<HTMLButtonElement>('chat', 'reply', call, true)
  const isHighlighted = useApprovalCardHighlighted('chat', 'reply', call)
  const [isOpen, setOpen] = useAutoExpandOnSignal(isHighlighted)
  return (
    <button ref={root} type="button" id={id} onClick={() => setOpen(!isOpen)}>
      {isOpen ? 'open' : 'closed'}
    </button>
  )
}

/** Does something, and gives the page the time to show it. */
async function see<Result>(change: () => Result): Promise<Awaited<Result>> {
  const result = await change()
  // The first frame's callback runs before that frame is painted. The second one comes after it,
  // when the change is on screen.
  await new Promise(drawn => requestAnimationFrame(() => requestAnimationFrame(drawn)))
  return result
}

/** Resolves when people are there, or nowhere. */
async function reveal(call: string, milliseconds: number): Promise<void> {
  // Awaited only after the clock has moved: the reveal sleeps on faked timeouts and would never
  // end otherwise.
  const revealing = revealPausedStep('chat', 'reply', call)
  await see(() => vi.advanceTimersByTimeAsync(milliseconds))
  await revealing
}
const pass = (milliseconds: number) => see(() => vi.advanceTimersByTimeAsync(milliseconds))
const read = (id: string) => document.getElementById(id)?.textContent

test('people are led to a step that comes into the page on the way, and to none that never comes', async () => {
  const { draw } = await see(() => showOnPage(null))
  const revealing = revealPausedStep('chat', 'reply', 'a')
  expect(led).toEqual(['reply'])
  // Lookups come every 50 ms, so those at 50, 100 and 150 find nothing. The step is drawn at 160
  // and found at 200, after another 40. It is open by then, but the scroll waits a further 250 ms
  // for the details to unfold.
  await pass(160)
  await see(() => draw([<Step key="first" id="first" call="a" />, <Step key="second" id="second" call="a" />]))
  await pass(40)
  expect([scrolled, read('first')]).toEqual([[], 'open'])
  await pass(250)
  await revealing
  expect(scrolled).toEqual(['first'])

  // One call may be drawn twice.
  await see(() => draw([<Step key="second" id="second" call="a" />]))
  // The first copy has left the page and its registration with it, so the remaining one is found
  // at once and only the 250 ms pass.
  await reveal('a', 250)
  // Twelve lookups at 50 ms make 600 ms, after which the search gives up without scrolling.
  await reveal('gone', 600)
  expect(scrolled).toEqual(['first', 'second'])
})

test('the last step that people asked for stands out for five seconds, and they may close it meanwhile', async () => {
  await see(() => showOnPage([<Step key="a" id="a" call="a" />, <Step key="b" id="b" call="b" />]))
  await see(() => flashApprovalCardHighlight('chat', 'reply', 'a'))
  await pass(2000)
  await see(() => flashApprovalCardHighlight('chat', 'reply', 'b'))
  // This is 6900 ms after a was highlighted and 4900 after b. The timer of a, due at 5000, must
  // have been cleared, or it would have closed b as well.
  await pass(4900)
  expect([read('a'), read('b')]).toEqual(['closed', 'open'])
  await see(() => document.getElementById('b')?.click())
  expect(read('b')).toBe('closed')
  // Completes b's five seconds. The signal has to drop first, since a step opens again only when
  // the signal changes.
  await pass(100)
  await see(() => flashApprovalCardHighlight('chat', 'reply', 'b'))
  expect(read('b')).toBe('open')
})
