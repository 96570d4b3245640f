import type { Bridge } from '../../../bridge/bridge'
import type { CommandRetry } from '../../../shared/channels/skills-channels'
import type { UserExecRequest } from '../../../shared/commands/user-exec'

/** Skills, and commands on the user's own machine. */
export function skillsPlatform(ipc: Bridge) {
  return {
    discoverSkills: () => ipc.invoke('skills:discover'),
    loadSkill: (name: string) => ipc.invoke('skills:load', name),
    onSkillsBuiltinUpdated: ipc.onSkillsBuiltinUpdated,

    userExec: (request: UserExecRequest) => ipc.invoke('skills:user-exec', request),
    cancelUserExec: (call: { sessionId?: string; toolCallId: string }) => ipc.invoke('skills:user-exec-cancel', call),
    resolveUserExecCwd: (folders: { cwd?: string; baseCwd?: string }) =>
      ipc.invoke('skills:resolve-user-exec-cwd', folders),
    resolveCommandRetry: (retry: CommandRetry) => ipc.invoke('skills:resolve-command-retry', retry),
  }
}
