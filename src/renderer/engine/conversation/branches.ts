// The branches of a conversation: opening, showing and deleting them.
import type { Message } from '../../../shared/session/message'
import { type BranchBeginning, ForkService } from '../../core/session/fork-service'
import { rendererApplication } from '../../platform/application'
import { getLogger } from '../../platform/logging/logger'
import { releaseFilesAfter } from '../attachments/long-files'
import { guardSessionAction } from './session-guard'

const log = getLogger('session-messages')

const forks = new ForkService({
  updateSessionWithMessages: (sessionId, update, options) =>
    // Other replies of the chat may be running meanwhile.
    rendererApplication.sessions.updateSessionWithMessages(sessionId, update, {
      preserveCachedGeneratingMessages: true,
      ...options,
    }),
})

/** Saves what follows the message as a branch and opens one that is empty, or begins with the reply. */
export function createNewFork(sessionId: string, anchorId: string, beginning?: BranchBeginning): Promise<void> {
  return forks.create(sessionId, anchorId, beginning)
}

/** Opens a branch with other messages beside the message and what follows it; false where it has none before it. */
export async function createSaveAndResendFork(
  sessionId: string,
  messageId: string,
  messages: Message | Message[],
): Promise<boolean> {
  let isCreated: boolean | undefined
  try {
    await forks.createEdited(sessionId, messageId, messages, created => {
      isCreated = created
    })
  } catch (error) {
    if (isCreated === undefined) throw error
    log.warn('Save & Resend fork is durable but its session metadata write failed:', error)
  }
  return isCreated ?? false
}

/** Shows the neighbouring branch; after the last comes the first. */
export async function switchFork(sessionId: string, anchorId: string, direction: 'next' | 'prev'): Promise<void> {
  if (await guardSessionAction(sessionId, 'switch-fork')) await forks.switch(sessionId, anchorId, direction)
}

export async function switchForkTo(sessionId: string, anchorId: string, branchIndex: number): Promise<void> {
  if (await guardSessionAction(sessionId, 'switch-fork')) await forks.switchTo(sessionId, anchorId, branchIndex)
}

/** Deletes the branch that is shown, with the replies that are being written in it. */
export async function deleteFork(sessionId: string, anchorId: string): Promise<void> {
  if (!(await guardSessionAction(sessionId, 'delete-fork'))) return
  const { generationRuntime } = rendererApplication
  const discardReplies = (removed: readonly Message[]) => {
    for (const { id, role, generating } of removed) {
      if (role !== 'assistant' || !(generating || generationRuntime.get(sessionId, id))) continue
      generationRuntime.discard(sessionId, id, 'fork-deleted')
    }
  }
  await releaseFilesAfter(sessionId, () => forks.delete(sessionId, anchorId, discardReplies))
}
