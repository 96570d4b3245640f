import { deleteDB } from 'idb'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createBridge } from '../../../bridge/bridge'
import { createPlatform } from '../desktop/create-platform'
import { beforeClosing, saveOnClosing } from './closing'
import { LocalValues } from './local-values/local-values'
import { StoreStorage } from './store-storage'

let name: string
let reader: LocalValues
beforeEach(() => {
  name = crypto.randomUUID()
  reader = new LocalValues(name)
})
afterEach(async () => {
  await reader.close()
  await deleteDB(name)
})

test('the window closes when tasks and storage have written everything, and in spite of one that hangs', async () => {
  const calls: unknown[][] = []
  let close = () => {}
  const bridge = createBridge({
    invoke: (async (...call: unknown[]) => void calls.push(call)) as never,
    on: (event, run) => {
      if (event === 'window:closing') close = run as () => void
      return () => {}
    },
  })
  const values = new LocalValues(name)
  const storage = new StoreStorage(createPlatform(bridge, values))
  const stops = [
    saveOnClosing(storage, bridge),
    beforeClosing(async () => {
      await Promise.resolve()
      storage.setItem('reply', 'last words')
    }),
    beforeClosing(() => new Promise(() => {})),
  ]
  storage.setItem('settings', { theme: 1 })
  storage.setItem('draft', 'a')
  close()
  await vi.waitFor(() => expect(calls.at(-1)).toEqual(['window:flushed']), 20_000)
  expect(calls).toContainEqual(['setStoreValue', 'settings', '{"theme":1}'])
  expect(await reader.getAll()).toEqual({ draft: 'a', reply: 'last words' })
  for (const stop of stops) stop()
  await values.close()
})

/** Leaves a chat half handed over, a draft that waits, and a task that has something to add. */
const page = `<script type="module">
  import { createBridge } from '/src/bridge/bridge.ts'
  import { createPlatform } from '/src/renderer/platform/desktop/create-platform.ts'
  import { beforeClosing, saveOnClosing } from '/src/renderer/platform/storage/closing.ts'
  import { LocalValues } from '/src/renderer/platform/storage/local-values/local-values.ts'
  import { StoreStorage } from '/src/renderer/platform/storage/store-storage.ts'

  const invoke = async (...call) => void parent.calls.push(call)
  const bridge = createBridge({ invoke, on: () => () => {} })
  const storage = new StoreStorage(createPlatform(bridge, new LocalValues(frameElement.name)))
  saveOnClosing(storage, bridge)
  beforeClosing(() => storage.setItem('reply', 'last words'))
  await storage.setItemNow('old', 1)

  const messages = Array.from({ length: 2000 }, (_, id) => ({ id, contentParts: [{ text: String(id).padEnd(1000) }] }))
  void storage.setItemNow('session:1', { messages })
  void storage.removeItem('old')
  storage.setItem('draft', 'a')
  storage.setItem('settings', { theme: 1 })
  parent.leave()
</script>`

test('a page that is left without warning writes by itself what still waits', async () => {
  const calls: unknown[][] = []
  const frame = document.createElement('iframe')
  const leaving = new Promise<void>(resolve => Object.assign(window, { calls, leave: resolve }))
  frame.name = name
  document.body.append(frame)
  // So it has an address, from which it finds its worker.
  frame.contentDocument?.write(page)
  frame.contentDocument?.close()
  await leaving
  frame.contentWindow!.location.replace('about:blank')

  await vi.waitFor(async () => {
    const stored = await reader.getAll()
    expect(Object.keys(stored).sort()).toEqual(['draft', 'reply', 'session:1'])
    expect((stored['session:1'] as { messages: unknown[] }).messages).toHaveLength(2000)
  }, 20_000)
  expect(calls).toContainEqual(['setStoreValue', 'settings', '{"theme":1}'])
})
