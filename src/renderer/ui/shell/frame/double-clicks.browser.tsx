/*
 * Checks in a real browser that a second click or a repeating Enter does not reach a control that
 * has changed since the press began. The guard listens on the window, which outlives each drawn
 * component, so it is put up before each test and taken down after it. The components report to
 * two shared mocks from their own handlers, so a press that the guard stops leaves no call behind.
 */
import { useState } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { showOnPage } from '../../render/theme/test-page'
import { guardDoubleClicks } from './double-clicks'

const removed = vi.fn()
const pressed = vi.fn()
let stop: () => void
beforeEach(() => {
  vi.clearAllMocks()
  stop = guardDoubleClicks()
})
afterEach(() => stop())

function Rows() {
  const [rows, setRows] = useState(['one', 'two', 'three'])
  const remove = (row: string) => {
    removed(row)
    setRows(rows.filter(other => other !== row))
  }
  return rows.map(row => (
    <button key={row} type="button" className="block h-8 w-40" onClick={() => remove(row)}>
      {row}
    </button>
  ))
}

/**
 * The button element stays and only its text changes, so the guard can tell the difference by name
 * alone. With a single text the next place is (0 + 1) % 1 = 0, and nothing changes.
 */
function Changing({ texts }: { texts: string[] }) {
  const [place, setPlace] = useState(0)
  const press = () => {
    pressed(texts[place])
    setPlace((place + 1) % texts.length)
  }
  return (
    <button type="button" onClick={press}>
      {texts[place]}
    </button>
  )
}

test('a double click removes one row, and leaves the next that moves up', async () => {
  showOnPage(<Rows />)
  // After the first click "two" moves up to where "one" was, and the second click lands on it.
  await page.getByText('one').dblClick()
  expect(removed.mock.calls).toEqual([['one']])
  await page.getByText('two').click()
  expect(removed.mock.calls).toEqual([['one'], ['two']])
})

test.each([
  ['a button that turns into another one is pressed once', ['Delete', 'Confirm?'], 1],
  ['a button that stays what it is can be pressed fast', ['Next'], 2],
])('%s', async (_, texts, times) => {
  showOnPage(<Changing texts={texts} />)
  await page.getByText(texts[0] ?? '').dblClick()
  expect(pressed).toHaveBeenCalledTimes(times)
})

test('an Enter that is held down answers no question that it has led to, and writes on in a text', async () => {
  showOnPage(
    <>
      <Changing texts={['Delete', 'Confirm?']} />
      <textarea />
    </>,
  )
  await expect.element(page.getByRole('button')).toBeVisible()
  await userEvent.tab()
  // One press and three repeats: the first turns "Delete" into "Confirm?", and the repeats meet a
  // name that was not pressed.
  await userEvent.keyboard('{Enter>4/}')
  expect(pressed.mock.calls).toEqual([['Delete']])
  await userEvent.tab()
  await userEvent.keyboard('{Enter>4/}')
  await expect.element(page.getByRole('textbox')).toHaveValue('\n\n\n\n')
})

test('a field is switched twice by its label', async () => {
  showOnPage(
    <label>
      Automatic <input type="checkbox" onChange={pressed} />
    </label>,
  )
  await page.getByText('Automatic').dblClick()
  expect(pressed).toHaveBeenCalledTimes(2)
})
