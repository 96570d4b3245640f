/*
 * Checks the token menu in a real browser: what the gauge writes around its thresholds, which rows
 * and items the menu has, and how pointer, keyboard and focus behave. The helper lays a test's
 * properties over one base set and puts a text field before the menu, so that a test can start
 * with the focus outside and move on by Tab.
 */
import type { ComponentProps } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { findAccessibilityFaults, showOnPage } from '../../../render/theme/test-page'
import { TokenUsageMenu } from './token-usage-menu'

type MenuProps = ComponentProps<typeof TokenUsageMenu>

/**
 * Has neither callback, so the switch and the compress item are missing until a test passes one.
 */
const usage: MenuProps = {
  currentInputTokens: 8,
  isCurrentInputApproximate: false,
  contextTokens: 2000,
  isContextApproximate: false,
  totalTokens: 2008,
  isCalculating: false,
  messageCount: 10,
  pendingMessageCount: 0,
  contextWindow: 128_000,
  maxContextMessageCount: Number.MAX_SAFE_INTEGER,
  autoCompactionEnabled: true,
  isCompacting: false,
}
const gauge = page.getByRole('button', { name: 'Estimated Token Usage' })
const menu = page.getByRole('menu')

function show(properties: Partial<MenuProps>, appearance = {}) {
  return showOnPage(
    <>
      <input aria-label="Message" />
      <TokenUsageMenu {...usage} {...properties} />
    </>,
    appearance,
  )
}

beforeEach(() => page.viewport(1000, 700))

// The share is rounded before it is compared, and a limit must be exceeded: 12,900 of 128,000 is
// 10.08, so 10, and shows no percentage, while 13,440 is 10.5, so 11, and does. Likewise 103,039
// rounds to 80, but one token more makes 80.5, so 81, and warns.
test.each<[number, string, boolean]>([
  [0, '0', false],
  [12_900, '13K', false],
  [13_440, '13K (11%)', false],
  [103_039, '103K (80%)', false],
  [103_040, '103K (81%)', true],
])('of a window of 128K, %i tokens show "%s"', async (totalTokens, text, isWarning) => {
  show({ totalTokens })
  await expect.element(gauge).toMatchTextContent(`Estimated Token Usage: ${text}`)
  expect(gauge.element().matches('.text-tint-error')).toBe(isWarning)
})

test('the menu tells what is counted already, and how many messages go along at most', async () => {
  // Three of ten messages are pending, hence 7/10. Either of the two flags is enough to give the
  // total its tilde.
  show({ pendingMessageCount: 3, isContextApproximate: true, isCalculating: true, maxContextMessageCount: 12 })
  await gauge.click()
  const rows = ['Current input:8', 'Context:(7/10) ~2K', 'Context messages:10 / 12', 'Total:~2K', 'Model limit:128K']
  for (const row of rows) await expect.element(menu).toMatchTextContent(row)
  await expect.element(page.getByRole('menuitemcheckbox')).not.toBeInTheDocument()
})

test('a chat has its own switch for summaries, also by keyboard', async () => {
  const onAutoCompactionChange = vi.fn()
  show({ onAutoCompactionChange })
  await page.getByLabelText('Message').click()
  await expect.element(menu).not.toBeInTheDocument() // The pointer may have rested on the gauge.
  await userEvent.tab()
  await userEvent.keyboard('{Enter}')
  const item = page.getByRole('menuitemcheckbox', { name: 'Auto Compaction' })
  await expect.element(item).toHaveFocus()
  await expect.element(item).toBeChecked()
  await userEvent.keyboard(' ')
  // The base says true, so a press asks for the opposite.
  expect(onAutoCompactionChange).toHaveBeenCalledWith(false)
  await expect.element(item).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])
})

test('whoever writes while the pointer rests on the gauge writes on', async () => {
  show({ onAutoCompactionChange: () => {} })
  const field = page.getByLabelText('Message')
  await field.click()
  await gauge.hover()
  await expect.element(menu).toBeVisible()
  // Keys go to whatever has the focus, so this fails if opening by hover takes it from the field.
  await userEvent.keyboard('Hello')
  await expect.element(field).toHaveValue('Hello')
})

test('the menu closes for whoever goes there and presses at once', async () => {
  const onCompressClick = vi.fn()
  show({ onCompressClick })
  await gauge.click()
  await page.getByRole('menuitem', { name: 'Compress Conversation' }).click()
  expect(onCompressClick).toHaveBeenCalled()
  await expect.element(menu).not.toBeInTheDocument()
})
