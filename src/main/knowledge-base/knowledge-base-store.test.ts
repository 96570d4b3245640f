import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { startKnowledgeBaseProgram } from '../../../tests/services/knowledge-base-program'
import { openStore } from '../store/store'

let folder: string
let program: ReturnType<typeof startKnowledgeBaseProgram>

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'parlane-bases-'))
  const store = openStore(folder, [new Uint8Array(32)])
  program = startKnowledgeBaseProgram(store)
  onTestFinished(async () => {
    await program.stop()
    store.backups.stop()
    await store.settled()
    rmSync(folder, { recursive: true, maxRetries: 5 })
  })
})

const base = { name: ' Papers ', embeddingModel: 'openai:text-embedding-3-small' }

test('without a knowledge base no database is opened', async () => {
  const { ask, databases } = program
  expect([await ask('kb:list'), await ask('kb:file:list', 1), await ask('kb:file:count', 1)]).toEqual([[], [], 0])
  expect(await ask('kb:delete', 1)).toEqual({ success: false, error: 'Knowledge base 1 not found' })
  await expect(ask('kb:file:retry', 1, false)).rejects.toThrow('File not found')
  expect(databases.pid).toBeUndefined()
  expect(readdirSync(folder)).not.toContain('parlane-databases')
})

test('a base keeps what people have chosen, and the page never sees its token', async () => {
  const { ask } = program
  const mineru = { type: 'mineru' as const, mineru: { apiToken: 'secret' } }
  const chosen = { ...base, rerankModel: 'cohere:judge', visionModel: '', documentParser: mineru }
  expect(await ask('kb:create', { ...chosen, providerMode: 'custom' })).toEqual({ id: 1, name: 'Papers' })
  expect(await ask('kb:update', { id: 1 })).toBe(0)
  expect(await ask('kb:update', { id: 1, name: 'Theses', rerankModel: null, visionModel: 'openai:eye' })).toBe(1)
  expect(await ask('kb:list')).toEqual([
    {
      id: 1,
      name: 'Theses',
      embeddingModel: base.embeddingModel,
      rerankModel: null,
      visionModel: 'openai:eye',
      providerMode: 'custom',
      documentParser: { type: 'mineru' },
      createdAt: expect.stringMatching(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/),
    },
  ])
  await expect(ask('kb:update', { id: 1, name: ' ' })).rejects.toThrow('Knowledge base name cannot be empty')
  await expect(ask('kb:create', { ...base, name: ' ' })).rejects.toThrow('Knowledge base name is required')
  await expect(ask('kb:create', { ...base, embeddingModel: '' })).rejects.toThrow('Embedding model is required')
})

test('files of one second keep their order from page to page, and go with their base', async () => {
  const { ask } = program
  const { id } = await ask('kb:create', base)
  const file = { path: '/project/a.txt', type: 'text/plain', size: 50 * 1024 * 1024 }
  for (const name of ['a', 'b', 'c']) await ask('kb:file:upload', id, { ...file, name })
  const names = async (offset: number, limit: number) =>
    (await ask('kb:file:list-paginated', id, offset, limit)).map(({ filename }) => filename)
  expect([...(await names(0, 2)), ...(await names(2, 2))]).toEqual(['c', 'b', 'a'])
  await expect(names(0, 101)).rejects.toThrow('Invalid pagination parameters')
  expect(await ask('kb:file:get-metas', id, [2, 9])).toMatchObject([{ id: 2, kbId: id, filename: 'b', chunkCount: 0 }])
  await expect(ask('kb:file:upload', id, { ...file, name: 'd', size: file.size + 1 })).rejects.toThrow(
    'Invalid file size',
  )
  await expect(ask('kb:file:upload', 7, { ...file, name: 'd' })).rejects.toThrow('Knowledge base 7 not found')
  expect(await ask('kb:file:delete', 2)).toEqual({ success: true })
  expect(await ask('kb:file:delete', 2)).toEqual({ success: false, error: 'File not found' })
  expect(await ask('kb:file:count', id)).toBe(2)
  expect(await ask('kb:delete', id)).toEqual({ success: true })
  expect([await ask('kb:list'), await ask('kb:file:list', id)]).toEqual([[], []])
})
