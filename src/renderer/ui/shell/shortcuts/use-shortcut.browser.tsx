/*
 * Tries the shortcuts and focus rules of useShortcut in a real browser, on a page with a message
 * box, a search box and a button. Before each test the navigation and the window's focus event are
 * replaced: paths land in `opened`, and a plain call brings the window forward. `press` dispatches
 * a bare keydown, which shows whether the browser's default was prevented but types nothing;
 * `userEvent` types for real. Some actions finish after the key press, so their results are
 * polled.
 */
import type { ReactNode } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createTestApplication } from '../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { messageInputID } from '../../../platform/ui-state/message-input'
import { registerNavigation } from '../../../platform/ui-state/navigation'
import { registerSettingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { uiStore } from '../../../platform/ui-state/ui-store'
import { showOnPage } from '../../render/theme/test-page'
import { useShortcut } from './use-shortcut'

/**
 * The last entry doubles as the current path, which is '/' while the list is empty.
 */
const opened: string[] = []
let bringWindowForward = () => {}

function Screen({ dialog }: { dialog?: ReactNode }) {
  useShortcut()
  return (
    <main>
      <textarea id={messageInputID} aria-label="Message" />
      <input aria-label="Search" />
      <button type="button">Pin</button>
      {dialog}
    </main>
  )
}

const question = <div role="dialog">Delete it?</div>
const settings = (
  <div role="dialog" data-settings>
    Settings
  </div>
)

beforeEach(async () => {
  opened.length = 0
  await page.viewport(1000, 700)
  setRendererApplication(createTestApplication())
  registerNavigation(
    path => void opened.push(path),
    () => opened.at(-1) ?? '/',
  )
  vi.spyOn(platform, 'onWindowFocused').mockImplementation(callback => {
    bringWindowForward = callback
    return () => {
      bringWindowForward = () => {}
    }
  })
})

const input = page.getByRole('textbox', { name: 'Message' })
const search = page.getByRole('textbox', { name: 'Search' })

/** Answers whether the browser would still act on the key. */
function press(key: string, code: string, changes: KeyboardEventInit = {}): boolean {
  const target = document.activeElement ?? document.body
  // Without `cancelable`, preventDefault would have no effect and every press would seem left to
  // the browser. `changes` come last, so that a test can override Ctrl as well.
  const event = { key, code, ctrlKey: true, bubbles: true, cancelable: true, ...changes }
  // False means prevented. runShortcut is async but calls preventDefault before its first await,
  // so the answer is settled when dispatchEvent returns.
  return target.dispatchEvent(new KeyboardEvent('keydown', event))
}

test('the browser gets none of the keys, also where there is nothing to do', async () => {
  showOnPage(<Screen />)
  await expect.element(input).toBeVisible()
  expect(press('n', 'KeyN')).toBe(false)
  expect(opened).toEqual(['/'])
  expect(press('N', 'KeyN', { shiftKey: true })).toBe(false)
  expect(opened).toEqual(['/'])

  // The character is Cyrillic here, so it is the code that has to match K.
  expect(press('л', 'KeyK')).toBe(false)
  expect(uiStore.getState().openSearchDialog).toBe(true)
  press('k', 'KeyK')
  expect(uiStore.getState().openSearchDialog).toBe(false)

  expect(press('c', 'KeyC')).toBe(true)
  expect(press('k', 'KeyK', { isComposing: true })).toBe(true)
})

test('keys go through the chats and to the message box', async () => {
  const { sessions } = rendererApplication
  const chats = []
  // Created one after the other: Ctrl+1 then opens the later chat, b, and Ctrl+Tab goes on to a.
  for (const name of ['a', 'b']) chats.push(await sessions.createSession({ name, messages: [] }))
  showOnPage(<Screen />)
  await expect.element(input).toBeVisible()
  press('1', 'Digit1')
  await expect.poll(() => opened).toEqual([`/session/${chats[1]?.id}`])
  press('Tab', 'Tab')
  await expect.poll(() => opened.at(-1)).toBe(`/session/${chats[0]?.id}`)

  press('e', 'KeyE')
  await expect.element(input).toHaveFocus()
  const open = chats[0]?.id ?? ''
  const readChoice = async () => (await sessions.getSession(open))?.settings?.webBrowsing
  await expect.poll(readChoice).toBe(true)
  // From true, three presses give false, true, false. The default for new chats stays out of it,
  // since a chat is open.
  press('e', 'KeyE')
  press('e', 'KeyE')
  press('e', 'KeyE')
  await expect.poll(readChoice).toBe(false)
  expect(uiStore.getState().newSessionWebBrowsingDefault).toBe(false)
})

test('the message input has the focus when the window comes forward, unless somebody writes or the keyboard is elsewhere', async () => {
  const { draw } = showOnPage(<Screen />)
  await expect.element(input).toBeVisible()
  bringWindowForward()
  await expect.element(input).toHaveFocus()

  // A text field matches :focus-visible even when it is clicked, so the focus stays in it.
  await search.click()
  bringWindowForward()
  await expect.element(search).toHaveFocus()

  // Tab also leads out of the page and in again, which counts as coming forward.
  await userEvent.tab()
  bringWindowForward()
  const button = page.getByRole('button', { name: 'Pin' })
  await expect.element(button).toHaveFocus()
  // The button has to lose the focus first, so that it gets it back by mouse. It then doesn't
  // match :focus-visible, and the message box may take over.
  await input.click()
  await button.click()
  bringWindowForward()
  await expect.element(input).toHaveFocus()

  input.element().blur()
  draw(<Screen dialog={question} />)
  await expect.element(page.getByRole('dialog')).toBeVisible()
  bringWindowForward()
  expect(document.activeElement).toBe(document.body)
})

test('letters that nothing else takes are written in the message box, each once', async () => {
  const { draw } = showOnPage(<Screen />)
  await expect.element(input).toBeVisible()
  const pin = page.getByRole('button', { name: 'Pin' }).element() as HTMLElement
  await userEvent.keyboard('Hello')
  await expect.element(input).toHaveValue('Hello')
  pin.focus()
  await userEvent.keyboard(' {Control>}i{/Control}')
  pin.focus()
  await userEvent.keyboard('{Alt>}x{/Alt}{Enter}')
  expect(document.activeElement).toBe(pin)
  await userEvent.keyboard('!')
  await expect.element(input).toHaveValue('Hello!')

  await search.click()
  await userEvent.keyboard('sea')
  await expect.element(search).toHaveValue('sea')
  search.element().blur()
  draw(<Screen dialog={<div role="menu">Rename</div>} />)
  await expect.element(page.getByRole('menu')).toBeVisible()
  await userEvent.keyboard('r')
  await expect.element(input).toHaveValue('Hello!')
  // One that fades away takes nothing more.
  draw(<Screen dialog={<div role="menu" style={{ opacity: 0, transition: 'opacity 9s' }} />} />)
  // The menu is the same element with a new style, so it is still in the page, fading for nine
  // seconds, when the key arrives.
  pin.focus()
  await userEvent.keyboard('?')
  await expect.element(input).toHaveValue('Hello!?')
})

test('under a dialog no key moves the focus or the page', async () => {
  const { draw } = showOnPage(<Screen dialog={question} />)
  registerSettingsNavigation(() => void opened.push('settings'))
  await search.click()
  expect(press('e', 'KeyE')).toBe(false)
  press('i', 'KeyI')
  press('n', 'KeyN')
  press(',', 'Comma')
  const dialogHears = vi.fn()
  // The hook listens on the window in the capture phase and stops the event there, before it gets
  // to the document. `once` removes a listener only after a call, hence the removal by hand.
  document.addEventListener('keydown', dialogHears, { once: true })
  press('Tab', 'Tab')
  expect(dialogHears).not.toHaveBeenCalled()
  document.removeEventListener('keydown', dialogHears)
  await expect.element(search).toHaveFocus()
  expect(opened).toEqual([])

  draw(<Screen dialog={settings} />)
  await expect.element(page.getByText('Settings')).toBeVisible()
  press('n', 'KeyN')
  // Of these two keys only the comma gets through, as its check leaves out dialogs marked
  // data-settings.
  press(',', 'Comma')
  expect(opened).toEqual(['settings'])

  draw(<Screen dialog={<div inert>{question}</div>} />) // It fades away.
  await expect.element(page.getByText('Delete it?')).toBeVisible()
  // A dialog inside an inert element no longer holds the keys back.
  press('i', 'KeyI')
  await expect.element(input).toHaveFocus()
})
