import { deleteDB, openDB } from 'idb'
import { afterEach, expect, test, vi } from 'vitest'
import { LocalValues } from './local-values'

const names: string[] = []
const opened: LocalValues[] = []

function open(name = `values-${crypto.randomUUID()}`): LocalValues {
  const values = new LocalValues(name)
  names.push(name)
  opened.push(values)
  return values
}

afterEach(async () => {
  await Promise.all(opened.splice(0).map(values => values.close().catch(() => {})))
  await Promise.all(names.splice(0).map(name => deleteDB(name)))
})

const createChat = (messages: number, length = 20) => ({
  id: 'chat',
  messages: Array.from({ length: messages }, (_, index) => ({
    id: String(index),
    contentParts: [{ type: 'text', text: `${index} `.padEnd(length, 'x') }],
  })),
  name: 'A chat',
})

test('a value is there for the next page, whatever was written before it', async () => {
  const values = open()
  const chat = createChat(3)
  await values.set('session:1', chat)
  const longer = { ...chat, messages: [...chat.messages, { id: 'new', contentParts: [] }] }
  const shorter = { ...chat, messages: chat.messages.slice(1) }
  // All at once: they must land in this order.
  const done = Promise.all([
    values.set('session:1', longer),
    values.delete('session:1'),
    values.set('session:1', shorter),
    values.set('other', 'text'),
    values.set('gone', 1),
    values.delete('gone'),
  ])
  expect(await values.get('session:1')).toEqual(shorter)
  await done

  const next = open(names[0])
  expect(await next.getAll()).toEqual({ 'session:1': shorter, other: 'text' })
  expect(await next.getAllKeys()).toEqual(['other', 'session:1'])
  expect(await next.get('gone')).toBeNull()
})

test('a default is stored only where nothing is, unreadable text included', async () => {
  const values = open()
  const database = await openDB(names[0]!, 1, { upgrade: db => void db.createObjectStore('values') })
  await database.put('values', '{ half', 'broken')
  database.close()

  await Promise.all([values.set('taken', 1), values.setIfMissing('taken', 2), values.setIfMissing('free', [])])
  await values.setIfMissing('broken', 'default')
  expect(await values.getAll()).toEqual({ taken: 1, free: [], broken: null })
  const check = await openDB(names[0]!)
  expect(await check.get('values', 'broken')).toBe('{ half')
  check.close()
})

test('a value without JSON text fails alone and says which it is', async () => {
  const values = open()
  const circular: Record<string, unknown> = {}
  circular.self = circular
  await values.set('session:1', createChat(2))
  await expect(values.set('session:1', { ...createChat(2), circular })).rejects.toThrow(
    'Failed to serialize value for key "session:1": ',
  )
  expect(await values.get('session:1')).toEqual(createChat(2))
})

test('a stored message cannot change unnoticed', async () => {
  const values = open()
  const chat = createChat(1)
  await values.set('session:1', chat)
  expect(() => chat.messages[0]!.contentParts.push({ type: 'text', text: 'b' })).toThrow(TypeError)
})

test('a storage of a newer version is refused and left as it is', async () => {
  const values = open()
  const newer = await openDB(names[0]!, 2, { upgrade: db => void db.createObjectStore('values') })
  await newer.put('values', '"new"', 'key')
  newer.close()
  const tooNew = { name: 'DbSchemaTooNewError' }
  await expect(values.set('key', 'old')).rejects.toMatchObject(tooNew)
  await expect(values.get('key')).rejects.toMatchObject(tooNew)
  const check = await openDB(names[0]!)
  expect(await check.get('values', 'key')).toBe('"new"')
  check.close()
})

test('a long chat arrives whole, and can be changed and read again', async () => {
  const chat = { ...createChat(300, 10_000), name: 'long' }
  await open().set('session:1', chat)
  const values = open(names[0])
  const read = (await values.get('session:1')) as typeof chat
  expect(read).toEqual(chat)

  const changed = { ...read, messages: [...read.messages.slice(1), ...createChat(1).messages] }
  await values.set('session:1', changed)
  expect(await values.get('session:1')).toEqual(changed)
  expect(await open(names[0]).get('session:1')).toEqual(changed)
})

test('a chat is written whole also by a worker that knows nothing of it', async () => {
  const values = open()
  const chat = createChat(3)
  await values.set('session:1', chat)
  values.writeWhileLeaving(new Map()) // ends the worker
  const changed = { ...chat, name: 'renamed' }
  await values.set('session:1', changed)
  expect(await values.get('session:1')).toEqual(changed)
})

test('a write is repeated until the worker has all of it', async () => {
  const values = open()
  const post = Worker.prototype.postMessage
  let losses = 2
  const losing = vi.spyOn(Worker.prototype, 'postMessage').mockImplementation(function (this: Worker, request) {
    const isLost = request.task?.do === 'write' && losses-- > 0
    post.call(this, isLost ? { ...request, pieces: [] } : request)
  })
  await values.set('session:1', createChat(3))
  losing.mockRestore()
  expect(await open(names[0]).get('session:1')).toEqual(createChat(3))
})

test('whatever is written, read and deleted at once, and however often the worker ends, the last value stays', async () => {
  const seed = Math.floor(Math.random() * 2 ** 32)
  const random = createRandom(seed)
  const values = open()
  const expected = new Map<string, ReturnType<typeof createChat>>()
  const running: Promise<unknown>[] = []
  // A write fails when its worker ends, but the page has then written the value itself.
  const ignoreFailure = (write: Promise<void>) => write.catch(() => {})

  for (let step = 0; step < 150; step++) {
    const key = `session:${random(3)}`
    const chat = expected.get(key) ?? createChat(random(40))
    const action = random(20)
    if (action === 0) {
      expected.delete(key)
      running.push(ignoreFailure(values.delete(key)))
    } else if (action === 1) {
      values.writeWhileLeaving(new Map())
    } else if (action < 5) {
      await values.get(key)
    } else {
      const length = random(10) === 0 ? 400_000 : 2000
      const messages = chat.messages.toSpliced(random(40), random(3), ...createChat(random(3), length).messages)
      expected.set(key, { ...chat, messages })
      running.push(ignoreFailure(values.set(key, { ...chat, messages })))
    }
  }
  await Promise.all(running)
  for (const reader of [values, open(names[0])]) {
    expect(await reader.getAll(), `seed ${seed}`).toEqual(Object.fromEntries(expected))
  }
})

/** Whole numbers below a limit, the same ones for the same seed. */
function createRandom(seed: number) {
  let state = seed
  return (limit: number) => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return Math.floor((state / 2 ** 32) * limit)
  }
}
