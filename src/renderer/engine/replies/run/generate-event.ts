// One anonymous event for each reply that is begun, in coarse values only.
import type { SessionType } from '../../../../shared/session/session'
import { resolveCommandApprovalMode, type SessionSettings } from '../../../../shared/settings/session-settings'
import type { Settings } from '../../../../shared/settings/settings'
import { trackEvent } from '../../../platform/analytics/track-event'
import { platform } from '../../../platform/desktop/platform'
import { getLogger } from '../../../platform/logging/logger'
import { resolveWebBrowsingMode } from '../../actions/web-browsing'
import { getSessionAgentModeEntry } from '../../actions/work-mode-entry'
import type { GenerationOptions } from '../generation-dependencies'

const log = getLogger('usage-events')

/** Never fails. */
export function trackGenerateEvent(
  sessionId: string,
  sessionSettings: SessionSettings,
  settings: Settings,
  sessionType: SessionType = 'chat',
  { operationType, agentModeEntrySource }: TrackedOptions = {},
): void {
  try {
    const { provider, modelId, workingDirectories = [] } = sessionSettings
    const agentMode = getSessionAgentModeEntry(sessionId, { settings: sessionSettings })
    const isActive = platform.isDesktopLike && agentMode.value === 'on'
    const source = agentMode.locked ? 'locked_session' : 'manual'
    trackEvent('generate', {
      provider,
      modelId,
      operationType: operationType ?? 'unknown',
      sessionType,
      workMode: agentMode.value,
      isWorking: isActive,
      entrySource: agentModeEntrySource ?? (isActive ? source : 'none'),
      searchesWeb: resolveWebBrowsingMode(sessionSettings),
      hasFullAccess: resolveCommandApprovalMode(sessionSettings) === 'full_access',
      hasKnowledgeBase: sessionSettings.knowledgeBase !== undefined,
      mcpServers:
        settings.mcp.servers.filter(({ enabled }) => enabled).length + settings.mcp.enabledBuiltinServers.length,
      skills: settings.skills.enabledSkillNames.length,
      folders: workingDirectories.filter(directory => directory.trim()).length,
    })
  } catch (error) {
    log.warn('trackGenerateEvent failed:', error)
  }
}

type TrackedOptions = Pick<GenerationOptions, 'operationType' | 'agentModeEntrySource'>
