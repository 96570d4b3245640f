/*
 * Tests how the application's services start, pass on changes and shut down. One part uses a whole
 * test application for loading, disposal and the list of chats. The other binds single pieces, the
 * settings effects and the window focus, to small fakes that record what they are told. In both,
 * starting or stopping twice and events that come after the end matter as much as the normal
 * course.
 */
import { focusManager } from '@tanstack/react-query'
import { afterEach, expect, test, vi } from 'vitest'
import { createDefaultSettings } from '../../shared/settings/default-settings'
import { SettingsService } from '../core/settings/settings-service'
import { bindQueryHostLifecycle } from './query-lifecycle'
import { RendererSettingsEffects } from './settings-effects'
import { createTestApplication } from './test-application'

test('services load once, and stay down when they are taken down', async () => {
  const application = createTestApplication({ settings: { __version: 6, fontSize: 17 } })
  // Two calls at the same time must share one start.
  await Promise.all([application.bootstrap(), application.bootstrap()])
  expect(application.settingsStore.getState()).toMatchObject({ fontSize: 17, hydrationStatus: 'hydrated' })

  application.queryClient.setQueryData(['left'], 1)
  application.dispose()
  application.dispose()
  expect(application.queryClient.getQueryData(['left'])).toBeUndefined()
  // An update fails at once with a throw, while `bootstrap` fails through its promise, so the two
  // need different checks.
  expect(() => application.settings.updateSettings({ fontSize: 18 })).toThrow('disposed')
  await expect(application.bootstrap()).rejects.toThrow('ChatApplication has been disposed')
})

test('a new chat appears in the list that is already shown', async () => {
  const { sessions, sessionQueryBridge } = createTestApplication()
  // Loads the list first, since the test is about a cached list that gains an entry, not one read
  // afresh.
  await sessionQueryBridge.listSessionsMeta()
  const chat = await sessions.createSession({ name: 'Plans', messages: [] })
  expect(sessionQueryBridge.getCachedSessionsMeta().map(({ name }) => name)).toEqual(['Plans'])
  expect(await sessionQueryBridge.getSession(chat.id)).toBe(chat)
})

test('the main process hears of the settings that it acts on, and only of changes', async () => {
  const nothing = async () => {}
  const storage = { read: async () => null, write: nothing, flush: nothing, remove: nothing, keep: nothing }
  const settings = new SettingsService(storage, { isDesktopLike: true })
  const told: unknown[] = []
  const tell = (name: string) => async (value: unknown) => void told.push([name, value])
  const effects = new RendererSettingsEffects(settings, {
    ensureShortcutConfig: tell('shortcuts'),
    ensureProxyConfig: tell('proxy'),
    ensureAutoLaunch: tell('autoLaunch'),
  })
  // A second start must not subscribe again, or each change below would be told twice.
  effects.start()
  effects.start()
  const shortcuts = { ...createDefaultSettings().shortcuts, quickToggle: 'Alt+Space' as const }
  // Neither value may be told: no effect deals with the font size, and the missing `autoLaunch`
  // entry shows that false was no change.
  settings.updateSettings({ fontSize: 20, autoLaunch: false })
  settings.updateSettings({ proxy: 'socks5://localhost:1' })
  settings.updateSettings({ shortcuts, autoLaunch: true })
  effects.stop()
  settings.updateSettings({ proxy: undefined })
  expect(told).toEqual([
    ['proxy', { proxy: 'socks5://localhost:1' }],
    ['shortcuts', shortcuts],
    ['autoLaunch', true],
  ])
})

// The focus manager is shared by the whole module; undefined gives the decision back to its own
// detection.
afterEach(() => focusManager.setFocused(undefined))

test('the query cache follows the window, and no longer than it is bound', async () => {
  const listeners = new Set<(focused: boolean) => void>()
  let answer = (_focused: boolean) => {}
  // Resolved by hand, so that the answer about the current focus can arrive after unbinding.
  const current = new Promise<boolean>(resolve => {
    answer = resolve
  })
  const unbind = bindQueryHostLifecycle({
    focus: {
      getCurrent: () => current,
      subscribe(listener) {
        listeners.add(listener)
        return () => listeners.delete(listener)
      },
    },
  })
  for (const tell of listeners) tell(false)
  expect(focusManager.isFocused()).toBe(false)

  unbind()
  expect(listeners.size).toBe(0)
  const setFocused = vi.spyOn(focusManager, 'setFocused')
  answer(false)
  await current
  // Gives a late handler one more turn to run; without the waiting, the check could pass before it
  // had its chance.
  await Promise.resolve()
  expect(setFocused).not.toHaveBeenCalled()
})
