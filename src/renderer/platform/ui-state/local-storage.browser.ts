/*
 * Checks how small zustand stores get through a restart when local storage is readable, damaged,
 * behind or full. The tests put text into local storage or change a store, then rehydrate and
 * compare the state. `uiStore` and `recentDirectoriesStore` are shared, so what they hold outlasts
 * the clearing between tests. That includes having been read once, without which their changes
 * would not be written.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  createLastUsedModelStore,
  LAST_USED_MODEL_PERSIST_KEY,
  LastUsedModelsSchema,
} from '../settings/last-used-models'
import { storage } from '../storage'
import { recallLatestEntries } from './kept-twice'
import { keepInLocalStorage } from './local-storage'
import { recentDirectoriesStore } from './recent-directories'
import { uiStore } from './ui-store'

beforeEach(() => localStorage.clear())
afterEach(() => vi.restoreAllMocks())

const createModels = () => createLastUsedModelStore(keepInLocalStorage(LastUsedModelsSchema), true)

test('a store comes back at the next start', async () => {
  const store = createModels()
  // Without this read the storage would drop both changes below, and the next store would find
  // nothing.
  await store.persist.rehydrate()
  store.getState().setChatModel('openai', 'a')
  store.getState().setTaskModel('claude', 'b')

  const next = createModels()
  await next.persist.rehydrate()
  expect(next.getState()).toMatchObject({
    chat: { provider: 'openai', modelId: 'a' },
    task: { provider: 'claude', modelId: 'b' },
  })
})

test.each([
  ['text that is no JSON', '{"state":'],
  ['an older form', '{"directories":["/a"]}'],
  ['a missing list', '{"state":{"directories":null},"version":0}'],
])('%s leaves the defaults, and the load ends', async (_, text) => {
  // Each text ends in `getItem` returning null: the first fails in `JSON.parse`, the other two
  // fail the schema.
  localStorage.setItem('recent-directories', text)
  await recentDirectoriesStore.persist.rehydrate()
  expect(recentDirectoriesStore.getState().directories).toEqual([])
})

test('one wrong field costs that field alone', async () => {
  const state = { widthFull: true, sidebarWidth: 'wide', agentModeSmartSwitchingDefault: 'x' }
  localStorage.setItem('ui-store', JSON.stringify({ state, version: 0 }))
  await uiStore.persist.rehydrate()
  expect(uiStore.getState()).toMatchObject({
    widthFull: true,
    sidebarWidth: null,
    agentModeSmartSwitchingDefault: true,
  })
})

test('a choice that people have made right before a crash counts', async () => {
  const { setNewSessionCommandApprovalModeDefault: choose } = uiStore.getState()
  choose('full_access')
  // A copy of the entries as the first choice left them, with its lower revision. Putting it back
  // plays the crash, and the higher revision among the stored values then wins.
  const onDisk = { ...localStorage }
  choose('always_ask')
  await storage.flush()
  localStorage.clear()
  Object.assign(localStorage, onDisk)
  await recallLatestEntries()
  await uiStore.persist.rehydrate()
  expect(uiStore.getState().newSessionCommandApprovalModeDefault).toBe('always_ask')
})

test('a change before the load writes nothing over what is stored', async () => {
  const stored = JSON.stringify({ state: { chat: { provider: 'a', modelId: 'b' } }, version: 0 })
  localStorage.setItem(LAST_USED_MODEL_PERSIST_KEY, stored)
  // This store has never been rehydrated, so its storage does not know yet what it would
  // overwrite.
  createModels().getState().setTaskModel('c', 'd')
  expect(localStorage.getItem(LAST_USED_MODEL_PERSIST_KEY)).toBe(stored)
})

test('only changes of what is kept are written, and a full storage stops nobody', async () => {
  uiStore.getState().setWidthFull(true)
  const write = vi.spyOn(Storage.prototype, 'setItem')
  uiStore.getState().setMessageScrollingAtTop(true)
  uiStore.getState().addToast('Copied')
  expect(write).not.toHaveBeenCalled()

  write.mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  uiStore.getState().setSidebarWidth(300)
  expect(uiStore.getState().sidebarWidth).toBe(300)

  write.mockRestore()
  // Each write carries the whole kept part, so the width whose own write failed reaches local
  // storage with this change.
  uiStore.getState().setWidthFull(false)
  expect(localStorage.getItem('ui-store')).toContain('"sidebarWidth":300')
})

test('the five latest folders are kept, each once', () => {
  const { addDirectory } = recentDirectoriesStore.getState()
  // After "/f" the list is f, e, d, c, b; the second "/c" only moves to the front, so "/b" stays.
  for (const path of ['/a', '/b', '/c', '/d', '/e', '/f', '/c']) addDirectory(path)
  expect(recentDirectoriesStore.getState().directories).toEqual(['/c', '/f', '/e', '/d', '/b'])
})
