// The part of the main process that indexes and searches long files, without a window.
import { Databases } from '../../src/main/database/databases'
import { createLongFileService } from '../../src/main/documents/long-files/long-file-service'
import { openStore, type Store } from '../../src/main/store/store'
import type { CreateLongFileRequest } from '../../src/shared/long-files/requests'
import { databaseProgram } from './database-program'
import { createEmbeddingSettings } from './embedding-settings'
import { openService } from './open-service'

export const SENTENCE = 'The lighthouse keeper buried his telescope under the crooked almond tree.'
export const QUESTION = 'Where did the lighthouse keeper bury the telescope?'

export const book: CreateLongFileRequest = {
  sessionId: 'chat',
  messageId: 'message',
  attachmentStorageKey: 'file:book',
  filename: 'book.txt',
  mimeType: 'text/plain',
  fileSize: 300_000,
  tokenEstimate: 75_000,
}

/** Opens the folder with a model that makes vectors at this address. */
export async function openStoreWithModel(folder: string, origin: string): Promise<Store> {
  const store = openStore(folder, [new Uint8Array(32)])
  await chooseModel(store, origin, 'text-embedding-3-small')
  return store
}

export const chooseModel = (store: Store, origin: string, model: string) =>
  store.set('settings', createEmbeddingSettings(origin, model))

/** Started as the program does it; `ask` is the page's way. */
export function startLongFileProgram(store: Store) {
  const databases = new Databases(databaseProgram)
  const service = createLongFileService({ store, databases, userData: store.folder } as any)
  const ask = openService(service)
  return {
    databases,
    ask: (name: string, ...values: unknown[]): Promise<any> => ask(`session-attachment-rag:${name}`, ...values),
    async stop() {
      await service.stop?.()
      await databases.stop()
    },
  }
}

const WORDS = 'harbour winter ledger copper market river candle letter window engine garden bridge'.split(' ')

/** Each line differs, and the sentence stands in the middle. */
export function makeBook(length: number): string {
  const lines: string[] = []
  for (let size = 0, seed = 1; size < length; size += lines.at(-1)?.length ?? 0) {
    const words = Array.from({ length: 12 }, () => {
      seed = (seed * 48271) % 2147483647
      return WORDS[seed % WORDS.length]
    })
    lines.push(`${lines.length} ${words.join(' ')}.`)
  }
  return lines.toSpliced(lines.length >> 1, 0, SENTENCE).join('\n\n')
}
