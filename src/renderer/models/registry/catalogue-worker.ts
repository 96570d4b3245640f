// Reads the public catalogue beside the page, which its three megabytes would stop for a tenth of a second.
import type { ModelRegistry } from '../../../shared/models/registry/model-registry'
import { transformFullResponse } from '../../../shared/models/registry/public-catalogue'

/** The document as it came. */
export type CatalogueRequest = ArrayBuffer

export type CatalogueReply = { registry: ModelRegistry } | { error: string }

self.addEventListener('message', ({ data }: MessageEvent<CatalogueRequest>) => {
  self.postMessage(read(data))
})

function read(bytes: ArrayBuffer): CatalogueReply {
  try {
    return { registry: transformFullResponse(JSON.parse(new TextDecoder().decode(bytes))) }
  } catch (error) {
    return { error: String(error) }
  }
}
