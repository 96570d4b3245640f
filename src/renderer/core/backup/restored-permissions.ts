// A backup may come from anybody, and its chats hold what people have allowed the models in them.
import { isEqual, omit, pick, pickBy } from 'es-toolkit'
import { resolveCommandApprovalMode, type SessionSettings } from '../../../shared/settings/session-settings'

/** What only decides how a chat answers. Whatever its settings get later is a permission until it stands here. */
const HARMLESS = [
  ...(['maxContextMessageCount', 'temperature', 'topP', 'maxTokens', 'stream', 'provider', 'modelId'] as const),
  ...(['providerOptions', 'providerOptionsByModel', 'claudePromptCacheTTL', 'dalleStyle', 'imageGenerateNum'] as const),
  ...(['autoCompaction', 'pauseOnToolCallLimit', 'agentMode', 'webBrowsing', 'sessionPromptContextSnapshot'] as const),
] satisfies (keyof SessionSettings)[]
const COMMANDS = ['commandApprovalMode', 'agentFullAccess'] satisfies (keyof SessionSettings)[]

const runsUnasked = (settings: SessionSettings) => resolveCommandApprovalMode(settings) === 'full_access'

export const holdsPermissions = (settings: SessionSettings): boolean =>
  runsUnasked(settings) || Object.keys(omit(settings, [...HARMLESS, ...COMMANDS])).length > 0

/** What the chat may do stays where people have allowed it the same here: commands, folders, collected documents. */
export function keepOwnPermissions(restored: SessionSettings, today: SessionSettings): SessionSettings {
  const permissions = omit(restored, [...HARMLESS, ...COMMANDS, 'workingDirectories'])
  const workingDirectories = restored.workingDirectories?.filter(path => today.workingDirectories?.includes(path))
  return {
    ...pick(restored, HARMLESS),
    ...pick(runsUnasked(restored) ? today : restored, COMMANDS),
    ...pickBy(permissions, (value, name) => value === null || isEqual(value, today[name])),
    ...(workingDirectories?.length && { workingDirectories }),
  }
}
