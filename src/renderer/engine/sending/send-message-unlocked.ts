// Sending, for code that holds the chat's lock.
import { BaseError } from '../../../shared/errors/errors'
import { extractStreamErrorMessage } from '../../../shared/models/call/error-message'
import { isExpectedGenerationError } from '../../../shared/models/generation/expected-errors'
import { createMessage, type Message, type MessageStatusEntry } from '../../../shared/session/message'
import { supportsSessionGeneration } from '../../../shared/session/supports-generation'
import type { SessionSettings } from '../../../shared/settings/session-settings'
import { failReply } from '../../core/session/ended-replies'
import { createModel } from '../../models/dependencies/create-model'
import { getModelDisplayName } from '../../models/settings/model-display-name'
import { rendererApplication } from '../../platform/application'
import { reportError } from '../../platform/crash-reports/report-error'
import { getLogger } from '../../platform/logging/logger'
import { attachLargeFileRagMetadata } from '../attachments/long-files'
import { runCompactionWithUIState } from '../compaction/compaction'
import { insertMessage, insertMessages, modifyMessage } from '../conversation/change-messages'
import { generateNewReplyUnlocked, prepareChat } from '../replies/run/generate-unlocked'
import { getSessionSettings } from '../sessions/session-settings'

export interface Submission {
  newUserMsg: Message
  /** False only stores the message. */
  needGenerating: boolean
  /** Called once the message is stored; until then the input box must keep it. */
  onUserMessageReady?: () => void
}

const log = getLogger('session-messages')

/** Stores the message and, where wanted, a reply to it; resolves when the reply has come to its end. */
export async function submitNewUserMessageUnlocked(
  sessionId: string,
  { newUserMsg, needGenerating, onUserMessageReady }: Submission,
): Promise<void> {
  const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
  if (!session || !supportsSessionGeneration(session.type)) return
  await prepareChat(session)
  const sessionSettings = await getSessionSettings(sessionId)
  // Comes before anything is stored: when it fails, the chat has neither message nor reply, and
  // onUserMessageReady has not been called, so the input box still holds the text.
  const compaction = await runCompactionWithUIState(sessionId, { pendingMessage: newUserMsg })
  if (!compaction.success) throw compaction.error

  const reply = createReplyPlaceholder(newUserMsg, needGenerating)
  // Resolves to true when a model could be created, and to false when the reply has already been
  // stored as failed. Errors from the steps before the inner try are not turned into a failed
  // reply; they reject.
  const store = async () => {
    await insertMessages(sessionId, needGenerating ? [newUserMsg, reply] : [newUserMsg])
    // Called before the attachments are processed, so an error there can't leave the input box
    // holding a message that the chat already has.
    onUserMessageReady?.()
    warnOfMissingTexts(await attachLargeFileRagMetadata(sessionId, newUserMsg))
    try {
      // Shows at once when no model can be asked, before anything else is prepared.
      await createModel(sessionSettings)
      // The model is thrown away; all that counts here is that creating it did not fail.
      return true
    } catch (error) {
      const failed = await describeFailedStart(error, reply, sessionSettings)
      // The placeholder is in the chat only if a reply was wanted. Otherwise there is nothing to
      // modify, and the failed reply is inserted as a new message, so even a message that is just
      // stored can be followed by an error.
      await (needGenerating ? modifyMessage(sessionId, failed) : insertMessage(sessionId, failed))
      return false
    }
  }
  // The result is not needed here, as a failed start has been written to the chat by then.
  if (!needGenerating) await store()
  else await generateNewReplyUnlocked(sessionId, reply, store, { operationType: 'send_message' })
}

/**
 * One file and no links give a single 'sending_file' entry; with neither, the status is an empty
 * list. Without a reply to write, the generating field is left out rather than set to false.
 */
function createReplyPlaceholder({ files, links }: Message, generating: boolean): Message {
  const status: MessageStatusEntry[] = []
  if (files?.length) status.push({ type: 'sending_file', mode: 'advanced' })
  if (links?.length) status.push({ type: 'loading_webpage', mode: 'advanced' })
  return { ...createMessage('assistant'), status, ...(generating && { generating }) }
}

async function describeFailedStart(error: unknown, reply: Message, settings: SessionSettings): Promise<Message> {
  // Expected errors are kept out of the crash reports, but they still end up in the reply like all
  // others.
  if (!isExpectedGenerationError(error)) {
    reportError(error, { domain: 'session', operation: 'submit_message', priority: 'high' })
  }
  return failReply(reply, {
    model: await getModelDisplayName(settings, rendererApplication.settings.getSettings(), 'chat'),
    contentParts: [{ type: 'text', text: '' }],
    errorCode: error instanceof BaseError ? error.code : undefined,
    error: extractStreamErrorMessage(error),
  })
}

/**
 * Only logs: the message is stored by now and sending goes on. Files are listed by id, links just
 * counted.
 */
function warnOfMissingTexts({ files = [], links = [] }: Message): void {
  const isMissing = ({ storageKey }: { storageKey?: string }) => !storageKey
  if (files.some(isMissing))
    log.warn(
      'Files without storage keys found:',
      files.filter(isMissing).map(({ id }) => id),
    )
  if (links.some(isMissing)) log.warn('Links without storage keys found:', links.filter(isMissing).length)
}
