// Which tools a model is offered, and what it is told of them: the one place where they all come together.
import type { ToolSet } from 'ai'
import { addresses } from '../../../shared/addresses'
import type { ModelObject } from '../../../shared/models/providers/model-object'
import type { Message } from '../../../shared/session/message'
import { languageNameMap } from '../../../shared/settings/languages'
import type { SessionSettings } from '../../../shared/settings/session-settings'
import type { Settings } from '../../../shared/settings/settings'
import type { AttachmentResolver } from '../../models/messages/attachment-resolver'
import { buildToolUseCommunicationInstruction } from '../instructions/tool-use'
import { offerServerTools } from '../mcp/offer-server-tools'
import type { MemoryScope } from '../memory/memories'
import type { SandboxProvider } from '../sandbox/sandbox-provider'
import { buildWebTools } from '../search/web-tools'
import { buildAgentMemoryTools } from '../tools/memory/memory-tools'
import type { ToolGroup } from '../tools/tool-group'
import { ChatTexts } from '../tools/uploads/chat-texts'
import { buildUploadedFileTools } from '../tools/uploads/uploaded-file-tools'
import { buildWorkTools, type WorkTools } from './work-tools'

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
  /** Of the chat's working directories; only an agent is told. */
  workspaceInstructions: string
}

export interface SessionTools {
  tools: ToolSet
  instructions: string
  prepareStepMessages?: WorkTools['prepareStepMessages']
}

/** A group that has nothing to offer in this situation is undefined. */
export async function buildToolsForSession(situation: ToolSituation): Promise<SessionTools> {
  const servers = situation.isAgent ? offerServerTools(situation.model) : undefined
  const web = situation.webBrowsing && situation.model.isSupportToolUse('web-browsing') ? buildWebTools() : undefined
  const texts = new ChatTexts(situation.messages, situation.attachments)
  // A room has the files as files, and reads the rest itself.
  const canReadTexts = !situation.sandbox && !texts.isEmpty && situation.model.isSupportToolUse('read-file')
  const uploads = canReadTexts ? buildUploadedFileTools(texts) : undefined
  const work = situation.isAgent ? await buildWorkTools(situation, texts) : { groups: [] }
  const memory = offerMemory(situation)

  // In the order in which the model sees them. It stays the same, or the service's cache would be lost.
  const groups = [web, uploads, ...work.groups, memory]
  const tools: ToolSet = Object.assign({}, servers, ...groups.map(group => group?.tools))
  const hasTools = Object.keys(tools).length > 0
  const instructions = [
    hasTools && buildToolUseCommunicationInstruction(),
    situation.isAgent && describeWork(situation),
    ...groups.map(group => group?.description),
  ]
  return {
    tools,
    instructions: instructions.filter(Boolean).join(''),
    prepareStepMessages: work.prepareStepMessages,
  }
}

function offerMemory({ model, memory, globalSettings }: ToolSituation): ToolGroup | undefined {
  if (!memory.isEnabled || !model.isSupportToolUse('agent')) return undefined
  return buildAgentMemoryTools({ scope: memory.scope, languageName: languageNameMap[globalSettings.language] })
}

const describeWork = ({ workspaceInstructions }: ToolSituation) => `
## Context Management
In long conversations earlier tool results may be compressed or summarised. Write the key findings of important tool results into your visible answer.
${workspaceInstructions}
## Git
- Branch names start with \`parlane/\`, for example \`parlane/fix-login-retry\`.
- A commit that includes code changes must end with exactly this Git trailer: \`Co-authored-by: Parlane <${addresses.supportEmail}>\`.
`
