// Reads the public catalogue beside the page, which its three megabytes would stop for a tenth of a second.
import { transformFullResponse } from '../../../shared/models/registry/public-catalogue'

/** The document as it arrives. */
export type CatalogueRequest = ReadableStream<Uint8Array>

/** The registry as text, which the page reads faster than a copy of the records. */
export type CatalogueReply = { registry: string } | { error: string }

self.addEventListener('message', async ({ data }: MessageEvent<CatalogueRequest>) => {
  const reply: CatalogueReply = await read(data).catch(error => ({ error: String(error) }))
  self.postMessage(reply)
})

async function read(document: CatalogueRequest): Promise<CatalogueReply> {
  return { registry: JSON.stringify(transformFullResponse(await new Response(document).json())) }
}
