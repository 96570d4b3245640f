// Anonymous events that tell how people take to work mode.
import type { MessageToolCallPart } from '../../../../shared/session/message'
import type { Session } from '../../../../shared/session/session'
import type { SessionSettings } from '../../../../shared/settings/session-settings'
import { getApprovalTrackingTarget } from '../../../core/pauses/approvals'
import { trackingEvent } from '../../../platform/analytics/tracking-event'
import type { SessionMode } from '../../actions/session-mode'
import { bucket, nameModel, nameProvider } from './generate-event'

/** What people decide at the limit of tool calls. */
export function trackLimitAction(action: 'continue' | 'stop' | 'disable_global' | 'disable_session'): void {
  trackingEvent('agent_mode_pause_action', { type: 'tool_limit', action })
}

/** What people decide on a call that needs their approval. */
export function trackApproval(action: 'approve' | 'deny', part: MessageToolCallPart, { id, settings }: Session): void {
  trackingEvent('agent_mode_pause_action', { type: 'approval', action })
  const target = getApprovalTrackingTarget(part)
  if (!target) return
  const content = action === 'approve' ? 'accept' : 'decline'
  trackingEvent('work_mode_pause_act', { content, target, ...describeChat(id, settings), mode: 'work_mode' })
}

export function trackSuggestionDecision(
  sessionId: string,
  settings: SessionSettings,
  { suggest, fileCount }: { suggest: boolean; fileCount: number },
): void {
  const chat = { ...describeChat(sessionId, settings), mode: 'chat_mode' }
  trackingEvent('work_mode_suggest', { content: String(suggest), file_count: fileCount, ...chat })
  if (!suggest) return
  trackingEvent('agent_mode_suggested', { has_files: String(fileCount > 0), file_count: bucket(fileCount) })
}

/** What people say to the suggestion. */
export function trackSuggestionAnswer(mode: SessionMode, fileCount: number, { id, settings }: Session): void {
  const action = mode === 'work' ? 'accept' : 'decline'
  const files = { has_files: String(fileCount > 0), file_count: bucket(fileCount) }
  trackingEvent('agent_mode_suggestion_action', { action, ...files })
  trackingEvent('work_mode_suggestion_act', { content: action, ...describeChat(id, settings), mode: `${mode}_mode` })
}

type WorkModeChoice =
  'agent_mode_select' | 'smart_switching_click' | 'code_execution_click' | 'web_search_click' | 'memory_click'

interface ChoosingChat {
  sessionId: string
  provider?: string
  modelId?: string
  /** Whether it works as an agent. */
  isActive: boolean
}

/** What people choose for a chat in the panel of work mode. */
export function trackWorkModeChoice(
  event: WorkModeChoice,
  content: string,
  { sessionId, isActive, ...model }: ChoosingChat,
): void {
  trackingEvent(event, { content, ...describeChat(sessionId, model), mode: isActive ? 'work_mode' : 'chat_mode' })
}

const describeChat = (chatId: string, { provider, modelId }: SessionSettings = {}) => ({
  chat_id: chatId,
  provider: nameProvider(provider),
  model: nameModel(provider, modelId),
})
