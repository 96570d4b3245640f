// What the benchmark of the storage does in its page.
import { IndexedDBSessionMetaStorage } from '../src/renderer/platform/databases/session-meta-storage'
import { LocalValues } from '../src/renderer/platform/storage/local-values/local-values'
import type { SessionMetaRecord } from '../src/shared/session/session'

const values = new LocalValues()
/** The clock is too coarse for one. */
const PAGES = 20_000

let chat: { messages: unknown[] }

const benchmark = {
  /** The time that the first page of each list takes, in microseconds. */
  async timeFirstPages(counts: number[]) {
    const lists = await Promise.all(counts.map(createList))
    const best = counts.map(() => Number.POSITIVE_INFINITY)
    for (let round = 0; round < 30; round++) {
      for (const [index, list] of lists.entries()) {
        const start = performance.now()
        for (let page = 0; page < PAGES; page++) await list.getPage()
        best[index] = Math.min(best[index] ?? 0, ((performance.now() - start) * 1000) / PAGES)
      }
    }
    return best
  },

  /** 20 MB in 5,000 messages. */
  createChat() {
    const messages = Array.from({ length: 5000 }, (_, index) => ({
      id: crypto.randomUUID(),
      role: index % 2 ? 'assistant' : 'user',
      timestamp: index,
      contentParts: [{ type: 'text', text: `${index} A line of an answer with "marks".\n`.repeat(100) }],
    }))
    // Read back, so that each text is one piece of memory, as texts of a provider and of the storage are.
    chat = JSON.parse(JSON.stringify({ id: 'chat', name: 'A long chat', messages }))
  },

  /** Saves the chat under a key that the storage does not know yet, then again with one more message. */
  async saveChat(key: string) {
    console.timeStamp('begin')
    await values.set(key, chat)
    await values.set(key, { ...chat, messages: [...chat.messages, { id: 'new', contentParts: [] }] })
    console.timeStamp('end')
  },

  async openChat(key: string) {
    console.timeStamp('begin')
    await values.get(key)
    console.timeStamp('end')
  },
}
export type StorageBenchmark = typeof benchmark
Object.assign(globalThis, { benchmark })

async function createList(count: number) {
  const storage = new IndexedDBSessionMetaStorage(`list-${count}`)
  const records = Array.from({ length: count }, (_, index): SessionMetaRecord => {
    return { id: crypto.randomUUID(), name: `Chat ${index}`, sortOrder: index, createdAt: index }
  })
  await storage.createMany(records)
  return storage
}
