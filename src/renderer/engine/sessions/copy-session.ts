import { createMessage, type Message } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { copyConversation } from '../../core/session/copy-conversation'
import { rendererApplication } from '../../platform/application'
import { recoverSessionOnLoad } from './recover-session'

/** What the copy has that the stored session hasn't. */
export type CopySource = Pick<Session, 'id'> & Partial<Session>

/**
 * Stores a copy right below the session. In the copy nobody writes the replies that are being written in the session:
 * they end there with what they have. The fork marker tells people where the copy came from.
 */
export async function copySession(source: CopySource, { appendForkMarker = false } = {}): Promise<Session> {
  const { sessions, sessionQueryBridge } = rendererApplication
  const stored = await sessionQueryBridge.getSession(source.id)
  if (!stored) throw new Error(`Session ${source.id} not found`)
  const { id, hidden, archivedAt, ...original } = recoverSessionOnLoad({ ...stored, ...source }, () => false)
  const messages = appendForkMarker ? original.messages.filter(message => !message.isForkMarker) : original.messages
  const copy = { ...original, ...copyConversation({ ...original, messages }) }
  if (appendForkMarker) copy.messages = [...copy.messages, createForkMarker(id)]
  return sessions.createSession(copy, id)
}

function createForkMarker(forkedFromSessionId: string): Message {
  return { ...createMessage('assistant'), isForkMarker: true, forkedFromSessionId }
}
