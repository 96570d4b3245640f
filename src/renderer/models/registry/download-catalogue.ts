/*
 * Streams the catalogue from the network straight into a short-lived worker, and gives back the
 * text that the worker makes of it.
 */
import { addresses } from '../../../shared/addresses'
import { apiRequest } from '../request/api-request'
import type { CatalogueReply } from './catalogue-worker'

/** The public catalogue, as far as it is about providers that the program knows, as the JSON of a registry. */
export async function downloadCatalogue(signal: AbortSignal): Promise<string> {
  const url = `${addresses.modelCatalogueOrigin}/api.json`
  // One attempt only; on the desktop it goes through the main process.
  const { body } = await apiRequest.get(url, {}, { signal, retry: 0, useProxy: true })
  if (!body) throw new Error('The catalogue is empty')
  const worker = new Worker(new URL('./catalogue-worker.ts', import.meta.url), { type: 'module', name: 'catalogue' })
  try {
    const reply = await new Promise<CatalogueReply>(resolve => {
      worker.addEventListener('message', ({ data }: MessageEvent<CatalogueReply>) => resolve(data))
      worker.addEventListener('error', ({ message }) => resolve({ error: message || 'The worker failed' }))
      // The stream is transferred, not copied: from here on only the worker can read it.
      worker.postMessage(body, [body])
    })
    if ('error' in reply) throw new Error(reply.error)
    return reply.registry
  } finally {
    // Runs after a failure too, so no worker outlives its download.
    worker.terminate()
  }
}
