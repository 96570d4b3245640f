// What people say to a reply that suggests work mode in place of an answer.
import type { Message, MessageContentPart } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { findMessage, findMessageContext } from '../../core/session/lookup'
import { applyMessageUpdate } from '../../core/session/update-message'
import { rendererApplication } from '../../platform/application'
import type { SessionMode } from '../actions/session-mode'
import { applyAgentMode, createLockedWorkModeEntry, resolveSetAgentMode } from '../actions/work-mode-entry'
import { guardSessionAction } from '../conversation/session-guard'
import type { GenerationOptions } from '../replies/generation-dependencies'
import { generateNewReplyUnlocked } from '../replies/run/generate-unlocked'
import { trackSuggestionAnswer } from '../replies/run/work-mode-events'
import { withSessionGenerationLock } from './session-lock'

/** Writes the answer in the mode that people choose, which is the chat's from then on. A second click does nothing. */
export async function answerSuggestion(sessionId: string, replyId: string, mode: SessionMode): Promise<void> {
  // Nobody expects an answer that begins by itself once others have come to their end.
  if (!(await guardSessionAction(sessionId, 'regenerate'))) return
  await withSessionGenerationLock(sessionId, async () => {
    const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
    const reply = session && findMessage(session, replyId)
    if (!session || !reply?.contentParts.some(isSuggestion)) return
    trackSuggestionAnswer(mode, countFilesOfQuestion(session, replyId), session)

    const emptied = emptyReply(reply)
    const store = async () => {
      const update = (latest: Session) =>
        setMode(applyMessageUpdate(latest, sessionId, replyId, emptied), sessionId, mode)
      await rendererApplication.sessions.updateSessionWithMessages(sessionId, update, {
        preserveCachedGeneratingMessages: true,
      })
      return true
    }
    const options: GenerationOptions =
      mode === 'work' ? { agentModeEntrySource: 'suggestion_accept' } : { skipAgentModeSuggestion: true }
    await generateNewReplyUnlocked(sessionId, emptied, store, { ...options, operationType: 'send_message' })
  })
}

const isSuggestion = ({ type }: MessageContentPart) => type === 'agent-mode-suggestion'

/** Fields that are named without a value are cleared in storage, too. */
function emptyReply(reply: Message): Message {
  return {
    ...reply,
    generating: true,
    contentParts: [],
    status: [],
    finishReason: undefined,
    error: undefined,
    errorCode: undefined,
    errorExtra: undefined,
  }
}

function setMode(session: Session, sessionId: string, mode: SessionMode): Session {
  if (mode === 'chat') return resolveSetAgentMode(sessionId, session, 'off').session
  return applyAgentMode(session, createLockedWorkModeEntry('message_sent'))
}

function countFilesOfQuestion(session: Session, replyId: string): number {
  const { list, index } = findMessageContext(session, replyId) ?? { list: [], index: 0 }
  return list.slice(0, index).findLast(({ role }) => role === 'user')?.files?.length ?? 0
}
