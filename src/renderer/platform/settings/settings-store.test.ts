/*
 * Runs the settings store on a real settings service, with only the storage faked. Changes go in
 * through the store and are then looked for in both, since the store shows a change only after the
 * service has published it. Loading is followed through its status, for success and for failure.
 */
import { expect, test } from 'vitest'
import { createDefaultSettings } from '../../../shared/settings/default-settings'
import type { Settings } from '../../../shared/settings/settings'
import { SettingsService } from '../../core/settings/settings-service'
import { mergeProviderSettings } from './provider-settings'
import { createSettingsStore, type SettingsState } from './settings-store'

/**
 * By default nothing is stored, so the service works from its default settings.
 */
function createStore(read: () => Promise<unknown> = async () => null) {
  const nothing = async () => {}
  const storage = { read, write: nothing, flush: nothing, remove: nothing, keep: nothing }
  const service = new SettingsService(storage, { isDesktopLike: true })
  return { service, store: createSettingsStore(service) }
}

// Each row gives a name, a change and the fields expected afterwards. The 15 comes from adding 1
// to the default font size of 14.
test.each<[string, (store: ReturnType<typeof createStore>['store']) => void, Partial<Settings>]>([
  ['fields', store => store.getState().setSettings({ fontSize: 20 }), { fontSize: 20 }],
  [
    'an edited draft',
    store =>
      store.getState().setSettings(draft => {
        draft.mcp.servers = []
        delete draft.proxy
      }),
    { proxy: undefined },
  ],
  ['fields of the state', store => store.setState({ fontSize: 21 }), { fontSize: 21 }],
  [
    'a function of the state',
    store => store.setState(({ fontSize }) => ({ fontSize: fontSize + 1 })),
    { fontSize: 15 },
  ],
  [
    'an edited draft of the state',
    store =>
      store.setState((draft: SettingsState) => {
        // Nothing is returned, so the edited draft itself is the next state. Merging it over the
        // old state would bring the deleted field back.
        delete draft.proxy
      }),
    { proxy: undefined },
  ],
])('%s change the settings through the service', (_, change, expected) => {
  const { service, store } = createStore()
  // Gives the deleting rows a proxy to delete, and a language that every row must leave alone.
  service.updateSettings({ proxy: 'http://localhost:1', language: 'de' })
  change(store)
  expect(service.getSettings()).toMatchObject({ language: 'de', ...expected })
  expect(store.getState()).toMatchObject(service.getSettings())
  // The match above overlooks extra keys in the store, so a proxy left behind there would show
  // only here.
  expect('proxy' in store.getState()).toBe('proxy' in service.getSettings())
  expect(store.getState().hydrationStatus).toBe('idle')
})

test('a change that does not fit reaches neither the store nor the service', () => {
  const { service, store } = createStore()
  const before = store.getState()
  expect(() => store.setState({ compactionThreshold: 1 })).toThrow()
  expect(() => store.getState().setSettings({ language: 'xx' as Settings['language'] })).toThrow()
  expect(service.getSettings()).toEqual(createDefaultSettings())
  // The very same object: the service throws before it publishes, so the store is never set.
  expect(store.getState()).toBe(before)
})

test('stored settings arrive in the store, and their loading can be watched', async () => {
  const { store } = createStore(async () => ({ __version: 6, fontSize: 18 }))
  const loading = store.getState().hydrate()
  expect(store.getState().hydrationStatus).toBe('hydrating')
  // A second call during loading shares the first promise instead of starting another load.
  expect(store.getState().hydrate()).toBe(loading)
  expect((await loading).fontSize).toBe(18)
  expect(store.getState()).toMatchObject({ fontSize: 18, hydrationStatus: 'hydrated', hydrationError: null })
})

test('a load that fails is told to who asked and to the screens', async () => {
  const { store } = createStore(async () => {
    throw new Error('no disk')
  })
  // The caller gets the error itself, while screens get its message from the state.
  await expect(store.getState().hydrate()).rejects.toThrow('no disk')
  expect(store.getState()).toMatchObject({ hydrationStatus: 'error', hydrationError: 'no disk' })
})

test('one provider changes, the others stay', () => {
  const settings: Settings = {
    ...createDefaultSettings(),
    providers: { openai: { apiKey: 'a', apiHost: 'h' }, claude: { apiKey: 'b' } },
  }
  // The new key is laid over the old entry, so the host beside it stays.
  expect(mergeProviderSettings(settings, 'openai', { apiKey: 'c' }).providers).toEqual({
    openai: { apiKey: 'c', apiHost: 'h' },
    claude: { apiKey: 'b' },
  })
  // There is no entry for this provider yet, so the function receives undefined, which String
  // turns into text.
  const added = mergeProviderSettings(settings, 'new', current => ({ apiKey: String(current?.apiKey) }))
  expect(added.providers).toEqual({ ...settings.providers, new: { apiKey: 'undefined' } })
})
