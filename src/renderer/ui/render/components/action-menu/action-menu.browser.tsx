/*
 * Drives the action menu in a browser: as a drop-down, as a context menu and as a sheet on a small
 * screen. The tests draw a row that counts the clicks reaching it, and a dangerous entry whose
 * action stays pending until the test calls `finish`. That makes it possible to look at the menu
 * while the action runs. Mocks and window size are set afresh before each test, so a test that
 * needs a small screen sets it itself.
 */
import { IconTrash } from '@tabler/icons-react'
import { useState } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { atRest, findAccessibilityFaults, showOnPage } from '../../theme/test-page'
import { AdaptiveModal } from '../adaptive-modal'
import { ActionMenu } from './action-menu'
import type { ActionMenuAction } from './action-menu-items'

/**
 * Counts the clicks that get out of the menu to the row around it. React passes events from a
 * portal on to the component's parents, so this can happen even where the menu is drawn elsewhere
 * in the page.
 */
const rowClicked = vi.fn()
/**
 * Set by each call of `remove`, so a test can call it only after the entry has acted.
 */
let finish: (error?: Error) => void
const remove = vi.fn(
  () =>
    new Promise<void>((resolve, reject) => {
      // With an error the action fails, without one it succeeds.
      finish = error => (error ? reject(error) : resolve())
    }),
)
const entry: ActionMenuAction = {
  text: 'Delete',
  icon: IconTrash,
  onClick: remove,
  doubleCheck: true,
  testId: 'delete',
  confirmTestId: 'delete-confirm',
}

/**
 * The menu's state is held here, so it can be opened without a click on its child. `changes` come
 * after `entry` and win over it: `doubleCheck={false}` makes the entry act on the first click.
 */
function Row({ type, ...changes }: { type: 'auto' | 'contextual' } & Partial<ActionMenuAction>) {
  const [opened, setOpened] = useState(false)
  return (
    // biome-ignore lint/a11y: stands in for a row that opens something
    <div onClick={rowClicked}>
      <ActionMenu
        type={type}
        title="A conversation"
        opened={opened}
        onChange={setOpened}
        items={[{ text: 'Rename', onClick: () => {} }, { divider: true }, { ...entry, ...changes }]}
      >
        <button type="button">Open menu</button>
      </ActionMenu>
      <button type="button" onClick={() => setOpened(true)}>
        Open from outside
      </button>
    </div>
  )
}

/**
 * Sets the state of the row directly, which the contextual menu needs, since a click on its child
 * doesn't open it.
 */
const opener = page.getByRole('button', { name: 'Open from outside' })

beforeEach(async () => {
  vi.clearAllMocks()
  // Wide enough for "auto" to give the drop-down.
  await page.viewport(1000, 700)
})
afterEach(() => {
  // Done here so that the real clock is back even when a test fails halfway.
  vi.useRealTimers()
})

test('a menu does not stay above a dialog that a key opens', async () => {
  const draw = (opened: boolean) => (
    <>
      <Row type="auto" />
      <AdaptiveModal opened={opened} onClose={() => {}} title="Settings" />
    </>
  )
  const shown = showOnPage(draw(false))
  await opener.click()
  await expect.element(page.getByRole('menu')).toBeVisible()
  // Drawn again rather than clicked, because a click outside would close the menu by itself and
  // prove nothing.
  shown.draw(draw(true))
  await expect.element(page.getByRole('dialog')).toBeVisible()
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
})

test.each(['auto', 'contextual'] as const)('a dangerous entry acts once, on the second click (%s)', async type => {
  showOnPage(<Row type={type} />)
  await opener.click()
  // The click on the opener has reached the row as well, so the count starts again from here.
  rowClicked.mockClear()

  await page.getByTestId('delete').click()
  expect(remove).not.toHaveBeenCalled()
  const confirm = page.getByTestId('delete-confirm')
  await expect.element(confirm).toMatchTextContent('Confirm?')

  await confirm.click()
  await expect.element(confirm).toBeDisabled()
  // Sent straight to the element, as an ordinary click would wait for the entry to be enabled. The
  // action must still have run just once.
  confirm.element().dispatchEvent(new MouseEvent('click', { bubbles: true }))
  expect(remove).toHaveBeenCalledTimes(1)

  // A failed action closes the menu too, because `run` catches the error.
  finish(new Error('Disk full'))
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
  expect(rowClicked).not.toHaveBeenCalled()
})

test('an entry forgets its first click after five seconds, but never while its action runs', async () => {
  showOnPage(<Row type="auto" />)
  await opener.click()
  // The entry changes its name with the first click, so the pattern has to match both.
  const item = page.getByRole('menuitem', { name: /Delete|Confirm/ })
  await expect.element(item).toBeVisible()

  // The clock is faked after the menu is visible, so the opening still runs on real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const click = () => item.element().dispatchEvent(new MouseEvent('click', { bubbles: true }))
  click()
  await expect.element(item).toMatchTextContent('Confirm?')
  // Exactly the default patience of `useArmed`.
  vi.advanceTimersByTime(5000)
  await expect.element(item).toMatchTextContent('Delete')

  click()
  await expect.element(item).toMatchTextContent('Confirm?')
  click()
  await expect.element(item).toBeDisabled()
  // Four times the patience: the entry goes on asking because its action runs, no longer because
  // it is armed.
  vi.advanceTimersByTime(20_000)
  await expect.element(item).toMatchTextContent('Confirm?')
  expect(remove).toHaveBeenCalledTimes(1)
  finish()
})

test('on a small screen the entries come from below, and a second sheet asks', async () => {
  await page.viewport(400, 700)
  showOnPage(<Row type="auto" confirmPanelTestId="panel" />)
  await page.getByRole('button', { name: 'Open menu' }).click()
  const sheet = page.getByRole('dialog', { name: 'A conversation' })
  await expect.element(sheet).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])
  rowClicked.mockClear()

  await page.getByTestId('delete').click()
  const panel = page.getByTestId('panel')
  await expect.element(panel).toBeVisible()
  await atRest()
  await panel.getByRole('button', { name: 'Cancel' }).click()
  // Cancel takes away the question alone; the sheet with the entries stays beneath it.
  await expect.element(panel).not.toBeInTheDocument()
  await expect.element(sheet).toBeVisible()

  await page.getByTestId('delete').click()
  await expect.element(panel).toBeVisible()
  await atRest()
  await page.getByTestId('delete-confirm').click()
  // Both sheets wait for the action, so neither would go without this.
  finish()
  await expect.element(panel).not.toBeInTheDocument()
  await expect.element(sheet).not.toBeInTheDocument()
  expect(remove).toHaveBeenCalledTimes(1)
  expect(rowClicked).not.toHaveBeenCalled()
})

test('the keyboard alone opens the menu, chooses and leaves it', async () => {
  showOnPage(<Row type="auto" doubleCheck={false} />)
  await expect.element(opener).toBeVisible()
  await userEvent.tab()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('menuitem', { name: 'Rename' })).toHaveFocus()
  expect(await findAccessibilityFaults()).toEqual([])
  // One arrow is enough to get from Rename to Delete, as the divider takes no focus.
  await userEvent.keyboard('{ArrowDown}{Enter}')
  expect(remove).toHaveBeenCalledTimes(1)
  finish()
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
  // Works only if closing the menu has given the focus back to its button.
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('menuitem', { name: 'Rename' })).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
})
