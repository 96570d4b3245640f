import type { UserExecRequest, UserExecResult } from '../commands/user-exec'
import type {
  DetectedSkill,
  DiscoveredSkill,
  LoadedSkill,
  MarketplaceSkillEntry,
  SkillInstallResult,
  SkillUpdateCheck,
} from '../skills/skills'
import { channel } from './channel'

/** Skills, and commands on the user's own machine. */
export const skillsChannels = {
  'skills:discover': channel<() => DiscoveredSkill[]>(),
  /** Null when there is no such skill, or none that can be read. */
  'skills:load': channel<(name: string) => LoadedSkill | null>(),
  /** Of these names, those that no folder bears any more. One whose skill can't be read for now is not among them. */
  'skills:find-gone': channel<(names: string[]) => string[]>(),
  /** The folder of the user's own skills. */
  'skills:open-directory': channel<() => { success: boolean; error?: string }>(),

  /** The skills that a repository on GitHub has. */
  'skills:scan-repo': channel<(owner: string, repo: string) => DetectedSkill[]>(),
  'skills:install': channel<(skill: { owner: string; repo: string; skillPath: string }) => SkillInstallResult>(),
  'skills:install-marketplace': channel<(skill: MarketplaceSkillEntry) => SkillInstallResult>(),
  /** One that a model has prepared in the room of its chat. */
  'skills:install-from-sandbox': channel<(skill: SandboxSkill) => SkillInstallResult>(),
  'skills:delete': channel<(name: string) => { success: boolean; error?: string }>(),
  'skills:check-update': channel<(name: string) => SkillUpdateCheck>(),
  /** Asks the hosted service for newer built-in skills, in this language. */
  'skills:sync-builtin': channel<(language: string | null) => { changed: boolean }>(),

  'skills:user-exec': channel<(request: UserExecRequest) => UserExecResult>(),
  'skills:user-exec-cancel': channel<(call: { sessionId?: string; toolCallId: string }) => { killed: boolean }>(),
  'skills:resolve-user-exec-cwd': channel<(folders: { cwd?: string; baseCwd?: string }) => string>(),
  /** Whether a command may run outside the sandbox after it failed inside. */
  'skills:resolve-command-retry': channel<(retry: CommandRetry) => CommandRetryCheck>(),
}

export interface SandboxSkill {
  sandboxPath: string
  sessionId: string
  /** Where it came from, as the model tells it. */
  sourceInfo?: string
  /** Where people have to allow it: the text that they have read, or "" before. */
  allowed?: string
}

export interface CommandRetry {
  sessionId: string
  /** Without it the latest failure that matches. */
  retryOf?: string
  command: string
  cwd: string
  shell: string
}

export type CommandRetryCheck = { valid: true; retryOf: string } | { valid: false; error: string }
