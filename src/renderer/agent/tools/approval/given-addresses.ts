// Whoever asks at an address tells its owner whatever stands in it, and a text of others can have talked the model into
// putting there what it knows.
import { isKnownPage, isOwnAddress } from '../../../core/session/outside-texts'
import { flushStreamingCache } from '../../../engine/replies/store/streaming-persistence'
import { rendererApplication } from '../../../platform/application'

/** Whether a picture may be there by itself. */
export async function mayShowPicture(sessionId: string, address: string): Promise<boolean> {
  const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
  // A task for each: a reply can name hundreds of pictures.
  return scheduler.postTask(() => session !== null && isOwnAddress(session, address))
}

/** Whether the page may be opened or read unasked. */
export async function mayReadPage(sessionId: string, address: string): Promise<boolean> {
  flushStreamingCache(sessionId) // with what its last step has brought
  const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
  return session !== null && isKnownPage(session, address)
}

/** The address at which a model may read the page unasked: without the place in it where nobody has named that. */
export async function findReadableAddress(sessionId: string, address: string): Promise<string | undefined> {
  if (await mayReadPage(sessionId, address)) return address
  const [page = ''] = address.split('#', 1)
  return page !== address && (await mayReadPage(sessionId, page)) ? page : undefined
}
