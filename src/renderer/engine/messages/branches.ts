// The branches of a conversation: opening, showing and deleting them.
import type { Message } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import {
  buildCreateForkPatch,
  buildDeleteForkPatch,
  buildSaveAndResendForkPatch,
  buildSwitchForkPatch,
  buildSwitchForkToPatch,
} from '../../core/session/forks'
import type { SessionMessagesPatch } from '../../core/session/lookup'
import { getReachableSessionMessages } from '../../core/session/reachable-messages'
import { rendererApplication } from '../../platform/application'
import { getLogger } from '../../platform/logging/logger'
import type { SessionUpdateOptions } from '../sessions/session-service'
import { guardSessionAction } from './session-guard'

const log = getLogger('session-messages')

/** Saves what follows the message as a branch and opens an empty one. */
export async function createNewFork(sessionId: string, anchorId: string): Promise<void> {
  await changeBranches(sessionId, session => buildCreateForkPatch(session, anchorId))
}

/** Opens a branch that begins with the edited copy of a message; false where the message has none before it. */
export async function createSaveAndResendFork(sessionId: string, messageId: string, copy: Message): Promise<boolean> {
  let isCreated = false
  let isStored = false
  try {
    await changeBranches(
      sessionId,
      session => {
        const patch = buildSaveAndResendForkPatch(session, messageId, copy)
        isCreated = patch !== null
        return patch
      },
      () => {
        isStored = true
      },
    )
  } catch (error) {
    if (!isStored) throw error
    log.warn('Save & Resend fork is durable but its session metadata write failed:', error)
  }
  return isCreated
}

/** Shows the neighbouring branch; after the last comes the first. */
export async function switchFork(sessionId: string, anchorId: string, direction: 'next' | 'prev'): Promise<void> {
  if (!(await guardSessionAction(sessionId, 'switch-fork'))) return
  await changeBranches(sessionId, session => buildSwitchForkPatch(session, anchorId, direction))
}

export async function switchForkTo(sessionId: string, anchorId: string, branchIndex: number): Promise<void> {
  if (!(await guardSessionAction(sessionId, 'switch-fork'))) return
  await changeBranches(sessionId, session => buildSwitchForkToPatch(session, anchorId, branchIndex))
}

/** Deletes the branch that is shown, with the replies that are being written in it. */
export async function deleteFork(sessionId: string, anchorId: string): Promise<void> {
  if (!(await guardSessionAction(sessionId, 'delete-fork'))) return
  const { generationRuntime } = rendererApplication
  let removed: Message[] = []
  await changeBranches(
    sessionId,
    session => {
      const patch = buildDeleteForkPatch(session, anchorId)
      const kept = new Set(getReachableSessionMessages({ ...session, ...patch }).map(({ id }) => id))
      removed = patch ? getReachableSessionMessages(session).filter(({ id }) => !kept.has(id)) : []
      return patch
    },
    () => {
      // Files that other messages share with these will change hands here, once files are indexed.
      for (const { id, role, generating } of removed) {
        if (role !== 'assistant' || !(generating || generationRuntime.get(sessionId, id))) continue
        generationRuntime.discard(sessionId, id, 'fork-deleted')
      }
    },
  )
}

async function changeBranches(
  sessionId: string,
  build: (session: Session) => SessionMessagesPatch | null,
  onFullSessionPersisted?: SessionUpdateOptions['onFullSessionPersisted'],
): Promise<void> {
  const change = (session: Session) => ({ ...session, ...build(session) })
  // Other replies of the chat may be running meanwhile.
  const options = { preserveCachedGeneratingMessages: true, onFullSessionPersisted }
  await rendererApplication.sessions.updateSessionWithMessages(sessionId, change, options)
}
