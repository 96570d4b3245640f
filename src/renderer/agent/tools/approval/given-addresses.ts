// Whoever asks at an address tells its owner whatever stands in it, and a text of others can have talked the model into
// putting there what it knows.
import { findAddress, waysToWrite } from '../../../core/session/outside-texts'
import { rendererApplication } from '../../../platform/application'
import { storage } from '../../../platform/storage'

/** Each one that is read holds up the page for a moment. */
const MOST_STORED_TEXTS = 20

/** Whether the address can hold nothing that is new to its owner. */
export async function isAddressGiven(sessionId: string, address: string): Promise<boolean> {
  const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
  // A task for each: a reply can name hundreds of pictures.
  const found = await scheduler.postTask(() => (session ? findAddress(session, address) : []))
  if (found === true) return true
  for (const key of found.slice(0, MOST_STORED_TEXTS)) {
    const text = await storage.getBlob(key).catch(() => null) // one that is gone tells nothing
    if (text && waysToWrite(address).some(written => text.includes(written))) return true
  }
  return false
}
