/*
 * Checks that a stored service key is enough to embed and to rerank, and that embedding is refused
 * once the key is gone. One temporary folder, one started service and one store serve the whole
 * run. The addresses of the service go into the environment before the store and the models are
 * imported.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { startHostedService } from '../../../../tests/services/hosted-service'

const folder = mkdtempSync(join(tmpdir(), 'parlane-hosted-'))
const hosted = await startHostedService()
for (const [name, value] of Object.entries(hosted.env)) vi.stubEnv(name, value)
vi.resetModules() // the addresses are read when they are loaded
/**
 * A static import would run before the stubs above, so these modules are imported here.
 */
const { openStore } = await import('../../store/store')
const { createEmbeddingProviderFromModelString, createRerankProviderFromModelString } = await import(
  './retrieval-models'
)
const store = openStore(folder, [new Uint8Array(32)])

// The folder goes last, after the store that was opened in it has been awaited.
afterAll(async () => {
  store.backups.stop()
  await store.settled()
  await hosted.close()
  rmSync(folder, { recursive: true, maxRetries: 5 })
})

test('whoever is signed in to the hosted service has its models for retrieval without further settings', async () => {
  await store.set('settings', { serviceKey: hosted.serviceKey })
  const model = await createEmbeddingProviderFromModelString('parlane-ai:text-embedding-3-small')
  expect((await model.doEmbed({ values: ['one', 'two'] })).embeddings).toHaveLength(2)
  const { client, modelId } = createRerankProviderFromModelString('parlane-ai:judge')
  // With topN 1 a single result comes back, and its index 1 points at 'short' in the documents
  // sent.
  const request = { query: 'Which?', documents: ['a long text', 'short'], model: modelId, topN: 1 }
  expect((await client.rerank(request)).results).toEqual([expect.objectContaining({ index: 1 })])

  // Without a key the model is still created; the refusal comes with the first doEmbed.
  await store.set('settings', {})
  const signedOut = await createEmbeddingProviderFromModelString('parlane-ai:text-embedding-3-small')
  await expect(signedOut.doEmbed({ values: ['one'] })).rejects.toThrow('Please log in to ParlaneAI first')
})
