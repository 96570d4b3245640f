/*
 * Checks that a late answer about the system's theme cannot undo a newer choice, and that
 * compaction state is merged and dropped for each chat by itself.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { Theme } from '../../../shared/settings/settings'
import { platform } from '../desktop/platform'
import { dropCompactionUIState, getCompactionUIState, setCompactionUIState } from './compaction-state'
import { switchTheme } from './switch-theme'
import { uiStore } from './ui-store'

afterEach(() => vi.restoreAllMocks())

test('a theme chosen while the system is still asked for its own wins', async () => {
  vi.spyOn(platform, 'switchTheme').mockResolvedValue()
  // Takes over the promise's resolve function once the system is asked, so that the test decides
  // when the answer comes.
  let answer = (_isDark: boolean) => {}
  vi.spyOn(platform, 'shouldUseDarkColors').mockImplementation(
    () =>
      new Promise(resolve => {
        answer = resolve
      }),
  )
  const slow = switchTheme(Theme.System)
  await switchTheme(Theme.Light)
  // Dark arrives when the second call has already raised the counter from 1 to 2. The first call
  // sees that its number is outdated and returns before it changes the store, local storage or the
  // main process.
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
