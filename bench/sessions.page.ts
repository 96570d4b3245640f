/*
 * Times a session service against the storage below it, inside a page, and puts `measure` on the
 * global object for a caller outside. One long chat and 5,000 short records are stored once; then
 * each of nine rounds restarts the parts and times opening, writing and creating. Every figure is
 * a pair, the service's time before the storage's, and the caller gets the raw pairs.
 */
import { createTestSessions } from '../src/renderer/engine/sessions/test-sessions'
import type { Message } from '../src/shared/session/message'

const CHATS = 5000

/** 20 MB in 5,000 messages. */
function createMessages(): Message[] {
  // 49 characters, 80 times over in 5,000 messages, make about 19.6 million. The quotation marks
  // need escaping wherever the text becomes JSON.
  const sentence = 'A sentence of an answer, such as "models" write. '
  return Array.from({ length: 5000 }, (_, index) => ({
    id: crypto.randomUUID(),
    role: index % 2 ? 'assistant' : 'user',
    timestamp: index,
    contentParts: [{ type: 'text', text: `${index} ${sentence.repeat(80)}` }],
  }))
}

const message = (): Message => ({ id: crypto.randomUUID(), role: 'user', contentParts: [{ type: 'text', text: 'Hi' }] })

async function time(run: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await run()
  return performance.now() - start
}

/** The times of the service in milliseconds, each with that of the bare storage doing the same. */
async function measure() {
  let parts = createTestSessions()
  const chat = await parts.sessions.createSession({ name: 'A long chat', messages: createMessages() })
  const records = Array.from({ length: CHATS }, (_, index) => {
    return { id: crypto.randomUUID(), name: `Chat ${index}`, sortOrder: index, createdAt: index }
  })
  await parts.metaStorage.createMany(records)
  const key = `session:${chat.id}`
  const figures: Record<string, [ours: number, floor: number][]> = { open: [], write: [], create: [] }

  for (let round = 0; round < 9; round++) {
    parts = await parts.restart()
    const { sessions, dataStorage, metaStorage } = parts
    await sessions.initialize()
    await dataStorage.getAllKeys() // Starts the storage's worker.
    const readFloor = await time(() => dataStorage.getItem(key, null))
    figures.open?.push([await time(() => sessions.getSession(chat.id)), readFloor])

    const session = await sessions.getSession(chat.id)
    // Not timed: the figure is that of the second insertion after the restart, without what the
    // first one may set up.
    await sessions.insertMessage(chat.id, message())
    const ours = await time(() => sessions.insertMessage(chat.id, message()))
    const current = parts.writes.getHeldSession(chat.id) ?? session
    // One message more than the service has just written, so both sides of the pair handle a
    // record of nearly the same size.
    const next = { ...current, messages: [...(current?.messages ?? []), message()] }
    figures.write?.push([ours, await time(() => dataStorage.setItemNow(key, next))])

    const stored = await time(async () => {
      await dataStorage.setItemNow(`session:floor${round}`, { name: 'New', messages: [] })
      await metaStorage.create({ id: `floor${round}`, name: 'New', sortOrder: round, createdAt: round })
    })
    const created = await time(() => sessions.createSession({ name: 'New', messages: [] }, records[round]?.id))
    figures.create?.push([created, stored])
  }
  await parts.close()
  return figures
}
Object.assign(globalThis, { measure })
