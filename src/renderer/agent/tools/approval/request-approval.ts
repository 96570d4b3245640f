// Decides whether something may happen on the user's own machine. Whatever isn't clearly harmless pauses the reply.
import { type CommandShell, isCommandAutoApprovable } from '../../../../shared/commands/command-approval'
import { getAiAutoApprovalEligibility } from '../../../../shared/commands/model-approval'
import { cutText } from '../../../../shared/cut-text'
import type { FileMutationApprovalStats } from '../../../../shared/session/message'
import {
  AppActionApprovalPausedError,
  FileMutationApprovalPausedError,
  UserExecApprovalPausedError,
} from '../../../core/pauses/approvals'
import { holdsOutsideText } from '../../../core/session/outside-texts'
import { flushStreamingCache } from '../../../engine/replies/store/streaming-persistence'
import { translate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { getLogger } from '../../../platform/logging/logger'
import type { ToolCallContext } from '../tool-group'
import type { CommandExplanation } from './assess-command'

/** The explanation is stored with the paused call. */
const MAX_PERSISTED_EXPLANATION_LENGTH = 4000

const log = getLogger('command-approval')

/** Asks a model about a command. */
export interface CommandAssessor {
  /** What the user asked for lately. */
  userContext: string
  generateExplanation(command: string, userContext: string, signal?: AbortSignal): Promise<CommandExplanation>
}

export interface CommandApprovalRequest {
  sessionId: string
  toolCallId: string
  command: string
  shell: CommandShell
  workdir?: string
  /** People have chosen folders for the chat, which may have come from anywhere: a "make test" runs what lies there. */
  hasFolders?: boolean
  assessor?: CommandAssessor
  signal?: AbortSignal
  /** It was allowed by its text, and something in its folder makes more of it. */
  isSentBack?: boolean
}

/** Who lets the command run unasked. Throws the pause when nobody does. */
export async function requestUserExecApproval(request: CommandApprovalRequest): Promise<'whitelist' | 'ai'> {
  const { sessionId, toolCallId, command, shell, workdir, hasFolders, isSentBack } = request
  if (!isSentBack && isCommandAutoApprovable(command, shell)) return 'whitelist'
  // A model is asked in any case: its words help people to decide.
  const { safe, ...explanation } = await assess(request)
  // But the one that wants to run it may speak for others, and may have been told what the other one likes to read.
  const isAmongThemselves = !hasFolders && !(await mayFollowOthers(sessionId))
  if (!isSentBack && safe && isAmongThemselves && getAiAutoApprovalEligibility(command, shell).eligible) return 'ai'
  const told = isSentBack ? warnOf(explanation) : explanation
  throw new UserExecApprovalPausedError({ toolCallId, command, workdir, ...told })
}

/** The model knows only the command's text, so its yes would mislead. */
function warnOf({ explanation, ...assessment }: Assessment): Assessment {
  const warning = `⚠️ ${translate('Here it may start other programs, or read private files.')}`
  return { ...assessment, explanation: [warning, explanation?.replace('✅ ', '')].filter(Boolean).join('\n') }
}

interface Assessment {
  explanation?: string
  explanationError?: boolean
  safe?: boolean
}

async function assess({ command, assessor, signal }: CommandApprovalRequest): Promise<Assessment> {
  if (!assessor) return {}
  try {
    signal?.throwIfAborted()
    const { explanation, safe } = await assessor.generateExplanation(command, assessor.userContext, signal)
    signal?.throwIfAborted()
    return { explanation: cutText(explanation, MAX_PERSISTED_EXPLANATION_LENGTH), safe: safe && explanation !== '' }
  } catch (error) {
    if (signal?.aborted || (error instanceof Error && error.name === 'AbortError')) throw error
    log.warn('No model could say what a command does:', error)
    return { explanationError: true }
  }
}

/**
 * Whether somebody else may speak through the model: it has read what others have written. People then decide on what
 * reaches beyond the chat, such as the texts that every later chat begins with.
 */
export async function mayFollowOthers(sessionId: string, besides?: string): Promise<boolean> {
  flushStreamingCache(sessionId) // with what the last step has brought
  const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
  return session === null || holdsOutsideText(session, besides) // people may just have deleted it, and with good reason
}

interface AppAction {
  action: string
  title: string
  preview: string
}

/** Passes once people have read the preview, whole and just as it is now. */
export function requestActionApproval(context: ToolCallContext, action: AppAction): void {
  const { toolCallId, approved, approvalPreview } = context
  if (!approved || approvalPreview !== action.preview) throw new AppActionApprovalPausedError({ toolCallId, ...action })
}

/** Nobody but the user lets a file outside the sandbox be written. Passes once they have read the title, as it is now. */
export function requestFileMutationApproval(
  { toolCallId, approved, approvalPreview }: ToolCallContext,
  title: string,
  countLines: () => FileMutationApprovalStats,
): void {
  if (approved && approvalPreview === title) return
  throw new FileMutationApprovalPausedError({ toolCallId, title, preview: '', stats: countLines() })
}
