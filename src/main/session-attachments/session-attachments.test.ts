import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { databaseProgram } from '../../../tests/services/database-program'
import { type ModelService, startModelService } from '../../../tests/services/model-service'
import type { CreateAttachmentRequest } from '../../shared/session-attachments/requests'
import { Databases } from '../database/databases'
import { openChannels } from '../startup/door'
import { openStore, type Store } from '../store/store'
import { createSessionAttachmentService } from './session-attachment-service'

const SENTENCE = 'The lighthouse keeper buried his telescope under the crooked almond tree.'
const QUESTION = 'Where did the lighthouse keeper bury the telescope?'
const WORDS = 'harbour winter ledger copper market river candle letter window engine garden bridge'.split(' ')

/** Each line differs, and the sentence stands in the middle. */
function makeBook(length: number): string {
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

const book: CreateAttachmentRequest = {
  sessionId: 'chat',
  messageId: 'message',
  attachmentStorageKey: 'file:book',
  filename: 'book.txt',
  mimeType: 'text/plain',
  fileSize: 300_000,
  tokenEstimate: 75_000,
}

let folder: string
let store: Store
let models: ModelService

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'parlane-attachments-'))
  models = await startModelService()
  store = openStore(folder, [new Uint8Array(32)])
  await chooseModel('text-embedding-3-small')
  await store.blobs.setStoreBlob('file:book', makeBook(50_000))
  onTestFinished(async () => {
    store.backups.stop()
    await store.settled()
    await models.close()
    rmSync(folder, { recursive: true, maxRetries: 5 })
  })
})

const chooseModel = (model: string) =>
  store.set('settings', {
    providers: { openai: { apiHost: models.origin, apiKey: 'key' } },
    defaultEmbeddingModel: { provider: 'openai', model },
  })

/** How many texts each request has brought so far. */
const embedded = () => models.requests.flatMap(({ embeds }) => embeds?.length ?? [])
const hangNextBatch = () => models.script(['stall'], ({ embeds }) => embeds?.length === 50)

/** The service as the program starts it, asked as the page does. */
function start() {
  const databases = new Databases(databaseProgram)
  const service = createSessionAttachmentService({ store, databases, userData: folder } as any)
  const handlers = new Map<string, (window: unknown, ...values: unknown[]) => unknown>()
  openChannels({ handle: (name: string, run: any) => handlers.set(name, run) } as any, service.answers ?? {})
  void service.start?.()
  const ask = async (name: string, ...values: unknown[]): Promise<any> =>
    handlers.get(`session-attachment-rag:${name}`)?.({}, ...values)
  const stop = async () => {
    await service.stop?.()
    await databases.stop()
  }
  onTestFinished(stop)
  return {
    databases,
    ask,
    stop,
    async until(id: number, state: object) {
      await expect.poll(async () => (await ask('get-attachments', [id]))[0], { timeout: 20_000 }).toMatchObject(state)
    },
    search: async (...attachmentIds: number[]) => (await ask('query', { attachmentIds, query: QUESTION }))[0]?.text,
  }
}

test('a question finds its sentence, and an interrupted file goes on where it stopped', async () => {
  let program = start()
  hangNextBatch()
  const { id } = await program.ask('create', book)
  await program.until(id, { status: 'indexing', embeddedChunks: 50 })
  await expect.poll(embedded).toEqual([1, 49, 50])
  process.kill(program.databases.pid!, 'SIGKILL')
  await expect.poll(() => program.databases.pid).toBeUndefined()
  expect(await program.search(id)).toBeUndefined()
  await program.stop()

  program = start()
  await program.until(id, { status: 'failed', embeddedChunks: 50, resumable: true })
  await program.ask('retry', id)
  await program.until(id, { status: 'ready' })
  const [{ totalChunks }] = await program.ask('get-attachments', [id])
  expect(embedded().reduce((sum, count) => sum + count)).toBe(totalChunks + 50)
  expect(await program.search(id)).toContain(SENTENCE)
  await expect(program.ask('retry', id)).rejects.toThrow('Only failed session attachments can be retried')
})
