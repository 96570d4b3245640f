// One anonymous event for each reply that is begun, in coarse values only.
import { ModelProviderEnum } from '../../../../shared/providers/provider-records'
import { getProviderDefinition } from '../../../../shared/providers/registry'
import type { SessionType } from '../../../../shared/session/session'
import { resolveCommandApprovalMode, type SessionSettings } from '../../../../shared/settings/session-settings'
import type { Settings } from '../../../../shared/settings/settings'
import { trackEvent } from '../../../platform/analytics/usage-events'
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
      provider: nameProvider(provider),
      model: nameModel(provider, modelId),
      operation_type: operationType ?? 'unknown',
      web_browsing_enabled: String(resolveWebBrowsingMode(sessionSettings)),
      session_type: sessionType,
      agent_mode: agentMode.value,
      agent_mode_active: String(isActive),
      agent_mode_entry_source: agentModeEntrySource ?? (isActive ? source : 'none'),
      agent_full_access_enabled: String(resolveCommandApprovalMode(sessionSettings) === 'full_access'),
      has_knowledge_base: String(Boolean(sessionSettings.knowledgeBase)),
      enabled_mcp_count: bucket(
        settings.mcp.servers.filter(({ enabled }) => enabled).length + settings.mcp.enabledBuiltinServers.length,
      ),
      enabled_skill_count: bucket(settings.skills.enabledSkillNames.length),
      working_directory_count: bucket(workingDirectories.filter(directory => directory.trim()).length),
    })
  } catch (error) {
    log.warn('trackGenerateEvent failed:', error)
  }
}

type TrackedOptions = Pick<GenerationOptions, 'operationType' | 'agentModeEntrySource'>

/** Names that users give to their own services and models stay with them. */
export function nameProvider(provider: string | undefined): string {
  if (!provider) return 'unknown'
  return getProviderDefinition(provider) ? provider : 'custom'
}

export function nameModel(provider: string | undefined, modelId: string | undefined): string {
  if (!modelId) return 'unknown'
  if (provider === ModelProviderEnum.ParlaneAI) return modelId
  const { curatedModelIds = [], defaultSettings } = (provider && getProviderDefinition(provider)) || {}
  const isKnown = curatedModelIds.includes(modelId) || defaultSettings?.models?.some(model => model.modelId === modelId)
  return isKnown ? modelId : 'custom'
}

export function bucket(count: number): string {
  if (count <= 0) return '0'
  return count === 1 ? '1' : '2_plus'
}
