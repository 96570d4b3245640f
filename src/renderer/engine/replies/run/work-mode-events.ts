// Anonymous events that tell how people take to work mode.
import type { MessageToolCallPart } from '../../../../shared/session/message'
import type { Session } from '../../../../shared/session/session'
import type { SessionSettings } from '../../../../shared/settings/session-settings'
import { getApprovalTrackingTarget } from '../../../core/pauses/approvals'
import { trackEvent } from '../../../platform/analytics/track-event'
import { trackingEvent } from '../../../platform/analytics/tracking-event'
import type { SessionMode } from '../../actions/session-mode'

/** What people decide at the limit of tool calls. */
export function trackLimitAction(action: 'continue' | 'stop' | 'disable_global' | 'disable_session'): void {
  trackEvent('agent_mode_pause_action', 'tool_limit', action)
}

/** What people decide on a call that needs their approval. */
export function trackApproval(action: 'approve' | 'deny', part: MessageToolCallPart, { settings = {} }: Session): void {
  trackEvent('agent_mode_pause_action', 'approval', action)
  const target = getApprovalTrackingTarget(part)
  if (target) trackingEvent('work_mode_pause_act', action === 'approve' ? 'accept' : 'decline', target, settings)
}

export function trackSuggestionDecision(settings: SessionSettings, isSuggested: boolean, fileCount: number): void {
  trackingEvent('work_mode_suggest', isSuggested, fileCount, settings)
  if (isSuggested) trackEvent('agent_mode_suggested', fileCount)
}

/** What people say to the suggestion. */
export function trackSuggestionAnswer(mode: SessionMode, fileCount: number, { settings = {} }: Session): void {
  const action = mode === 'work' ? 'accept' : 'decline'
  trackEvent('agent_mode_suggestion_action', action, fileCount)
  trackingEvent('work_mode_suggestion_act', action, settings)
}
