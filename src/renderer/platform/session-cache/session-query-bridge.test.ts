/*
 * Tests how the bridge keeps cached chats and the cached list in step with session events, also
 * when reads are slow, fail or end too late. createBridge gives a test its own cache over plain
 * arrays. An event only reports a write, so tests that expect a new read change the stored records
 * themselves before they publish. The count of reads then tells whether the list was updated from
 * the event alone or read again.
 */
import { onlineManager } from '@tanstack/react-query'
import { expect, test } from 'vitest'
import type { Message } from '../../../shared/session/message'
import type { Session, SessionMetaRecord } from '../../../shared/session/session'
import type { SessionEvent, SessionEventListener } from '../../core/session/session-events'
import { createChatQueryClient } from './query-client'
import type { SessionSource } from './session-queries'
import { SessionQueryBridge } from './session-query-bridge'
import { sortSessionRecords } from './session-records'

const session = (id: string, ...messages: Partial<Message>[]) => ({ id, name: id, messages }) as Session
/**
 * A higher sortOrder stands further up, so 9 comes before 8, unless the lower one is starred.
 */
const record = (id: string, sortOrder: number, more?: Partial<SessionMetaRecord>): SessionMetaRecord => ({
  id,
  name: id,
  sortOrder,
  createdAt: sortOrder,
  ...more,
})
const ids = (records: { id: string }[]) => records.map(({ id }) => id).join(' ')

/** Stored records and chats behind a bridge; pages hold two records unless more are asked for. */
function createBridge(records: SessionMetaRecord[] = [], sessions: Session[] = []) {
  // The source looks into this object at every call, so a test may replace the records and the
  // next read sees them.
  const stored = { records, sessions, reads: 0 }
  const listeners = new Set<SessionEventListener>()
  const source: SessionSource = {
    getSession: async id => stored.sessions.find(one => one.id === id) ?? null,
    listSessionsMetaPage: async (cursor, limit = 2) => {
      stored.reads += 1
      const all = sortSessionRecords(stored.records)
      const items = all.slice(cursor, cursor + limit)
      // With three records, cursor 0 yields two and a next cursor of 2. Cursor 2 yields one, and
      // as 3 is not below 3 the next cursor is null, which ends the list.
      const next = cursor + items.length
      return { items, nextCursor: next < all.length ? next : null, total: all.length }
    },
    listArchivedSessionsMetaPage: async () => ({ items: [], nextCursor: null, total: 0 }),
  }
  const bridge = new SessionQueryBridge(createChatQueryClient(), source, {
    subscribe: listener => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  })
  // Calls the listeners at once and resolves when all they return has resolved. A test can
  // therefore look at the cache right after the call, or wait for the refresh that the event sets
  // off.
  const publish = (event: SessionEvent) => Promise.all([...listeners].map(listener => listener(event)))
  const update = (next: Session, meta: SessionMetaRecord | null = null) =>
    publish({ type: 'session-updated', session: next, meta, preserveCachedGeneratingMessages: false })
  return { bridge, source, stored, publish, update }
}

test('a write that ends while the session is being read stays on the screen', async () => {
  const old = session('a')
  const { bridge, source, update } = createBridge([], [old])
  let answer = (_: Session) => {}
  // The read hangs until the test calls answer, which leaves room for a write in between.
  source.getSession = () => new Promise(resolve => (answer = resolve))
  const read = bridge.getSession('a')
  // Lets the read get under way before the write comes.
  await Promise.resolve()
  const newer = session('a', { id: 'm' })
  await update(newer)
  answer(old)
  // The source has answered with the old chat, but the cached data was updated during the read, so
  // readUnlessChanged returns the cached one.
  expect(await read).toBe(newer)
  expect(bridge.getCachedSession('a')).toBe(newer)
})

test('chats that nobody has opened stay out of the cache', async () => {
  const { bridge, update } = createBridge([], [session('a')])
  await update(session('a', { id: 'm' }))
  // Undefined says that nothing is cached; null would stand for a chat known to be gone.
  expect(bridge.getCachedSession('a')).toBeUndefined()
})

test('a chat opens without a network', async () => {
  const { bridge } = createBridge([], [session('a')])
  // This manager is shared by all query clients, so it is set back in finally; otherwise the tests
  // after this one would run offline too.
  onlineManager.setOnline(false)
  try {
    expect(await bridge.getSession('a')).toEqual(session('a'))
    expect(await bridge.getSession('gone')).toBeNull()
  } finally {
    onlineManager.setOnline(true)
  }
})

test('a new session enters the list, which is read anew only when others may come before it', async () => {
  const { bridge, stored, publish } = createBridge([record('a', 9), record('b', 8), record('d', 6)])
  const create = async (added: SessionMetaRecord) => {
    stored.records.push(added)
    await publish({ type: 'session-created', session: session(added.id), record: added })
    return [ids(bridge.getCachedSessionsMeta()), stored.reads]
  }
  // The page holds two of the three records, so d is stored but not yet loaded.
  expect(ids(await bridge.listSessionsMeta())).toBe('a b')
  // 10 belongs ahead of 9, the first record loaded, and nothing unloaded can come before it. The
  // event is enough, and the count stays at 1.
  expect(await create(record('new', 10))).toEqual(['new a b', 1])
  // 5 belongs behind b with its 8, where unloaded records may lie. Only a second read brings up d,
  // which with its 6 stands before e.
  expect(await create(record('e', 5))).toEqual(['new a b d e', 2])
  // Unlike a changed chat, a new one enters the cache without having been opened.
  expect(bridge.getCachedSession('new')).toEqual(session('new'))
})

test('a change of a session redraws the list only when the list shows it', async () => {
  const { bridge, stored, update } = createBridge([record('a', 9), record('b', 8)])
  await bridge.listSessionsMeta()
  const before = bridge.getCachedSessionsMeta()
  // The message is new, but the record shows nothing new, so the list must keep the same object
  // and not merely an equal one.
  await update(session('a', { id: 'm' }), { ...record('a', 9), recoveryArchived: undefined })
  expect(bridge.getCachedSessionsMeta()[0]).toBe(before[0])

  await update({ ...session('a'), name: 'renamed' }, record('a', 9, { name: 'renamed' }))
  expect(bridge.getCachedSessionsMeta()[0]?.name).toBe('renamed')
  // A new name moves nothing, so the cached record was replaced without another read.
  expect(stored.reads).toBe(1)

  // The star lifts b above a although 8 is less than 9. Since the order changes, the list is read
  // again and the count goes from 1 to 2.
  stored.records = [record('a', 9), record('b', 8, { starred: true })]
  await update({ ...session('b'), starred: true }, record('b', 8, { starred: true }))
  expect(ids(bridge.getCachedSessionsMeta())).toBe('b a')
  expect(stored.reads).toBe(2)
})

test('of several refreshes only the last one writes, and none puts an older list over a newer one', async () => {
  const { bridge, source, stored, publish } = createBridge([record('a', 9), record('b', 8)])
  await bridge.listSessionsMeta()
  const read = source.listSessionsMetaPage
  let goOn = () => {}
  source.listSessionsMetaPage = async (...args) => {
    // The page is taken before the wait, so it still holds a when it is let go after the deletion.
    const page = await read(...args)
    await new Promise<void>(resolve => (goOn = resolve))
    return page
  }
  const first = bridge.refreshVisibleSessionList()
  // Gives the first refresh time to take its page and set goOn.
  await new Promise(resolve => setTimeout(resolve))
  // Later reads answer at once, so the refresh after the deletion does not have to wait for the
  // one held back.
  source.listSessionsMetaPage = read
  stored.records = [record('b', 8)]
  // Not awaited, as the next line shows that a leaves the list before any read has ended.
  const deleted = publish({ type: 'session-deleted', ids: ['a'] })
  expect(ids(bridge.getCachedSessionsMeta())).toBe('b')
  goOn()
  await Promise.all([first, deleted])
  // Had the page held back been written, a would be in the list again.
  expect(ids(bridge.getCachedSessionsMeta())).toBe('b')
  expect(bridge.getCachedSession('a')).toBeNull()
})

test('a list that cannot be read again stays as it was', async () => {
  const { bridge, source } = createBridge([record('a', 9)])
  await bridge.listSessionsMeta()
  source.listSessionsMetaPage = () => Promise.reject(new Error('unreadable'))
  // Resolves although the read fails; a rejection would end the test here.
  await bridge.refreshVisibleSessionList()
  expect(ids(bridge.getCachedSessionsMeta())).toBe('a')
})

test('a reply in the making keeps its newest text, and a finished one the stored text', async () => {
  const { bridge, publish } = createBridge([], [session('s')])
  // Opens the chat first, because updates of one that is not cached are not kept.
  await bridge.getSession('s')
  const message = (id: string, generating: boolean, name: string) => ({ id, generating, name })
  // Puts one message into each place a chat has for them: its own list, a thread and a fork.
  const lists = (a: Partial<Message>, b: Partial<Message>, c: Partial<Message>) =>
    ({
      ...session('s', a),
      threads: [{ id: 't', name: '', createdAt: 0, messages: [b] }],
      messageForksHash: { a: { position: 0, createdAt: 0, lists: [{ id: 'f', messages: [c] }] } },
    }) as Session
  const send = (next: Session) =>
    publish({ type: 'session-updated', session: next, meta: null, preserveCachedGeneratingMessages: true })

  await send(lists(message('a', true, 'new'), message('b', true, 'new'), message('c', true, 'new')))
  // For a and c both sides are still generating, so the cached text wins. The stored b is finished
  // and replaces the cached one.
  await send(lists(message('a', true, 'old'), message('b', false, 'stored'), message('c', true, 'old')))
  expect(bridge.getCachedSession('s')).toEqual(
    lists(message('a', true, 'new'), message('b', false, 'stored'), message('c', true, 'new')),
  )
  const finished = lists(message('a', false, ''), message('b', false, ''), message('c', false, ''))
  await send(finished)
  // With no incoming message still generating there is nothing to merge, and the incoming chat
  // itself is cached, not a copy.
  expect(bridge.getCachedSession('s')).toBe(finished)
})

test('a streamed change reaches the cached message, and fails for a session that is gone', async () => {
  const { bridge } = createBridge([], [session('s', { id: 'm' })])
  await bridge.updateMessageCache('s', 'm', { name: 'x' })
  // The change is laid over the cached message, which keeps its id.
  expect(bridge.getCachedSession('s')?.messages).toEqual([{ id: 'm', name: 'x' }])
  await expect(bridge.updateMessageCache('gone', 'm', {})).rejects.toThrow('Session gone not found')
})
