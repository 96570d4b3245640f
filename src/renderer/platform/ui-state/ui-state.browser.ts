import { afterEach, expect, test, vi } from 'vitest'
import { Theme } from '../../../shared/settings/settings'
import { platform } from '../desktop/platform'
import { dropCompactionUIState, getCompactionUIState, setCompactionUIState } from './compaction-state'
import { switchTheme } from './switch-theme'
import { uiStore } from './ui-store'

afterEach(() => vi.restoreAllMocks())

test('web browsing is chosen for each chat, and the choice goes with a new chat once', () => {
  const ui = () => uiStore.getState()
  ui().setSessionWebBrowsing('new', true)
  ui().setSessionWebBrowsing('a', false)
  expect(ui().sessionWebBrowsingMap).toEqual({ a: false })

  ui().updateCurrentWebBrowsingDisplay('b', false)
  ui().toggleSessionWebBrowsing('b')
  expect(ui()).toMatchObject({
    sessionWebBrowsingMap: { a: false, b: true },
    newSessionWebBrowsingDefault: true,
    currentWebBrowsingDisplay: { sessionId: 'b', value: true },
  })
  ui().clearSessionWebBrowsing('a')
  expect(ui().currentWebBrowsingDisplay.sessionId).toBe('b')
  ui().clearSessionWebBrowsing('b')
  expect(ui()).toMatchObject({ sessionWebBrowsingMap: {}, currentWebBrowsingDisplay: { sessionId: '', value: false } })
})

test('a theme chosen while the system is still asked for its own wins', async () => {
  vi.spyOn(platform, 'switchTheme').mockResolvedValue()
  let answer = (_isDark: boolean) => {}
  vi.spyOn(platform, 'shouldUseDarkColors').mockImplementation(
    () =>
      new Promise(resolve => {
        answer = resolve
      }),
  )
  const slow = switchTheme(Theme.System)
  await switchTheme(Theme.Light)
  answer(true)
  await slow
  expect(uiStore.getState().realTheme).toBe('light')
  expect(localStorage.getItem('initial-theme')).toBe('light')
  expect(platform.switchTheme).toHaveBeenCalledExactlyOnceWith('light')
})

test('each chat has its own state of compaction', () => {
  setCompactionUIState('a', { status: 'running' })
  setCompactionUIState('a', { streamingText: 'So far' })
  expect(getCompactionUIState('a')).toEqual({
    status: 'running',
    error: null,
    streamingText: 'So far',
    summaryMessageId: null,
  })
  dropCompactionUIState('a')
  expect(getCompactionUIState('a').status).toBe('idle')
})
