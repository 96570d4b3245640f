/*
 * Checks in a browser how dialogs behave as windows and, on a narrow screen, as sheets: what
 * Escape closes, where the focus goes afterwards, what becomes of typed text, and how a sheet is
 * dragged. Small components hold the open state as an owner in the program would, because a dialog
 * closes only when its owner says so. The window is wide before each test, and tests of sheets
 * narrow it first. Positions and focus are polled, since they settle only some time after the
 * action.
 */
import { Select } from '@mantine/core'
import { useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { messageInputID } from '../../../platform/ui-state/message-input'
import { atRest, findAccessibilityFaults, showOnPage } from '../theme/test-page'
import { ActionMenu } from './action-menu/action-menu'
import { AdaptiveModal } from './adaptive-modal'
import { AdaptiveSelect } from './adaptive-select'

/**
 * The question is a sibling of the settings, not their child, so which of them is on top follows
 * from the order of opening and not from nesting.
 */
function TwoDialogs() {
  const [settings, setSettings] = useState(true)
  const [question, setQuestion] = useState(false)
  return (
    <main>
      <AdaptiveModal opened={settings} onClose={() => setSettings(false)} title="Settings">
        <Select label="Language" data={['English', 'Deutsch']} />
        <button type="button" onClick={() => setQuestion(true)}>
          Reset
        </button>
      </AdaptiveModal>
      <AdaptiveModal opened={question} onClose={() => setQuestion(false)} title="Are you sure?">
        <AdaptiveModal.Actions>
          <AdaptiveModal.CloseButton onClick={() => setQuestion(false)} />
        </AdaptiveModal.Actions>
      </AdaptiveModal>
    </main>
  )
}

/**
 * Locators are looked up anew at each use, so these serve any component here whose dialogs have
 * the same titles.
 */
const settings = page.getByRole('dialog', { name: 'Settings' })
const question = page.getByRole('dialog', { name: 'Are you sure?' })

beforeEach(() => page.viewport(1000, 700))

// The same steps at both widths, since a dialog and a sheet must agree on what Escape means.
test.each([
  ['dialogs', 1000],
  ['sheets', 600],
])('Escape closes one thing at a time: list, question, settings (%s)', async (_, width) => {
  await page.viewport(width, 700)
  showOnPage(<TwoDialogs />)
  await settings.getByRole('combobox', { name: 'Language' }).click()
  const option = page.getByRole('option', { name: 'Deutsch' })
  await expect.element(option).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(option).not.toBeInTheDocument()
  // The first Escape belongs to the open list and must not reach the dialog around it.
  await expect.element(settings).toBeVisible()

  await settings.getByRole('button', { name: 'Reset' }).click()
  await expect.element(question).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])
  await userEvent.keyboard('{Escape}')
  await expect.element(question).not.toBeInTheDocument()
  // The second one closes the question alone, though both dialogs could take the key.
  await expect.element(settings).toBeVisible()

  await userEvent.keyboard('{Escape}')
  await expect.element(settings).not.toBeInTheDocument()
})

/**
 * The Delete button is drawn only in the first stage, so it no longer exists when the question
 * closes and the focus can't return to it. "Behind" lies outside the dialogs, as a wrong place
 * where the focus could land.
 */
function VanishingOpener() {
  const [stage, setStage] = useState<'offered' | 'asked' | 'done'>('offered')
  return (
    <>
      <button type="button">Behind</button>
      <AdaptiveModal opened onClose={() => {}} title="Settings">
        {stage === 'offered' && (
          <button type="button" onClick={() => setStage('asked')}>
            Delete
          </button>
        )}
        <button type="button">Other</button>
      </AdaptiveModal>
      <AdaptiveModal opened={stage === 'asked'} onClose={() => setStage('done')} title="Are you sure?">
        <AdaptiveModal.CloseButton onClick={() => setStage('done')} />
      </AdaptiveModal>
    </>
  )
}

test('a dialog that is closed over another one leaves the keyboard there, though its button has gone', async () => {
  showOnPage(<VanishingOpener />)
  await settings.getByRole('button', { name: 'Delete' }).click()
  await expect.element(question).toBeVisible()
  await userEvent.keyboard('{Escape}')
  // Any place within the settings will do, the dialog itself included. Were the focus lost to the
  // body, this would be false.
  await expect.poll(() => settings.element().contains(document.activeElement)).toBe(true)
})

/**
 * The dialog is opened by a menu entry, which is gone by the time the dialog closes. The text area
 * has the id of the message input, by which it can be found as the place to go on.
 */
function DialogOfMenu() {
  const [opened, setOpened] = useState(false)
  return (
    <main>
      <textarea id={messageInputID} aria-label="Message" />
      <ActionMenu items={[{ text: 'Rename', onClick: () => setOpened(true) }]}>
        <button type="button">More</button>
      </ActionMenu>
      <AdaptiveModal opened={opened} onClose={() => setOpened(false)} title="Name">
        <input aria-label="Name" data-autofocus />
      </AdaptiveModal>
    </main>
  )
}

test('people write on after a dialog whose menu has gone', async () => {
  showOnPage(<DialogOfMenu />)
  await page.getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Rename' }).click()
  // The dialog's field has the focus first, so the later check can't pass on a focus that never
  // moved.
  await expect.element(page.getByRole('textbox', { name: 'Name' })).toHaveFocus()
  await atRest()
  await userEvent.keyboard('{Escape}')
  // The focus goes to the message, not to the button that opened the menu.
  await expect.element(page.getByRole('textbox', { name: 'Message' })).toHaveFocus()
})

function Opener() {
  const [opened, setOpened] = useState(false)
  return (
    <main>
      <button type="button" onClick={() => setOpened(true)}>
        report.pdf
      </button>
      <AdaptiveModal opened={opened} onClose={() => setOpened(false)} title="Report" />
    </main>
  )
}

test.each([1000, 600])('a double click opens a dialog and leaves it open (%i wide)', async width => {
  await page.viewport(width, 700)
  showOnPage(<Opener />)
  // The first click opens the dialog. The second comes 50 milliseconds later, when the dialog may
  // already lie over the button, and must not count as a click beside it.
  await page.getByRole('button', { name: 'report.pdf' }).dblClick({ delay: 50 })
  await atRest()
  const report = page.getByRole('dialog', { name: 'Report' })
  await expect.element(report).toBeVisible()
  // A later click in the corner does close it. `force` is needed because the body is covered by
  // what lies over it.
  await userEvent.click(document.body, { position: { x: 5, y: 5 }, force: true })
  await expect.element(report).not.toBeInTheDocument()
})

/**
 * The field has no state in React: its text lives in the element alone, and so shows whether the
 * element was kept or made anew.
 */
function Note() {
  const [opened, setOpened] = useState(true)
  return (
    <>
      <button type="button" onClick={() => setOpened(true)}>
        Again
      </button>
      <AdaptiveModal opened={opened} onClose={() => setOpened(false)} title="Note">
        <input aria-label="Text" />
      </AdaptiveModal>
    </>
  )
}

test('what people write stays when the window gets narrow, and is gone when they open the dialog again at once', async () => {
  showOnPage(<Note />)
  const text = page.getByRole('textbox', { name: 'Text' })
  await text.fill('Hello')
  // Crosses from dialog to sheet while open. The text survives only if the field isn't mounted
  // again.
  await page.viewport(500, 700)
  await expect.element(text).toHaveValue('Hello')
  await atRest()
  await userEvent.keyboard('{Escape}')
  // Clicked through the DOM right after Escape, without waiting for the button to be within reach,
  // so that the dialog opens again while it may still be closing.
  for (const button of document.querySelectorAll('button')) if (button.textContent === 'Again') button.click()
  await expect.element(text).toHaveValue('')
})

/**
 * The text is 2000 pixels high, more than the window, so the sheet reaches its greatest height.
 * Closing is both reported to the test and carried out.
 */
function LongSheet({ onClose, onGone }: { onClose: () => void; onGone: () => void }) {
  const [opened, setOpened] = useState(true)
  const close = () => {
    onClose()
    setOpened(false)
  }
  return (
    <AdaptiveModal opened={opened} onClose={close} onExitTransitionEnd={onGone} title="Long">
      <p style={{ height: 2000 }}>text</p>
    </AdaptiveModal>
  )
}

test('a sheet is at most 85 % high, scrolls, and goes when its handle is dragged down', async () => {
  await page.viewport(400, 600)
  const closed = vi.fn()
  const gone = vi.fn()
  showOnPage(<LongSheet onClose={closed} onGone={gone} />)
  const sheet = page.getByRole('dialog', { name: 'Long' })
  // 85 % of 600 is 510, which leaves 90 above the sheet.
  await expect.poll(() => sheet.element().getBoundingClientRect().top).toBe(90)

  const handle = page.getByTestId('sheet-handle').element()
  const drag = (type: string, clientY: number) =>
    handle.dispatchEvent(new PointerEvent(type, { pointerId: 1, clientY, bubbles: true }))
  // The browser knows no active pointer with this id, as the events are made by hand, and the real
  // method would throw.
  handle.setPointerCapture = () => {}
  drag('pointerdown', 100)
  drag('pointermove', 300)
  // Dragging 200 pixels down decides nothing yet; letting go does.
  expect(closed).not.toHaveBeenCalled()
  drag('pointerup', 300)
  await expect.element(sheet).not.toBeInTheDocument()
  expect(closed).toHaveBeenCalledTimes(1)
  // Reported once, at the end of the closing, and not again when the sheet leaves the page.
  expect(gone).toHaveBeenCalledTimes(1)
})

// The same drag as before, but the owner leaves `opened` as it is. The sheet must then not stay
// where it was let go.
test('a sheet that people decide to keep open goes back to its place', async () => {
  await page.viewport(400, 600)
  showOnPage(
    <AdaptiveModal opened onClose={() => {}} title="Long">
      <p style={{ height: 2000 }}>text</p>
    </AdaptiveModal>,
  )
  const sheet = page.getByRole('dialog', { name: 'Long' })
  const top = () => sheet.element().getBoundingClientRect().top
  await expect.poll(top).toBe(90)
  const handle = page.getByTestId('sheet-handle').element()
  handle.setPointerCapture = () => {}
  for (const [type, clientY] of [
    ['pointerdown', 100],
    ['pointermove', 300],
    ['pointerup', 300],
  ] as const) {
    handle.dispatchEvent(new PointerEvent(type, { pointerId: 1, clientY, bubbles: true }))
  }
  await expect.poll(top).toBe(90)
})

test('on a small screen a select offers its options in a sheet and reports the chosen one', async () => {
  await page.viewport(400, 600)
  const chosen = vi.fn()
  // The last two options lack a label or a value and must not be offered. The types forbid them,
  // hence the cast below.
  const data = ['one', { value: 'two', label: 'The second' }, { value: 'lost' }, { label: 'lost' }]
  showOnPage(<AdaptiveSelect label="Model" data={data as string[]} defaultValue="one" onChange={chosen} />)
  await page.getByRole('combobox', { name: 'Model' }).click()
  const sheet = page.getByRole('dialog', { name: 'Model' })
  await expect.element(sheet).toBeVisible()
  expect(
    sheet
      .getByRole('button')
      .elements()
      .map(button => button.textContent),
  ).toEqual(['one', 'The second'])

  await atRest()
  await sheet.getByRole('button', { name: 'The second' }).click()
  await expect.element(sheet).not.toBeInTheDocument()
  // The owner gets the value and the whole option, while the field shows the label.
  expect(chosen).toHaveBeenCalledWith('two', { value: 'two', label: 'The second' })
  await expect.element(page.getByRole('combobox', { name: 'Model' })).toHaveValue('The second')
})
