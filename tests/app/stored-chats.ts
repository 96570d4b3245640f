/*
 * Puts chats, images and other values into the databases of the running program from inside its
 * page, and reads them back. The writers all end in one function, which tries again until the
 * program itself has made the database and the store. A chat is split on its way: a short record
 * goes to the list, and the session with its messages goes as JSON text under a key of its own.
 * Storing chats loads the page anew, while after the other writers that is left to the caller.
 * Reading joins both stores with the blobs and settings that the program hands out over its
 * bridge.
 */
import type { Page } from 'playwright'
import type { ImageGeneration } from '../../src/shared/session/image-generation'
import type { Session, SessionMetaRecord } from '../../src/shared/session/session'
import type { SessionSettings } from '../../src/shared/settings/session-settings'
import { until } from './desktop'

export type StoredChat = Partial<SessionMetaRecord> &
  Partial<Pick<Session, 'messages' | 'threads' | 'messageForksHash' | 'settings'>> & { name: string }

/** Of a chat in which the agent uses its tools, and messages can wait in a queue. */
export const WORK_MODE: SessionSettings = {
  provider: 'orvenna',
  modelId: 'gpt-6-luna',
  agentMode: { value: 'on', locked: false, lockReason: null },
}

/** Makes these the chats of the list, the first one at its top, and loads the page anew. */
export async function storeChats(page: Page, chats: readonly StoredChat[]): Promise<void> {
  // One moment serves all records, so the order depends on the index alone: the third chat gets
  // `now - 2000` and stands below the first two.
  const now = Date.now()
  const records = chats.map(({ messages: _, settings: __, threads: ___, messageForksHash: ____, ...chat }, index) => {
    // The chat's own fields come last, so an `id` that a test gives replaces `chat-0` and its
    // like.
    return { id: `chat-${index}`, type: 'chat', createdAt: now, sortOrder: now - index * 1000, ...chat }
  })
  // This replaces the whole list, while the sessions below are only added or overwritten by key. A
  // session from before may stay in its store without being listed.
  await write(page, 'parlane-session-meta', 'records', records)
  const sessions = records.map(({ sortOrder: _, createdAt: __, ...session }, index) => {
    // The records have the order of `chats`, so the index leads back to the parts left out above.
    // Those that are undefined vanish when the session becomes JSON.
    const { messages = [], settings, threads, messageForksHash } = chats[index] ?? {}
    return [`session:${session.id}`, { ...session, messages, settings, threads, messageForksHash }]
  })
  await storeValues(page, Object.fromEntries(sessions))
  await page.reload()
}

/** Makes these the history of images. */
export async function storeImages(page: Page, records: readonly ImageGeneration[]): Promise<void> {
  await page.evaluate(() => location.assign('#/image-creator')) // which makes the database
  await write(page, 'parlane-image-generation', 'records', records)
}

/** The page knows nothing of them before it is loaded anew. */
export async function storeValues(page: Page, values: Readonly<Record<string, unknown>>): Promise<void> {
  // Texts and keys are taken from the same object in the same order, which `write` relies on when
  // it pairs them by index.
  const texts = Object.values(values).map(value => JSON.stringify(value))
  await write(page, 'parlanestore', 'values', texts, Object.keys(values))
}

interface Written {
  database: string
  store: string
  values: readonly unknown[]
  keys?: readonly string[]
}

/** As soon as the program has made the database: one made here would be without its stores for good. */
function write(page: Page, database: string, store: string, values: readonly unknown[], keys?: readonly string[]) {
  // This function runs in the page, where nothing of this module exists. It may use only its
  // argument, hence the names that repeat those outside.
  const tryToWrite = ({ database, store, values, keys }: Written) =>
    new Promise<boolean>((written, fail) => {
      const opening = indexedDB.open(database)
      // Opening without a version asks for an upgrade only when there is no such database.
      // Aborting undoes its creation and makes the opening fail, which answers false, so that
      // `until` tries again.
      opening.onupgradeneeded = () => opening.transaction?.abort()
      opening.onerror = () => written(false)
      opening.onsuccess = () => {
        if (!opening.result.objectStoreNames.contains(store)) {
          // A connection left open could hold up the program when it wants to upgrade the
          // database.
          opening.result.close()
          return written(false)
        }
        const transaction = opening.result.transaction(store, 'readwrite')
        // Records without separate keys are a whole list and replace what was there. Values with
        // keys join the others in their store.
        if (!keys) transaction.objectStore(store).clear()
        for (const [index, value] of values.entries()) transaction.objectStore(store).put(value, keys?.[index])
        transaction.onabort = () => fail(transaction.error)
        // Only now is everything committed. Answering after the last `put` would let a caller
        // reload the page too early.
        transaction.oncomplete = () => {
          opening.result.close()
          written(true)
        }
      }
    })
  return until(() => page.evaluate(tryToWrite, { database, store, values, keys }))
}

/** What people have, as it is stored. */
export const readEverything = (page: Page) =>
  page.evaluate(async () => {
    const read = (name: string, store: string) =>
      new Promise<[string, unknown][]>((found, fail) => {
        const opening = indexedDB.open(name)
        opening.onerror = () => fail(opening.error)
        opening.onsuccess = () => {
          const records = opening.result.transaction(store).objectStore(store)
          // Requests in one transaction are answered in the order they were made, so the keys are
          // there once the values arrive. Both come sorted by key and can be paired by index.
          const [keys, values] = [records.getAllKeys(), records.getAll()]
          values.onerror = () => fail(values.error)
          values.onsuccess = () => {
            opening.result.close()
            found(keys.result.map((key, index) => [String(key), values.result[index]]))
          }
        }
      })
    const ask = (globalThis as any).parlaneBridge.invoke
    // Keeps chats, what the agent remembers, copilots and the traces of a restore; other keys in
    // this store are left out of the comparison.
    const values = (await read('parlanestore', 'values')).filter(([key]) =>
      /^(session:|agent-(soul|memories)$|copilot-|myCopilots|before-restore:|restore-journal)/.test(key),
    )
    const keys: string[] = await ask('listStoreBlobKeys')
    const blobs = await Promise.all(keys.toSorted().map(async key => [key, await ask('getStoreBlob', key)]))
    return {
      values: Object.fromEntries(values.map(([key, text]) => [key, JSON.parse(String(text))])),
      list: Object.fromEntries(await read('parlane-session-meta', 'records')),
      blobs: Object.fromEntries(blobs),
      settings: await ask('getStoreValue', 'settings'),
    }
  })
