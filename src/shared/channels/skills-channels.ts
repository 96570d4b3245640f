import type { UserExecRequest, UserExecResult } from '../commands/user-exec'
import type { DiscoveredSkill, LoadedSkill } from '../skills/skills'
import { channel } from './channel'

/** Skills, and commands on the user's own machine. */
export const skillsChannels = {
  'skills:discover': channel<() => DiscoveredSkill[]>(),
  /** Null when there is no such skill, or none that can be read. */
  'skills:load': channel<(name: string) => LoadedSkill | null>(),

  'skills:user-exec': channel<(request: UserExecRequest) => UserExecResult>(),
  'skills:user-exec-cancel': channel<(call: { sessionId?: string; toolCallId: string }) => { killed: boolean }>(),
  'skills:resolve-user-exec-cwd': channel<(folders: { cwd?: string; baseCwd?: string }) => string>(),
  /** Whether a command may run outside the sandbox after it failed inside. */
  'skills:resolve-command-retry': channel<(retry: CommandRetry) => CommandRetryCheck>(),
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
