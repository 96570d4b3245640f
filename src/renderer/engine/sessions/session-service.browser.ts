/*
 * Runs the session service on test storage and checks that confirmed changes last, that the list
 * agrees with the chats, and that listeners hear of what was written. Tests provoke trouble by
 * replacing single methods of the storage or by writing to it behind the back of the service. A
 * restart gives new parts on the same stored data, so what is read afterwards comes from the
 * storage and not from memory. Opened and restarted parts are collected and closed after each
 * test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { Session } from '../../../shared/session/session'
import type { SessionEvent } from '../../core/session/session-events'
import { readMessage, readMessages, writeMessages } from '../../core/session/test-conversations'
import { createTestSessions } from './test-sessions'

type TestSessions = ReturnType<typeof createTestSessions>
const opened: TestSessions[] = []

function open(...parts: Parameters<typeof createTestSessions>): TestSessions {
  const created = createTestSessions(...parts)
  opened.push(created)
  return created
}

async function restart(parts: TestSessions): Promise<TestSessions> {
  const next = await parts.restart()
  opened.push(next)
  return next
}

afterEach(async () => {
  // Taking the entries out first leaves the list empty for the next test, even if closing one of
  // them fails.
  for (const parts of opened.splice(0)) await parts.close()
})

const chat = (name: string, messages = ''): Omit<Session, 'id'> => ({ name, messages: readMessages(messages) })
/**
 * Joined by spaces, so one comparison checks both content and order. It works because the chats
 * here have names without spaces.
 */
const names = (list: readonly { name: string }[]) => list.map(({ name }) => name).join(' ')

test('writes of a chat build on each other, also behind one that fails', async () => {
  const { sessions, dataStorage } = open()
  const { id } = await sessions.createSession(chat('Plans', 'u1'))
  const write = dataStorage.setItemNow
  // Puts the real method back before it fails, so exactly one write is lost, that of `a1`.
  dataStorage.setItemNow = async () => {
    dataStorage.setItemNow = write
    throw new Error('full')
  }
  // Started together without waiting, so the order must come from the service. From `u1` the chat
  // goes to `u1 a2`, gets its new name, becomes `u1 a2 u3` and ends as `a2 u3`; the failed `a1`
  // leaves no trace.
  const outcomes = await Promise.allSettled([
    sessions.insertMessage(id, readMessage('a1')),
    sessions.insertMessage(id, readMessage('a2')),
    sessions.updateSession(id, { name: 'Trips' }),
    sessions.updateMessages(id, messages => [...messages, readMessage('u3')]),
    sessions.removeMessage(id, 'u1'),
  ])
  expect(outcomes.map(({ status }) => status === 'fulfilled')).toEqual([false, true, true, true, true])
  expect(outcomes[0]).toMatchObject({ reason: { name: 'SessionRepositoryError', operation: 'set-session' } })
  const session = await sessions.getSession(id)
  expect([session!.name, writeMessages(session!.messages)]).toEqual(['Trips', 'a2 u3'])
})

test('a change that changes nothing is not written', async () => {
  const { sessions, dataStorage } = open()
  const { id } = await sessions.createSession(chat('Plans', 'u1'))
  const write = vi.spyOn(dataStorage, 'setItemNow')
  // The chat has no `a1`, and the next call returns the very array it was given. Neither may reach
  // the storage.
  await sessions.removeMessage(id, 'a1')
  await sessions.updateMessages(id, messages => messages)
  expect(write).not.toHaveBeenCalled()
})

test('what was confirmed is there, in every order of writes, reads, failures and waits', async () => {
  // Only these two are faked, so that the test can move the time for which chats are held while
  // the other timers and the clock stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Screens keep what they have read and are told of changes, and a write may start from their copy.
  const shown = new Map<string, Session | null>()
  const parts = open({ readCurrentSession: async id => shown.get(id) ?? parts.sessions.repository.getSession(id) })
  const { sessions, dataStorage } = parts
  const settle = () => dataStorage.getAllKeys() // Answers when all that is being written is written.
  parts.events.subscribe(async event => {
    if (event.type !== 'session-updated') return
    // About half of the events are handled late, so a screen may hear of two writes in the wrong
    // order.
    if (choose(2)) await settle()
    const { id, messages } = event.session
    // Messages are only added in this test, so the longer chat is the newer one and a late event
    // can't put an older copy back.
    if (messages.length > (shown.get(id)?.messages.length ?? 0)) shown.set(id, event.session)
  })
  const { getItem: read, setItemNow: write } = dataStorage
  let random = 1
  // Repeatable pseudo-random numbers: from 1 the first step gives 48271, so a choice among 10
  // would be 1. The product stays far below the largest integer that a number holds exactly.
  const choose = (count: number) => {
    random = (random * 48271) % 2147483647
    return random % count
  }
  // Created before the storage is made unreliable, so these three can't fail.
  const chats = await Promise.all(['a', 'b', 'c'].map(name => sessions.createSession(chat(name))))
  // One choice in eight is 0 and makes the write fail.
  dataStorage.setItemNow = (key, value) => (choose(8) ? write(key, value) : Promise.reject(new Error('full')))
  // The value is read first and handed over only after the writes under way are done, so it may be
  // out of date by then. The service must not build on such a value.
  dataStorage.getItem = async (key, initial) => {
    const value = await read(key, initial)
    await settle()
    return value
  }

  const confirmed = new Map(chats.map(({ id }) => [id, [] as string[]]))
  const running: Promise<unknown>[] = []
  for (let step = 0; step < 400; step++) {
    const { id } = chats[choose(chats.length)]!
    const ids = confirmed.get(id)!
    // 0 to 5 insert a message, 6 and 7 read and check. 8 and 9 first wait for everything that is
    // running, then drop the copy on the screen or let ten minutes pass.
    const action = choose(10)
    if (action < 6) {
      const messageId = `a${step}`
      const insert = sessions.insertMessage(id, readMessage(messageId))
      // Only a confirmed insert is noted. Failures are swallowed here because the storage is meant
      // to refuse some writes.
      running.push(insert.then(() => ids.push(messageId)).catch(() => {}))
    } else if (action < 8) {
      // Copied before the read begins: what was confirmed by now has to be in the answer, while
      // later messages may be there or not.
      const expected = [...ids]
      const check = async () => {
        const session = await sessions.getSession(id)
        shown.set(id, session)
        expect(writeMessages(session!.messages).split(' ')).toEqual(expect.arrayContaining(expected))
      }
      running.push(check())
    } else {
      await Promise.all(running.splice(0))
      if (action === 8) shown.delete(id)
      else vi.advanceTimersByTime(600_000)
    }
  }
  await Promise.all(running)
  vi.useRealTimers()
  const next = await restart(parts)
  for (const [id, ids] of confirmed) {
    // Guards against a test that passes because hardly anything was written. Of 400 steps about
    // 240 insert, 80 for each chat, and about 70 of those should succeed.
    expect(ids.length).toBeGreaterThan(30)
    // Confirmations may arrive in another order than the writes, so they are sorted by step, as
    // numbers, since `a10` would come before `a9` as text. The exact comparison also shows that no
    // refused message was stored.
    const inOrderOfWriting = ids.toSorted((one, other) => Number(one.slice(1)) - Number(other.slice(1)))
    expect(writeMessages((await next.sessions.getSession(id))!.messages)).toBe(inOrderOfWriting.join(' '))
  }
})

test('a chat that nobody uses is not kept in memory', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const used = new Set<string>()
  const { sessions, writes } = open({ isSessionInUse: id => used.has(id) })
  const { id } = await sessions.createSession(chat('Long'))
  used.add(id)
  // Ten minutes are not enough to let go of a chat in use; the same time without use is.
  vi.advanceTimersByTime(600_000)
  expect(writes.getHeldSession(id)).toBeDefined()
  used.clear()
  vi.advanceTimersByTime(600_000)
  expect(writes.getHeldSession(id)).toBeUndefined()
  vi.useRealTimers()
  await sessions.updateSession(id, { starred: true })
  expect(writes.getHeldSession(id)).toBeDefined()
  // Here no time is skipped: twenty other chats are enough to push this one out of memory. Reading
  // it again shows that nothing was lost.
  for (let index = 0; index < 20; index++) await sessions.createSession(chat(String(index)))
  expect(writes.getHeldSession(id)).toBeUndefined()
  expect(await sessions.getSession(id)).toMatchObject({ name: 'Long', starred: true })
})

test('a chat that is deleted takes no more writes, unless deleting fails', async () => {
  const discarded: string[] = []
  const parts = open({ discardCurrentSession: id => discarded.push(id) })
  const { sessions, dataStorage, events } = parts
  const { id } = await sessions.createSession(chat('Old', 'u1'))
  const told: unknown[] = []
  // The chat is read at the moment of the event, so each entry shows what a listener could still
  // see then.
  events.subscribe(async event =>
    told.push([event.type, writeMessages((await sessions.getSession(id))?.messages ?? [])]),
  )

  const remove = dataStorage.removeItem
  dataStorage.removeItem = () => Promise.reject(new Error('busy'))
  await expect(sessions.deleteSession(id)).rejects.toMatchObject({ cause: { message: 'busy' } })
  // The screen's copy is discarded even though the deletion itself failed.
  expect(discarded).toEqual([id])
  dataStorage.removeItem = remove
  told.length = 0

  // Three calls without waiting in between: the insert before the deletion still counts, the one
  // after it is refused.
  const earlier = sessions.insertMessage(id, readMessage('a1'))
  const deletion = sessions.deleteSession(id)
  const later = sessions.insertMessage(id, readMessage('a2'))
  await expect(later).rejects.toThrow(`Session ${id} not found`)
  await Promise.all([earlier, deletion])
  // Sorted because the listener waits for a read before it notes an event, which leaves the order
  // of the entries open.
  expect(told.sort()).toEqual([
    ['session-deleted', ''],
    ['session-updated', 'u1 a1'],
    ['session-will-delete', 'u1 a1'],
  ])
  await expect(sessions.updateSession(id, { name: 'x' })).rejects.toThrow(`Session ${id} not found`)
  expect(await (await restart(parts)).sessions.listAllSessionsMeta()).toEqual([])
})

test('an archive made without loading the chat holds through later writes and goes for good', async () => {
  let parts = open()
  const { id } = await parts.sessions.createSession(chat('Broken'))
  // After a restart the chat is not in memory, so archiving really works without it.
  parts = await restart(parts)
  await parts.sessions.archiveSessionWithoutLoading(id)
  parts = await restart(parts)
  // Writes only messages, so the list record could be left out.
  await parts.sessions.updateSessionWithMessages(id, { messages: readMessages('u1') })
  expect(await parts.sessions.getSession(id)).toMatchObject({ hidden: true, archivedAt: expect.any(Number) })
  expect(names(await parts.sessions.listArchivedSessionsMeta())).toBe('Broken')

  parts = await restart(parts)
  await parts.sessions.restoreSessionWithoutLoading(id)
  await parts.sessions.updateSession(id, { name: 'Mended' })
  expect(names(await parts.sessions.listAllSessionsMeta())).toBe('Mended')
  expect(await parts.sessions.countArchivedSessionsMeta()).toBe(0)
  await expect(parts.sessions.archiveSessionWithoutLoading('nobody')).rejects.toThrow('Session nobody not found')
})

test('archiving many drops the list entries whose chats are gone', async () => {
  const parts = open()
  const [, gone] = [await parts.sessions.createSession(chat('a')), await parts.sessions.createSession(chat('gone'))]
  const { sessions, dataStorage, events } = await restart(parts)
  // Removes the chat but not its list record, which is the state that archiving has to clean up.
  await dataStorage.removeItem(`session:${gone.id}`)
  const told: SessionEvent[] = []
  events.subscribe(event => void told.push(event))
  await sessions.archiveSessions((await sessions.listAllSessionsMeta()).map(({ id }) => id))
  expect(told).toContainEqual({ type: 'session-will-delete', ids: [gone.id], operation: 'stale session meta cleanup' })
  expect(told.at(-1)).toMatchObject({ type: 'session-list-reset', visible: { total: 0 }, archived: { total: 1 } })
})

test('screens are told what was written', async () => {
  const { sessions, events, metaStorage } = open()
  const { id } = await sessions.createSession(chat('Plans', 'u1'))
  const told: SessionEvent[] = []
  events.subscribe(event => void told.push(event))
  const update = { type: 'session-updated', session: { id } }

  await sessions.updateSessionWithMessages(id, { messages: [] })
  // `splice(0)` also empties the list, so each check sees only the events since the last one. The
  // meta is null since only messages were changed.
  expect(told.splice(0)).toMatchObject([{ ...update, meta: null, preserveCachedGeneratingMessages: false }])
  await sessions.insertMessage(id, readMessage('a1'))
  await sessions.updateMessages(id, [])
  for (const event of told.splice(0)) expect(event).toMatchObject({ preserveCachedGeneratingMessages: true })
  await expect(sessions.updateSession(id, { messages: [] } as never)).rejects.toThrow('cannot update "messages"')
  expect(told).toEqual([])

  const written: string[] = []
  // The chat itself is written and only its list record fails. The caller gets the error, yet the
  // callback and the listeners must still hear of the stored chat.
  metaStorage.update = () => Promise.reject(new Error('list is busy'))
  const onFullSessionPersisted = (session: Session) => written.push(session.name)
  await expect(sessions.updateSession(id, { name: 'Trips' }, { onFullSessionPersisted })).rejects.toMatchObject({
    operation: 'update-meta',
  })
  expect(written).toEqual(['Trips'])
  expect(told).toMatchObject([{ ...update, session: { name: 'Trips' }, meta: null }])
})

test('a new chat stands right below its neighbour, however many came before it', async () => {
  const { sessions } = open()
  const [top, bottom] = [await sessions.createSession(chat('top')), await sessions.createSession(chat('bottom'))]
  await sessions.updateSession(bottom.id, { hidden: true })
  await sessions.createSession(chat('first'), top.id)
  // Each chat goes between `top` and the one placed there before, so the room shrinks every time.
  // Seventy halvings are more than the precision of a number allows, so the order must survive
  // numbering the list anew.
  for (let index = 1; index <= 70; index++) await sessions.createSession(chat(String(index)), top.id)
  const expected = ['top', ...Array.from({ length: 70 }, (_, index) => 70 - index), 'first']
  expect(names(await sessions.listAllSessionsMeta())).toBe(expected.join(' '))
})

test('a new chat stands on top, also while the clock is behind that of the last one', async () => {
  let now = 0
  const { sessions } = open({ now: () => now })
  // The clock goes from 8 hours back to 0 for `next`, which must stand above `ahead` all the same.
  for (const [name, hours] of Object.entries({ first: 0, ahead: 8, next: 0, last: 9 })) {
    now = hours * 3_600_000
    await sessions.createSession(chat(name))
  }
  expect(names(await sessions.listAllSessionsMeta())).toBe('last next ahead first')
})

test('a rebuilt list has every chat, whatever happens meanwhile', async () => {
  let lastId = 0
  const before = open({ createId: () => `chat${++lastId}` })
  const create = (name: string, timestamp?: number) =>
    before.sessions.createSession({ name, messages: timestamp ? [{ ...readMessage('u1'), timestamp }] : [] })
  await create('newer', 2000)
  await create('older', 1000)
  const unreadable = await create('unreadable')
  const renamed = await create('renamed')
  const deleted = await create('deleted')
  const archived = await create('archived')
  await before.sessions.archiveSessionWithoutLoading(archived.id)
  const unlisted = await create('unlisted')
  // Only the list record goes; the chat stays stored and has to be found again by the rebuilding.
  await before.metaStorage.delete(unlisted.id)

  const parts = await restart(before)
  const { sessions, dataStorage } = parts
  const read = dataStorage.getItem
  dataStorage.getItem = async (key, initial) => {
    if (key.endsWith(unreadable.id)) throw new Error('damaged')
    // Reading this chat is the hook for changes in the middle of the rebuilding: one chat is
    // renamed, one deleted and one created.
    if (key.endsWith(unlisted.id)) {
      await sessions.updateSession(renamed.id, { name: 'changed' })
      await sessions.deleteSession(deleted.id)
      await sessions.createSession(chat('created'))
    }
    return read(key, initial)
  }
  // The failure is the unreadable chat. It must keep its place in the list all the same, as the
  // names below show.
  expect(await sessions.recoverSessionList()).toEqual({ recovered: 6, failed: 1 })
  const next = await restart(parts)
  const visible = names(await next.sessions.listAllSessionsMeta())
  expect(visible.split(' ').sort()).toEqual(['changed', 'created', 'newer', 'older', 'unlisted', 'unreadable'])
  // Their messages are dated 2000 and 1000, so these two end up at the bottom, the later one
  // above.
  expect(visible).toMatch(/newer older$/)
  await next.sessions.restoreSessionWithoutLoading(archived.id)
  expect(await next.sessions.countSessionsMeta()).toBe(7)
})

test('a stored chat that has lost its id comes back to the list under the one that it is stored by', async () => {
  const { sessions, dataStorage } = open()
  await dataStorage.setItemNow('session:lost', { name: 'Plans', messages: [readMessage('u1')] })
  // A plain string is not a chat, so reading it gives null and it counts as failed.
  await dataStorage.setItemNow('session:rubbish', 'rubbish')
  expect(await sessions.recoverSessionList()).toEqual({ recovered: 1, failed: 1 })
  expect(await sessions.listAllSessionsMeta()).toMatchObject([{ id: 'lost', name: 'Plans' }])
  await sessions.insertMessage('lost', readMessage('a1'))
  expect((await sessions.getSession('lost'))?.messages).toHaveLength(2)
})

test('a chat that was left in the middle of a reply is repaired when it is read, for good', async () => {
  let parts = open()
  const reply = { ...readMessage('a1'), generating: true, timestamp: 1 }
  const { id } = await parts.sessions.createSession({ name: 'Plans', messages: [reply] })
  const repaired = [{ id: 'a1', generating: false }]
  parts = await restart(parts)
  const write = parts.dataStorage.setItemNow
  // The repaired chat can't be stored now, but reading must still answer with it.
  parts.dataStorage.setItemNow = () => Promise.reject(new Error('full'))
  expect((await parts.sessions.getSession(id))?.messages).toMatchObject(repaired)
  parts.dataStorage.setItemNow = write
  expect((await parts.sessions.getSession(id))?.messages).toMatchObject(repaired)
  parts = await restart(parts)
  // Asks the repository directly, past the repair in the service, and so shows that the repaired
  // chat itself was stored.
  expect((await parts.sessions.repository.getSession(id))?.messages).toMatchObject(repaired)
})

test('whatever the end of the page has cut off between a chat and its place in the list is made good', async () => {
  let parts = open()
  const [renamed, deleted, damaged] = await Promise.all(
    ['renamed', 'deleted', 'damaged'].map(name => parts.sessions.createSession(chat(name))),
  )
  // These three writes bypass the service and leave the list records as they were: one chat is
  // newer than its record, one is gone and one can't be read.
  await parts.dataStorage.setItemNow(`session:${renamed!.id}`, { ...renamed, name: 'Plans', starred: true })
  await parts.dataStorage.removeItem(`session:${deleted!.id}`)
  await parts.dataStorage.setItemNow(`session:${damaged!.id}`, 'rubbish')

  parts = await restart(parts)
  const { sessions, writes } = parts
  // Reading is what brings the list in line: the first record takes over name and star, the second
  // disappears, and the damaged chat keeps its entry.
  for (const session of [renamed, deleted, damaged]) await sessions.getSession(session!.id)
  expect(await sessions.listAllSessionsMeta()).toMatchObject([{ name: 'Plans', starred: true }, { name: 'damaged' }])

  // Not awaited, so that initializing again runs into a change under way. It must not put the
  // older name back into the list.
  const renaming = sessions.updateSession(renamed!.id, { name: 'Trips' })
  await sessions.initialize()
  await writes.settled()
  await renaming
  expect((await (await restart(parts)).sessions.listAllSessionsMeta())[0]?.name).toBe('Trips')
})

test('a listener that fails holds up nobody', async () => {
  const { sessions, events } = open()
  const told: string[] = []
  // Subscribed first and throwing at once, so the second listener is only reached if the failure
  // is kept apart. Creating the chat must succeed as well.
  events.subscribe(() => {
    throw new Error('broken')
  })
  events.subscribe(event => void told.push(event.type))
  await sessions.createSession(chat('Plans'))
  expect(told).toEqual(['session-created'])
})
