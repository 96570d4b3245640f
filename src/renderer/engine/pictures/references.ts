import { encodeBase64 } from '../../../shared/base64'
import { boundedAnswer } from '../../../shared/requests/bounded-answer'
import { blobToDataUrl, isHttpImageSource } from '../../core/images/image-sources'
import { directFetch } from '../../models/request/direct-fetch'
import { storage } from '../../platform/storage'

const GONE = 'A reference image is no longer available.'

/** Data URLs, and addresses as they are. Fails when one is gone: people would pay for a picture that can't be right. */
export function readReferences(sources: readonly string[]): Promise<string[]> {
  return Promise.all(
    sources.map(async source => {
      if (isHttpImageSource(source)) return source
      const text = await storage.getBlob(source)
      if (!text) throw new Error(GONE)
      return blobToDataUrl(text)
    }),
  )
}

/** For models that fetch nothing themselves. */
export async function loadReference(source: string): Promise<string> {
  if (!isHttpImageSource(source)) return source
  const answer = await directFetch(source)
  const type = answer.headers.get('content-type') ?? ''
  if (!answer.ok || !type.startsWith('image/')) throw new Error(GONE)
  return `data:${type};base64,${encodeBase64(new Uint8Array(await boundedAnswer(answer).arrayBuffer()))}`
}
