import { encodeBase64 } from '../../../shared/base64'
import { boundedAnswer } from '../../../shared/requests/bounded-answer'
import { blobToDataUrl, isHttpImageSource } from '../../core/images/image-sources'
import { directFetch } from '../../models/request/direct-fetch'
import { storage } from '../../platform/storage'

const GONE = 'A reference image is no longer available.'

/**
 * Data URLs, and addresses as they are. Fails when one is gone: people would pay for a picture that can't be right. One after
 * the other, so that a dozen photos don't hold up the page.
 */
export async function readReferences(sources: readonly string[]): Promise<string[]> {
  const references: string[] = []
  for (const source of sources) {
    const text = isHttpImageSource(source) ? source : await storage.getBlob(source)
    if (!text) throw new Error(GONE)
    references.push(isHttpImageSource(text) ? text : blobToDataUrl(text))
  }
  return references
}

/** For models that fetch nothing themselves. */
export async function loadReference(source: string): Promise<string> {
  if (!isHttpImageSource(source)) return source
  const answer = await directFetch(source)
  const type = answer.headers.get('content-type') ?? ''
  if (!answer.ok || !type.startsWith('image/')) throw new Error(GONE)
  return `data:${type};base64,${encodeBase64(new Uint8Array(await boundedAnswer(answer).arrayBuffer()))}`
}
