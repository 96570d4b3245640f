import { useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { LazyNumberInput } from './lazy-number-input'
import { MaxContextMessageCountSlider } from './max-context-message-count-slider'
import { SliderWithInput } from './slider-with-input'

let stored: Record<string, number | undefined>

function Settings() {
  const [values, setValues] = useState<typeof stored>({ count: 150, temperature: 0.7 })
  stored = values
  const store = (name: string) => (value?: number) => setValues(before => ({ ...before, [name]: value }))
  return (
    <>
      <MaxContextMessageCountSlider value={values.count ?? 0} onChange={store('count')} />
      <SliderWithInput label="Temperature" max={2} value={values.temperature} onChange={store('temperature')} />
      <LazyNumberInput
        label="Tokens"
        min={1}
        step={1024}
        allowDecimal={false}
        value={values.tokens}
        onChange={store('tokens')}
      />
    </>
  )
}

const type = async (name: string, text: string) => {
  const field = page.getByRole('textbox', { name })
  await field.fill(text)
  await userEvent.keyboard('{Enter}')
  await expect.element(field).not.toHaveFocus()
}

test('typed numbers count when their field is left', async () => {
  showOnPage(<Settings />)
  await expect.element(page.getByRole('textbox', { name: 'Temperature' })).toHaveValue('0.7')
  expect(await findAccessibilityFaults()).toEqual([])
  const typed: [name: string, text: string, key: string, value: number | undefined][] = [
    ['Temperature', '2.5', 'temperature', 0.7],
    ['Temperature', 'warm', 'temperature', 0.7],
    ['Temperature', '', 'temperature', 0.7],
    ['Temperature', '1,2', 'temperature', 1.2],
    ['Tokens', '0', 'tokens', 1],
    ['Tokens', '16,000', 'tokens', 16_000],
    ['Tokens', '1.234.567', 'tokens', 1_234_567],
    ['Tokens', '512 or so', 'tokens', 512],
    ['Tokens', 'many', 'tokens', 512],
    ['Tokens', '', 'tokens', undefined],
    ['Max Message Count in Context', '-3', 'count', 150],
    ['Max Message Count in Context', '77', 'count', 77],
  ]
  for (const [name, text, key, value] of typed) {
    await type(name, text)
    expect(stored[key], `${name}: "${text}"`).toBe(value)
  }
})

test('numbers are counted up and down, cleared, and moved from stop to stop', async () => {
  showOnPage(<Settings />)
  const more = page.getByRole('button', { name: 'Increase' })
  for (const tokens of [1, 1025, 2049]) {
    await more.click()
    expect(stored.tokens).toBe(tokens)
  }
  await page.getByRole('button', { name: 'Clear' }).first().click()
  expect(stored.temperature).toBeUndefined()

  const slider = page.getByRole('slider', { name: 'Max Message Count in Context' })
  slider.element().focus()
  for (const [key, count] of [
    ['ArrowRight', 200],
    ['ArrowLeft', 100],
    ['End', Number.MAX_SAFE_INTEGER],
  ]) {
    await userEvent.keyboard(`{${key}}`)
    expect(stored.count).toBe(count)
  }
  await expect.element(page.getByRole('textbox', { name: 'Max Message Count in Context' })).toHaveValue('No Limit')
})
