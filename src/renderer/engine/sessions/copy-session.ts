import { createMessage, type Message } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { copyConversation } from '../../core/session/copy-conversation'
import { withOwnArtifacts } from '../../core/session/own-artifacts'
import { translate } from '../../locales/translate'
import { rendererApplication } from '../../platform/application'
import { platform } from '../../platform/desktop/platform'
import { getLogger } from '../../platform/logging/logger'
import { toastActions } from '../../platform/ui-state/toasts'
import { recoverSessionOnLoad } from './recover-session'

const log = getLogger('copy-session')

/** What the copy has that the stored chat hasn't. */
export type CopySource = Pick<Session, 'id'> & Partial<Session>

/**
 * Stores a copy right below the chat. In the copy nobody writes the replies that are being written in the chat:
 * they end there with what they have. The fork marker tells people where the copy came from.
 */
export async function copySession(source: CopySource, { appendForkMarker = false } = {}): Promise<Session> {
  const { sessions, sessionQueryBridge } = rendererApplication
  const stored = await sessionQueryBridge.getSession(source.id)
  if (!stored) throw new Error(`Session ${source.id} not found`)
  const { id, hidden, archivedAt, ...original } = recoverSessionOnLoad({ ...stored, ...source }, () => false)
  const messages = appendForkMarker ? original.messages.filter(message => !message.isForkMarker) : original.messages
  const copyId = crypto.randomUUID()
  const hasOwnArtifacts = await copyArtifacts(id, copyId)
  const conversation = copyConversation({ ...original, messages }, message =>
    hasOwnArtifacts ? withOwnArtifacts(message, id, copyId) : message,
  )
  const copy = { ...original, ...conversation, id: copyId }
  if (appendForkMarker) copy.messages = [...copy.messages, createForkMarker(id)]
  try {
    return await sessions.createSession(copy, id)
  } catch (error) {
    platform
      .sandboxRemoveArtifacts(copyId)
      .catch(reason => log.warn('Files of a failed copy stay on the disk:', reason))
    throw error
  }
}

/** So that the copy has the files of the agent, also when the chat is deleted. */
async function copyArtifacts(sessionId: string, copyId: string): Promise<boolean> {
  try {
    const copied = await platform.sandboxCopyArtifacts({ sessionId, copyId })
    if (!copied.success) throw new Error(copied.error)
    if (!copied.hasWorkingFiles)
      toastActions.add(translate('The working files of the agent could not be copied into the new chat.'))
    return true
  } catch (error) {
    log.warn('A copied chat has no files of its own:', error)
    return false
  }
}

function createForkMarker(forkedFromSessionId: string): Message {
  return { ...createMessage('assistant'), isForkMarker: true, forkedFromSessionId }
}
