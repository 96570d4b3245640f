import { addresses } from '../../../shared/addresses'
import type { ModelRegistry } from '../../../shared/models/registry/model-registry'
import { apiRequest } from '../request/api-request'
import type { CatalogueReply } from './catalogue-worker'

/** The public catalogue, as far as it is about providers that the program knows. */
export async function downloadCatalogue(signal: AbortSignal): Promise<ModelRegistry> {
  const url = `${addresses.modelCatalogueOrigin}/api.json`
  const { body } = await apiRequest.get(url, {}, { signal, retry: 0, useProxy: true })
  if (!body) throw new Error('The catalogue is empty')
  const worker = new Worker(new URL('./catalogue-worker.ts', import.meta.url), { type: 'module', name: 'catalogue' })
  try {
    const reply = await new Promise<CatalogueReply>(resolve => {
      worker.addEventListener('message', ({ data }: MessageEvent<CatalogueReply>) => resolve(data))
      worker.addEventListener('error', ({ message }) => resolve({ error: message || 'The worker failed' }))
      worker.postMessage(body, [body])
    })
    if ('error' in reply) throw new Error(reply.error)
    return JSON.parse(reply.registry)
  } finally {
    worker.terminate()
  }
}
