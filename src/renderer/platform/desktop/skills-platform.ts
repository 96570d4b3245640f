import type { Bridge } from '../../../bridge/bridge'
import type { CommandRetry, SandboxSkill } from '../../../shared/channels/skills-channels'
import type { UserExecRequest } from '../../../shared/commands/user-exec'
import type { MarketplaceSkillEntry } from '../../../shared/skills/skills'

/** Skills, and commands on the user's own machine. */
export function skillsPlatform(ipc: Bridge) {
  return {
    discoverSkills: () => ipc.invoke('skills:discover'),
    loadSkill: (name: string) => ipc.invoke('skills:load', name),
    findGoneSkills: (names: string[]) => ipc.invoke('skills:find-gone', names),
    openSkillsDirectory: () => ipc.invoke('skills:open-directory'),
    scanRepo: (owner: string, repo: string) => ipc.invoke('skills:scan-repo', owner, repo),
    installSkill: (skill: { owner: string; repo: string; skillPath: string }) => ipc.invoke('skills:install', skill),
    installMarketplaceSkill: (skill: MarketplaceSkillEntry) => ipc.invoke('skills:install-marketplace', skill),
    installSkillFromSandbox: (skill: SandboxSkill) => ipc.invoke('skills:install-from-sandbox', skill),
    deleteSkill: (name: string) => ipc.invoke('skills:delete', name),
    checkForSkillUpdate: (name: string) => ipc.invoke('skills:check-update', name),
    syncBuiltinSkills: (language?: string) => ipc.invoke('skills:sync-builtin', language ?? null),
    onSkillsBuiltinUpdated: ipc.onSkillsBuiltinUpdated,

    userExec: (request: UserExecRequest) => ipc.invoke('skills:user-exec', request),
    cancelUserExec: (call: { sessionId?: string; toolCallId: string }) => ipc.invoke('skills:user-exec-cancel', call),
    resolveUserExecCwd: (folders: { cwd?: string; baseCwd?: string }) =>
      ipc.invoke('skills:resolve-user-exec-cwd', folders),
    resolveCommandRetry: (retry: CommandRetry) => ipc.invoke('skills:resolve-command-retry', retry),
  }
}
