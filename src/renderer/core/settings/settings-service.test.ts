/*
 * Runs the settings service against a storage held in memory and checks what reaches listeners,
 * storage and log. The cases follow a record from loading, with changes made before and during it,
 * through repair and refusal to queued writes, removal and disposal. Writes are chained promises,
 * so the tests await flushPersistence before they look at what was stored. The last case tests the
 * functions that work out an update between two records, without a service.
 */
import { expect, test, vi } from 'vitest'
import { createDefaultSettings } from '../../../shared/settings/default-settings'
import type { Settings } from '../../../shared/settings/settings'
import { SettingsService, type SettingsStorage } from './settings-service'
import { applySettingsAction, createSettingsUpdate } from './settings-update'

const defaults = createDefaultSettings()

/** Keeps one value, as a settings file does. */
function createStorage(value?: unknown) {
  const held = { value, kept: undefined as unknown }
  // Object.assign returns held itself, so storage.value and storage.kept show what the mocks have
  // put there since.
  return Object.assign(held, {
    read: vi.fn(async () => held.value),
    write: vi.fn(async (next: unknown) => {
      held.value = next
    }),
    // Nothing to wait for, since write stores its value at once.
    flush: async () => {},
    remove: vi.fn(async () => {
      held.value = undefined
    }),
    keep: vi.fn(async (original: unknown) => {
      held.kept = original
    }),
  })
}

function createService(storage: SettingsStorage) {
  const log = vi.fn(async () => {})
  return { service: new SettingsService(storage, { isDesktopLike: true, logger: { log } }), log }
}

test('stored settings load once, and are written only after a change', async () => {
  const storage = createStorage({ __version: 6, fontSize: 20 })
  const { service } = createService(storage)
  const heard = vi.fn()
  service.subscribe(heard)
  // Both calls get the same promise, which is why the storage is read only once.
  const [settings] = await Promise.all([service.hydrate(), service.hydrate()])
  expect(settings).toEqual({ ...defaults, fontSize: 20 })
  expect(storage.read).toHaveBeenCalledOnce()
  // One call for the loaded record, with the defaults as the previous one. Loading by itself
  // writes nothing.
  expect(heard.mock.calls).toEqual([[settings, defaults]])
  await service.flushPersistence()
  expect(storage.write).not.toHaveBeenCalled()

  service.updateSettings(({ fontSize }) => ({ fontSize: fontSize + 1 }))
  await service.flushPersistence()
  expect(storage.value).toEqual({ ...defaults, fontSize: 21, __version: 6 })
})

// Each change below mixes valid entries with a broken one. Dropping just the broken one would
// silently lose stored data, so the whole change has to throw.
test('a change with one bad entry is refused, and takes no good ones with it', () => {
  const { service } = createService(createStorage())
  service.updateSettings({ providers: { openai: { apiKey: 'a' }, claude: { apiKey: 'b' } } })
  const before = service.getSettings()
  const bad: unknown[] = [
    { providers: { ...before.providers, claude: 'b' } },
    { providers: { ...before.providers, claude: { apiKey: 'b', models: [{ modelId: 'm' }, {}] } } },
    { favoritedModels: [{ provider: 'openai', model: 'm' }, { provider: 'openai' }] },
    { loftwellSlugs: { a: 'a', b: 1 } },
  ]
  for (const change of bad as Partial<Settings>[]) {
    expect(() => service.updateSettings(change), JSON.stringify(change)).toThrow()
    expect(() => createSettingsUpdate(before, { ...before, ...change }), JSON.stringify(change)).toThrow()
  }
  // Compared by identity: a refused change must not even put an equal copy in place.
  expect(service.getSettings()).toBe(before)
})

test('a change that does not fit changes nothing', async () => {
  const storage = createStorage()
  const { service } = createService(storage)
  await service.hydrate()
  const heard = vi.fn()
  service.subscribe(heard)
  // The cast gets the unsupported language past the type checker, so that the check at run time is
  // what refuses it.
  expect(() => service.updateSettings({ language: 'nl' as Settings['language'] })).toThrow()
  await service.flushPersistence()
  expect(service.getSettings()).toEqual(defaults)
  expect(heard).not.toHaveBeenCalled()
  expect(storage.write).not.toHaveBeenCalled()
})

// A threshold of 2 is not accepted and falls back to 0.6, while the key beside it survives. An
// array is no settings record at all, so everything falls back to the defaults.
test.each([
  ['with a bad field', { __version: 6, compactionThreshold: 2, serviceKey: 'secret' }],
  ['of an older version with a bad field', { __version: 2, compactionThreshold: 2, serviceKey: 'secret' }],
  ['that is no record', ['secret']],
])('a stored value %s is put aside before anything is written over it', async (_, value) => {
  const storage = createStorage(value)
  const { service, log } = createService(storage)
  const settings = await service.hydrate()
  expect(settings.serviceKey).toBe(Array.isArray(value) ? undefined : 'secret')
  expect(settings.compactionThreshold).toBe(0.6)
  // The copy is the value as it was read, including the field that was dropped from the live
  // settings.
  expect(storage.kept).toEqual(value)
  expect(log).toHaveBeenCalledOnce()
  // The log may name the fields that were dropped, but must not carry stored values such as keys.
  expect(JSON.stringify(log.mock.calls)).not.toContain('secret')

  service.updateSettings({ fontSize: 20 })
  await service.flushPersistence()
  expect(storage.value).toMatchObject({ fontSize: 20, compactionThreshold: 0.6, __version: 6 })
})

// A failed read makes hydrate reject; a failed keep is only logged, and hydrate resolves. Both
// turn writing off, since the stored value would otherwise be lost without a copy.
test.each(['read', 'keep'] as const)('when "%s" fails, changes live in memory only', async operation => {
  const stored = { compactionThreshold: 2, serviceKey: 'secret' }
  const storage = createStorage(stored)
  storage[operation].mockRejectedValue(new Error('disk on fire'))
  const { service } = createService(storage)
  service.updateSettings({ fontSize: 20 })
  if (operation === 'read') await expect(service.hydrate()).rejects.toThrow('disk on fire')
  else await service.hydrate()
  service.updateSettings({ spellCheck: false })
  await service.flushPersistence()
  expect(service.getSettings()).toMatchObject({ fontSize: 20, spellCheck: false })
  // Identity shows that the stored object was not replaced, not even by an equal one.
  expect(storage.value).toBe(stored)
})

test('changes made before the stored record arrives count at once and are made again on it', async () => {
  const storage = createStorage({ __version: 6, fontSize: 20, serviceKey: 'secret' })
  const { service } = createService(storage)
  service.updateSettings({ spellCheck: false })
  const loading = service.hydrate()
  // A change given as a function runs twice: on the default 14, giving 15 at once, and again on
  // the loaded 20, giving 21. Keeping its first result would have lost the stored size.
  service.updateSettings(({ fontSize }) => ({ fontSize: fontSize + 1 }))
  expect(service.getSettings()).toMatchObject({ spellCheck: false, fontSize: 15 })
  // Subscribed after both early changes, so the only record left to hear of is the one that
  // loading publishes.
  const heard = vi.fn()
  service.subscribe(heard)
  // Waits for the load still under way, because changes are pending on it.
  await service.flushPersistence()
  expect(await loading).toMatchObject({ spellCheck: false, fontSize: 21, serviceKey: 'secret' })
  expect(heard).toHaveBeenCalledOnce()
  // Changes repeated after loading go out together in a single write.
  expect(storage.write).toHaveBeenCalledOnce()
  expect(storage.value).toMatchObject({ spellCheck: false, fontSize: 21, serviceKey: 'secret' })
})

test('writes follow each other, and one that fails holds up none', async () => {
  const storage = createStorage()
  const { service, log } = createService(storage)
  await service.hydrate()
  const cause = new Error('disk full')
  // A cause that points to itself would send a naive walk along the chain round forever;
  // describing the error has to end.
  cause.cause = cause
  // The first write succeeds without storing, the second rejects, and later ones use the normal
  // mock again.
  storage.write.mockImplementationOnce(async () => {}).mockRejectedValueOnce(new Error('no write', { cause }))
  for (const fontSize of [15, 16, 17]) service.updateSettings({ fontSize })
  // The removal queues behind the three writes, and the write of 18 behind the removal, so the
  // record exists again at the end.
  const cleared = service.clearPersistedSettings()
  service.updateSettings({ fontSize: 18 })
  await cleared
  expect(storage.remove.mock.invocationCallOrder[0]).toBeGreaterThan(storage.write.mock.invocationCallOrder[2]!)
  await service.flushPersistence()
  // The value is encoded when the change is made, not when its turn to be written comes; otherwise
  // earlier writes would carry later sizes.
  expect(storage.write.mock.calls.map(([value]) => (value as Settings).fontSize)).toEqual([15, 16, 17, 18])
  expect(storage.value).toMatchObject({ fontSize: 18 })
  const failure = { name: 'Error', message: 'no write', cause: { name: 'Error', message: 'disk full' } }
  expect(log.mock.calls).toMatchObject([['error', 'Failed to persist settings', { error: failure }]])
})

test('a listener that fails keeps no other from hearing, and no change from being written', async () => {
  const storage = createStorage()
  const { service } = createService(storage)
  await service.hydrate()
  const heard = vi.fn()
  service.subscribe(() => {
    throw new Error('no window')
  })
  const stop = service.subscribe(heard)
  service.updateSettings({ fontSize: 20 })
  // After this the listener must miss 21, which is still written: it hears one record in all.
  stop()
  service.updateSettings({ fontSize: 21 })
  await service.flushPersistence()
  expect(heard).toHaveBeenCalledOnce()
  expect(storage.value).toMatchObject({ fontSize: 21 })
})

test('a change that a listener makes reaches the others after the one that it answers', () => {
  const { service } = createService(createStorage())
  const sizes: number[] = []
  service.subscribe(({ fontSize }) => {
    if (fontSize > 20) service.updateSettings({ fontSize: 20 })
  })
  service.subscribe(({ fontSize }) => sizes.push(fontSize))
  service.updateSettings({ fontSize: 30 })
  service.updateSettings({ fontSize: 12 })
  // While 30 is being told, the first listener's answer of 20 is only queued, so the second still
  // hears 30 first. 20 is not above 20, which ends the exchange before 12 is set.
  expect(sizes).toEqual([30, 20, 12])
})

test('switching memory, and only that, makes a new token', async () => {
  const { service } = createService(createStorage())
  const tokens = [true, false, false, undefined].map(memoryEnabled => {
    service.updateSettings({ memoryEnabled })
    return service.getSettings().memoryStateToken
  })
  // Setting true switches nothing, so there is no token yet. False makes one, a second false keeps
  // it, and clearing the field makes another.
  expect(tokens).toEqual([undefined, expect.any(String), tokens[1], expect.any(String)])
  expect(tokens[3]).not.toBe(tokens[1])
})

test('a disposed service only answers what it knows', async () => {
  const { service } = createService(createStorage())
  service.dispose()
  // Disposing twice must do no harm.
  service.dispose()
  const message = 'SettingsService has been disposed'
  expect(service.getSettings()).toEqual(defaults)
  expect(() => service.updateSettings({})).toThrow(message)
  expect(() => service.subscribe(() => {})).toThrow(message)
  await expect(service.hydrate()).rejects.toThrow(message)
  await expect(service.clearPersistedSettings()).rejects.toThrow(message)
  // Flushing is still allowed, so writes begun before disposal can be awaited.
  await service.flushPersistence()
})

test('an update between two records holds what differs', () => {
  const current = { ...defaults, proxy: 'http://proxy.test' }
  expect(createSettingsUpdate(current, { ...current })).toEqual({})
  // The unusable size becomes the default 14 and appears in the update although the current record
  // holds 14 too. A threshold of 1 is refused instead.
  expect(createSettingsUpdate(current, { ...current, fontSize: 'big' as unknown as number })).toEqual({ fontSize: 14 })
  expect(() => createSettingsUpdate(current, { ...current, compactionThreshold: 1 })).toThrow()

  const clearing = applySettingsAction(current, draft => {
    delete draft.proxy
    draft.mcp.enabledBuiltinServers.push('fetch')
  })
  // A removed field has to appear as a key with the value undefined, or applying the update would
  // not clear it. The keys are checked by themselves, since toEqual ignores undefined values.
  expect(Object.keys(clearing).sort()).toEqual(['mcp', 'proxy'])
  expect(clearing.proxy).toBeUndefined()
  // The draft is a copy down to its nested lists, so the push has not reached the current record.
  expect(current.mcp.enabledBuiltinServers).toEqual([])
  // An action may also return a whole record; only what differs from the current one is kept.
  expect(applySettingsAction(current, draft => ({ ...draft, fontSize: 20 }))).toEqual({ fontSize: 20 })
})
