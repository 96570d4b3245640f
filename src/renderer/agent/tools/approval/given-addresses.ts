// Whoever asks at an address tells its owner whatever stands in it, and a text of others can have talked the model into
// putting there what it knows.
import { findAddress, waysToWrite } from '../../../core/session/outside-texts'
import { rendererApplication } from '../../../platform/application'
import { storage } from '../../../platform/storage'

/** Whether the address can hold nothing that is new to its owner. */
export async function isAddressGiven(sessionId: string, address: string): Promise<boolean> {
  const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
  const found = session ? findAddress(session, address) : []
  if (found === true) return true
  for (const key of found) {
    const text = await storage.getBlob(key).catch(() => null) // one that is gone tells nothing
    if (text && waysToWrite(address).some(written => text.includes(written))) return true
  }
  return false
}
