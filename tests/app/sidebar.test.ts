// What people do with their chats in the sidebar, by mouse, with fingers and with the keyboard alone.
import axe from 'axe-core'
import type { CDPSession, Locator, Page } from 'playwright'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { TestId } from '../../src/renderer/ui/test-ids'
import { type Program, startProgram } from './program'
import { storeChats } from './stored-chats'

/**
 * All tests share one program and one page, and each stores its own list of chats through begin,
 * which also leaves the chat that was open. They then act by mouse, keys or touch and compare the
 * names shown, the address and the focus with what should follow. Whatever changes the page for
 * longer, such as the language or touch emulation, is put back at the end, because later tests
 * look for English names and use the same page.
 */
const WIDE = { width: 1000, height: 700 }
const NARROW = { width: 320, height: 700 }
/**
 * Addresses count from 0 over the whole list, pinned chats included: "Chat 1" is the third and
 * opens as chat-2, "Chat 2" as chat-3.
 */
const chats = [{ name: 'Pinned 1', starred: true }, { name: 'Pinned 2', starred: true }, ...listNames('Chat', 4)]
const names = chats.map(({ name }) => name)

let program: Program
let page: Page

beforeAll(async () => {
  program = await startProgram()
  page = program.page
})
afterAll(() => program?.stop())

/**
 * The text may be just a part of what the row says: in a list of 130, "Chat 2" also fits "Chat
 * 20".
 */
const row = (name: string) => page.getByTestId(TestId.sidebar.sessionItem).filter({ hasText: name })
/**
 * A row has further buttons, to pin and to archive; the first is the chat itself. In long lists
 * this also picks the topmost of several fitting rows.
 */
const link = (name: string) => row(name).getByRole('button').first()
const sidebar = () => page.getByTestId(TestId.sidebar.root)
/**
 * Reads once without waiting, so after a change it has to be polled.
 */
const shownNames = () => page.getByTestId(TestId.sidebar.sessionTitle).allInnerTexts()
const address = () => page.evaluate(() => location.hash)
const focusedText = () => page.evaluate(() => document.activeElement?.textContent ?? '')
const notice = (text: string) => page.getByRole('status').getByText(text)
/** What a screen reader says while a chat is moved: the place where it would land. */
const told = (place: string) => page.getByText(place, { exact: true }).waitFor({ state: 'attached' })

async function begin(size: { width: number; height: number }, stored: Parameters<typeof storeChats>[1] = chats) {
  await page.setViewportSize(size)
  await page.evaluate(() => location.assign('#/'))
  await storeChats(page, stored)
  // Attached is enough, since on a small screen the sidebar is still closed at this point.
  await page.getByTestId(TestId.sidebar.sessionItem).first().waitFor({ state: 'attached' })
}

function listNames(name: string, count: number) {
  return Array.from({ length: count }, (_, index) => ({ name: `${name} ${index + 1}` }))
}

describe('with the mouse', () => {
  test('a chat is opened, then renamed by a double click and pinned; one that was not open is only opened', async () => {
    await begin(WIDE)
    // The chat is not open yet, so the double click may open it but must not begin a renaming.
    await row('Chat 1').getByText('Chat 1').dblclick()
    await expect.poll(address).toBe('#/session/chat-2')
    const field = row('Chat 1').getByRole('textbox')
    expect(await field.count()).toBe(0)

    await row('Chat 1').getByText('Chat 1').dblclick()
    await field.fill('Not this')
    await field.press('Escape')
    await field.waitFor({ state: 'detached' })
    await row('Chat 1').getByText('Chat 1').dblclick()
    await field.fill('   ')
    // The click elsewhere takes the focus from the field. A name of nothing but spaces is then
    // dropped, and the old one stays, as after Escape.
    await page.getByRole('main').click()
    await field.waitFor({ state: 'detached' })
    expect(await shownNames()).toEqual(names)

    await row('Chat 1').getByText('Chat 1').dblclick()
    await field.fill(' 東京 ')
    // This Enter belongs to the input method and only ends the word, so the field has to stay open
    // until the next one.
    await field.dispatchEvent('keydown', { key: 'Enter', isComposing: true })
    expect(await field.count()).toBe(1)
    await field.press('Enter')
    await page.getByRole('heading', { name: '東京' }).waitFor()
    await row('東京').getByRole('button', { name: 'Pin' }).click()
    await expect.poll(async () => (await shownNames()).indexOf('東京')).toBeLessThan(3)
    await page.reload()
    await row('東京').waitFor()
  })

  test('a name that is being typed counts when its chat scrolls out of sight', async () => {
    await begin(WIDE, listNames('Chat', 130))
    await link('Chat 2').focus()
    await page.keyboard.press('F2')
    await page.keyboard.type('Half typed')
    // The wheel acts on what lies under the pointer, so the pointer has to be over the sidebar
    // first.
    await sidebar().hover()
    await page.mouse.wheel(0, 3000)
    // Rows far out of sight are taken out of the document, and the field goes with its row; the
    // name must have been kept before that.
    await row('Half typed').waitFor({ state: 'detached' })
    await page.mouse.wheel(0, -3000)
    await row('Half typed').waitFor()
    expect(await row('Half typed').getByRole('textbox').count()).toBe(0)
  })

  test('a chat is pinned, archived and brought back', async () => {
    await begin(WIDE)
    await row('Chat 3').hover()
    await row('Chat 3').getByRole('button', { name: 'Pin' }).click()
    // Sorted, because only membership among the three pinned chats counts here, not their order.
    await expect.poll(async () => (await shownNames()).slice(0, 3).sort()).toEqual(['Chat 3', 'Pinned 1', 'Pinned 2'])

    await link('Chat 2').click()
    await expect.poll(address).toBe('#/session/chat-3')
    await row('Chat 2').getByRole('button', { name: 'Archive' }).click()
    await row('Chat 2').waitFor({ state: 'detached' })
    // The archived chat was the open one, so the program leaves it for the start page. Undo brings
    // the row back, and a separate button opens the chat again.
    await expect.poll(address).toBe('#/')
    await page.getByRole('button', { name: 'Undo' }).click()
    await notice('Chat restored').waitFor()
    await row('Chat 2').waitFor()
    await page.getByRole('button', { name: 'Open' }).click()
    await expect.poll(address).toBe('#/session/chat-3')
  })

  test('a chat is dragged to its place among its own kind', async () => {
    await begin(WIDE)
    // Chat 3 is fifth of six, after two pinned chats and Chats 1 and 2. Chat 1 takes that place,
    // and Chats 2 and 3 move up by one.
    await drag(link('Chat 1'), link('Chat 3'), 'Chat 1: 5 / 6')
    const moved = ['Pinned 1', 'Pinned 2', 'Chat 2', 'Chat 3', 'Chat 1', 'Chat 4']
    await expect.poll(shownNames).toEqual(moved)
    // A chat that is not pinned is let go at the top, and yet the list expected below still has
    // Chat 2 in third place: pinned chats stay ahead of the others.
    await drag(link('Chat 2'), link('Pinned 1'), 'Chat 2: 1 / 6')
    await drag(link('Pinned 2'), link('Pinned 1'), 'Pinned 2: 1 / 6')
    moved.splice(0, 2, 'Pinned 2', 'Pinned 1')
    await expect.poll(shownNames).toEqual(moved)
    // Letting go after a drag must not count as a click that opens the chat.
    expect(await address()).toBe('#/')
    await page.reload()
    await expect.poll(shownNames).toEqual(moved)
  })

  test('the edge is dragged within its limits, in both directions of writing', async () => {
    await begin(WIDE)
    const width = async () => (await sidebar().boundingBox())?.width
    // The limits are 200 and 500. Pulling far beyond them stops at the limit, and the next drag
    // starts from the edge as it then stands: 200 and 100 make 300.
    await dragEdge(-400)
    await expect.poll(width).toBe(200)
    await dragEdge(100)
    await expect.poll(width).toBe(300)
    await page.reload()
    await expect.poll(width).toBe(300)
    await page.evaluate(() => document.documentElement.setAttribute('dir', 'rtl'))
    await setLanguage('ar')
    // In Arabic the sidebar stands on the right, so moving its edge to the right makes it
    // narrower: 300 less 40 is 260. The arrow key below does the same by 10.
    await dragEdge(40)
    await expect.poll(width).toBe(260)
    await dragEdge(-900)
    await expect.poll(width).toBe(500)
    await page.getByRole('separator').press('ArrowRight')
    await expect.poll(width).toBe(490)
    await setLanguage('en')
  })
})

test('with the keyboard alone a chat is found, renamed, moved, pinned and archived', async () => {
  await begin(WIDE)
  await page.getByTestId(TestId.sidebar.collapse).focus()
  await page.keyboard.press('Tab')
  await expect.poll(focusedText).toContain('Pinned 1')
  await page.keyboard.press('End')
  await expect.poll(focusedText).toContain('Chat 4')
  await page.keyboard.press('ArrowUp')
  await expect.poll(focusedText).toContain('Chat 3')

  await page.keyboard.press('F2')
  // F2 leaves the old name selected, so that typing replaces it: the list further down shows
  // exactly "Chat three".
  await page.keyboard.type('Chat three')
  await page.keyboard.press('Enter')
  await expect.poll(focusedText).toContain('Chat three')

  await page.keyboard.press('Space')
  await told('Chat three: 5 / 6')
  // The keys move it from the place where it was drawn.
  await page.locator('.session-overlay').waitFor()
  // The first callback runs before its frame is painted, the second one after that, so by then the
  // lifted chat has been drawn once.
  await page.evaluate(() => new Promise(drawn => requestAnimationFrame(() => requestAnimationFrame(drawn))))
  await page.keyboard.press('ArrowUp')
  await told('Chat three: 4 / 6')
  await page.keyboard.press('Space')
  // One step up from the fifth place to the fourth, past Chat 2.
  await expect.poll(async () => (await shownNames()).slice(2)).toEqual(['Chat 1', 'Chat three', 'Chat 2', 'Chat 4'])
  await expect.poll(focusedText).toContain('Chat three')

  // From a chat, Tab goes to its own buttons, first the one that pins and then the one that
  // archives.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await expect.poll(async () => (await shownNames()).slice(0, 3)).toContain('Chat three')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await row('Chat three').waitFor({ state: 'detached' })
  await expect.poll(focusedText).toMatch(/Pinned|Chat/)
  await link('Chat 2').focus()
  await page.keyboard.press('Enter')
  await expect.poll(address).toBe('#/session/chat-3')

  await link('Chat 2').focus()
  // One step back leaves the whole list, though three chats stand above this one: arrows move
  // within the list, Tab does not stop at each chat.
  await page.keyboard.press('Shift+Tab')
  await expect.poll(() => page.evaluate(() => document.activeElement?.getAttribute('aria-label'))).toBe('Collapse')
})

describe('with a finger, on a small screen', () => {
  let touches: CDPSession

  beforeAll(async () => {
    touches = await page.context().newCDPSession(page)
    await touches.send('Emulation.setTouchEmulationEnabled', { enabled: true, maxTouchPoints: 1 })
  })
  afterAll(() => touches?.send('Emulation.setTouchEmulationEnabled', { enabled: false }))

  const touch = async (type: 'touchStart' | 'touchMove', target: Locator) => {
    // A trial click makes all the checks of a click without clicking. The centre is measured only
    // afterwards, since a row still sliding in would be somewhere else by the time of the touch.
    if (type === 'touchStart') await target.click({ trial: true }) // waits until it has come to rest
    const touchPoints = [await centerOf(target)]
    await touches.send('Input.dispatchTouchEvent', { type, touchPoints })
  }
  // The protocol wants an empty list of points at the end of a touch.
  const letGo = () => touches.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  const tap = async (target: Locator) => {
    await touch('touchStart', target)
    await letGo()
  }

  test('holding a chat opens its menu, and moving chats is a mode of its own', async () => {
    await begin(NARROW)
    await page.getByRole('button', { name: 'Expand' }).click()
    await link('Chat 2').waitFor()
    // The finger stays down until the menu shows; lifted at once, this would be the tap that opens
    // a chat.
    await touch('touchStart', link('Chat 2'))
    await page.getByRole('menuitem', { name: 'Pin' }).waitFor()
    await letGo()
    await tap(page.getByRole('menuitem', { name: 'Adjust order' }))
    await page.getByRole('button', { name: 'Adjust order: Chat 2' }).waitFor()
    await page.getByRole('menu').waitFor({ state: 'detached' })

    await touch('touchStart', row('Chat 2'))
    await told('Chat 2: 4 / 6')
    await touch('touchMove', row('Chat 4'))
    await told('Chat 2: 6 / 6')
    await letGo()
    const moved = ['Pinned 1', 'Pinned 2', 'Chat 1', 'Chat 3', 'Chat 4', 'Chat 2']
    await expect.poll(shownNames).toEqual(moved)

    // While the order is being adjusted a tap opens nothing, which the unchanged address shows
    // after Done. The same tap on Chat 1 then opens it and closes the sidebar.
    await tap(row('Chat 3'))
    await tap(page.getByRole('button', { name: 'Done' }))
    await link('Chat 1').waitFor()
    expect(await address()).toBe('#/')
    await tap(link('Chat 1'))
    await expect.poll(address).toBe('#/session/chat-2')
    await sidebar().waitFor({ state: 'hidden' })
  })
})

test('a long list comes in pieces while it is scrolled', async () => {
  await begin(WIDE, listNames('Chat', 130))
  await page.getByTestId(TestId.sidebar.collapse).focus()
  await page.keyboard.press('Tab')
  await expect.poll(focusedText).toContain('Chat 1')
  await expect
    .poll(async () => {
      // Each press reaches only the last chat that has been loaded, so it is repeated until the
      // 130th is there.
      await page.keyboard.press('End')
      return focusedText()
    })
    .toContain('Chat 130')
})

test('whoever has archived more than 600 chats is asked to clean them up', async () => {
  // With 599 in store, the first chat archived makes 600 and brings just a notice; the second
  // makes 601 and brings the question.
  const archived = listNames('Archived', 599).map(chat => ({ ...chat, hidden: true, archivedAt: 1 }))
  await begin(WIDE, [...listNames('Chat', 2), ...archived])
  const archive = async (name: string) => {
    await row(name).hover()
    await row(name).getByRole('button', { name: 'Archive' }).click()
    await row(name).waitFor({ state: 'detached' })
  }
  await archive('Chat 1')
  await notice('Archived. Manage archived chats in Settings.').waitFor()
  expect(await page.getByRole('dialog').count()).toBe(0)
  await archive('Chat 2')
  await page.getByRole('dialog').getByRole('button', { name: 'Clean up' }).click()
  await page.getByRole('dialog', { name: 'Settings' }).waitFor()
  await page.keyboard.press('Escape')
})

test.each([
  ['light', 'en', WIDE],
  ['dark', 'ar', WIDE],
  ['dark', 'en', NARROW],
] as const)('nobody is shut out: %s, %s, %o', async (theme, language, size) => {
  await begin(size)
  await setLanguage(language, theme)
  await page.evaluate(() => location.assign('#/session/chat-2'))
  // Compared by identity, which works because the table above passes the very same object.
  if (size === NARROW) await page.getByRole('button', { name: 'Expand' }).click()
  await link('Chat 1').hover()
  // The imported axe lives in the test process; running its source gives the page an axe of its
  // own.
  await page.evaluate(axe.source)
  const faults = await page.evaluate(async testId => {
    const sidebar = document.querySelector(`[data-testid=${testId}]`)
    // Colours measured halfway through a fade could count as too faint. allSettled is used because
    // the promise of an animation that is cancelled rejects.
    await Promise.allSettled(sidebar?.getAnimations({ subtree: true }).map(({ finished }) => finished) ?? [])
    const { violations } = await (globalThis as unknown as { axe: typeof axe }).axe.run(`[data-testid=${testId}]`)
    // Each fault becomes one line with its rule and the start of its element, so a failing
    // comparison with the empty list shows what to look for.
    return violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html.slice(0, 200)}`))
  }, TestId.sidebar.root)
  expect(faults).toEqual([])
  await setLanguage('en')
})

async function centerOf(target: Locator) {
  const box = await target.boundingBox()
  // Without a box there is no point to press, and stopping here names the cause sooner than a
  // later wait that runs out.
  if (!box) throw new Error('It is not on screen')
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 }
}

/** Lets go when the list has told where it would put the chat. */
async function drag(from: Locator, to: Locator, place: string) {
  await to.hover({ trial: true }) // Until the rows have come to rest.
  const end = await centerOf(to)
  await from.hover()
  await page.mouse.down()
  // Several small moves, as a hand makes them, instead of a single jump.
  await page.mouse.move(end.x, end.y, { steps: 5 })
  await told(place)
  await page.mouse.up()
  await told('Done')
}

/**
 * The distance is in pixels of the window: negative is to the left, whichever way the language is
 * written.
 */
async function dragEdge(distance: number) {
  const { x, y } = await centerOf(page.getByRole('separator'))
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + distance, y, { steps: 3 })
  await page.mouse.up()
}

async function setLanguage(language: string, theme = 'light') {
  // Dark is stored as 0 and light as 1, while the page shows the theme by name on its root
  // element, which is what the wait below looks for.
  const settings = { __version: 6, languageInited: true, language, theme: theme === 'dark' ? 0 : 1 }
  await page.evaluate(
    settings => parlaneBridge?.invoke('setStoreValue', 'settings', JSON.stringify(settings)),
    settings,
  )
  await page.reload()
  await page.locator(`html[data-theme=${theme}][lang=${language}]`).waitFor()
}
