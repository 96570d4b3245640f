import type { ModelObject } from '../../../shared/models/providers/model-object'
import type { Message } from '../../../shared/session/message'
import type { ChosenKnowledgeBase, SessionSettings } from '../../../shared/settings/session-settings'
import type { Settings } from '../../../shared/settings/settings'
import type { AttachmentResolver } from '../../models/messages/attachment-resolver'
import type { MemoryScope } from '../memory/memories'
import type { SandboxProvider } from '../sandbox/sandbox-provider'

/** What decides on the tools of one reply. */
export interface ToolSituation {
  model: ModelObject
  globalSettings: Settings
  sessionId: string
  settings: SessionSettings
  /** Those before the reply. */
  messages: readonly Message[]
  attachments: AttachmentResolver
  /** As far as it is written. */
  reply: Message
  /** Work mode is on, and the model can work. */
  isAgent: boolean
  /** An agent's closed room, where the machine can make one. */
  sandbox?: SandboxProvider
  /** Which tools the chat began with: 1 runs code with `code_execution`, 2 with `run_command`. */
  contractVersion: 1 | 2
  memory: { scope: MemoryScope; isEnabled: boolean }
  webBrowsing: boolean
  /** The one that people have chosen for the chat. */
  knowledgeBase?: ChosenKnowledgeBase
  /** Of the chat's working directories; only an agent is told. */
  workspaceInstructions: string
}
