/*
 * Drives the thinking control in a real browser page against a fresh test application. One test
 * redraws it for three models and checks the menu, the disabled button and its total absence. The
 * other follows a choice through a stored chat, from the shown label to the session's settings and
 * back after a failed write. Both redraw the same control with other models, so state left over
 * from a previous model would show up here.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { createTestApplication } from '../../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../../platform/application'
import { platform } from '../../../../platform/desktop/platform'
import { NEW_SESSION, uiStore } from '../../../../platform/ui-state/ui-store'
import { findAccessibilityFaults, showOnPage } from '../../../render/theme/test-page'
import { ThinkingEffortControl } from './thinking-effort-control'

// The UI store outlives a single test, so it goes back to its initial state first. The application
// must be set before it is bootstrapped.
beforeEach(async () => {
  uiStore.setState(uiStore.getInitialState())
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
})

const trigger = page.getByTestId('reasoning-control-trigger')
const choose = async (level: string) => {
  await trigger.click()
  await page.getByRole('menuitemradio', { name: level }).click()
}

/**
 * Returns a function that redraws the control for another model in the same chat.
 */
function show(sessionId: string, provider = 'openai', modelId = 'gpt-5') {
  const control = (provider: string, modelId: string) => (
    <ThinkingEffortControl sessionId={sessionId} provider={provider} modelId={modelId} />
  )
  const { draw } = showOnPage(control(provider, modelId))
  return (provider: string, modelId: string) => draw(control(provider, modelId))
}

test('each model offers what it can be told, and one that can not be told says why', async () => {
  const draw = show(NEW_SESSION, 'deepseek', 'deepseek-reasoner')
  await trigger.click()
  await expect.element(page.getByRole('menu')).toMatchTextContent('Thinking EffortDefaultOffOn')
  expect(await findAccessibilityFaults()).toEqual([])
  await page.getByRole('menuitemradio', { name: 'On' }).click()
  await expect.element(trigger).toHaveAccessibleName('Thinking: On')

  draw('siliconflow', 'deepseek-ai/deepseek-r1')
  await expect.element(trigger).toHaveAttribute('aria-disabled', 'true')
  await trigger.hover()
  await expect.element(page.getByText(/not exposed through the DeepSeek API style/)).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])

  draw('openai', 'gpt-4o')
  await expect.element(trigger).not.toBeInTheDocument()
})

test('a chat remembers a choice for each model, and one that could not be stored is taken back', async () => {
  const { id } = await rendererApplication.sessions.createSession({ name: 'Chat', messages: [] })
  const read = async () => (await rendererApplication.sessions.getSession(id))?.settings?.providerOptionsByModel
  const draw = show(id)
  await choose('High')
  await expect.element(trigger).toHaveAccessibleName('Thinking: High')
  draw('openai', 'gpt-5.1')
  await expect.element(trigger).toHaveAccessibleName('Thinking: Default')
  await choose('Low')
  // The hook keeps one pending choice only, so High has to come from the stored settings here.
  draw('openai', 'gpt-5')
  await expect.element(trigger).toHaveAccessibleName('Thinking: High')
  // Polled, because the label changes before the session is written.
  await expect.poll(read).toMatchObject({
    'openai:gpt-5': { openai: { reasoningEffort: 'high' } },
    'openai:gpt-5.1': { openai: { reasoningEffort: 'low' } },
  })

  // Only one write fails. Medium is dropped again, the label returns to the stored High, and a
  // toast tells of the error.
  vi.spyOn(platform, 'setStoreValue').mockRejectedValueOnce(new Error('The disk is full'))
  await choose('Medium')
  await expect.poll(() => uiStore.getState().toasts).toHaveLength(1)
  await expect.element(trigger).toHaveAccessibleName('Thinking: High')
})
