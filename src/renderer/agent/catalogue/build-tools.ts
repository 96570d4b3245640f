// Which tools a model is offered, and what it is told of them: the one place where they all come together.
import type { ToolSet } from 'ai'
import { addresses } from '../../../shared/addresses'
import { languageNameMap } from '../../../shared/settings/languages'
import { resolveCommandApprovalMode } from '../../../shared/settings/session-settings'
import { getSessionAttachmentRagIds } from '../../engine/attachments/long-files'
import { platform } from '../../platform/desktop/platform'
import { getLogger } from '../../platform/logging/logger'
import { buildToolUseCommunicationInstruction } from '../instructions/tool-use'
import { hasToolsOfOthers, offerServerTools } from '../mcp/offer-server-tools'
import { getToolSet as getKnowledgeBaseToolSet } from '../tools/knowledge-base/knowledge-base-tools'
import { getToolSet as getAttachmentToolSet } from '../tools/long-files/long-file-tools'
import { buildAgentMemoryTools } from '../tools/memory/memory-tools'
import type { ToolGroup } from '../tools/tool-group'
import { ChatTexts } from '../tools/uploads/chat-texts'
import { buildUploadedFileTools } from '../tools/uploads/uploaded-file-tools'
import { buildWebTools } from '../tools/web/web-tools'
import type { ToolSituation } from './tool-situation'
import { buildWorkTools, type WorkTools } from './work-tools'

const log = getLogger('tools')

export interface SessionTools {
  tools: ToolSet
  instructions: string
  /** What the model is told of them holds texts of others. */
  areToldByOthers: boolean
  prepareStepMessages?: WorkTools['prepareStepMessages']
}

/** A group that has nothing to offer in this situation is undefined. */
export async function buildToolsForSession(situation: ToolSituation): Promise<SessionTools> {
  const servers = situation.isAgent ? offerServerTools(situation.model) : undefined
  const hasServersOfOthers = situation.isAgent && hasToolsOfOthers()
  const web = await offerWeb(situation)
  const documents = await offerKnowledgeBase(situation)
  const texts = new ChatTexts(situation.messages, situation.attachments)
  // A room has the files as files, and reads the rest itself.
  const canReadTexts = !situation.sandbox && !texts.isEmpty && situation.model.isSupportToolUse('read-file')
  const uploads = canReadTexts ? buildUploadedFileTools(texts) : undefined
  const searched = await offerLongFiles(situation)
  const work = situation.isAgent ? await buildWorkTools(situation, texts) : NO_WORK
  const memory = offerMemory(situation)

  // In the order in which the model sees them. It stays the same, or the service's cache would be lost.
  const groups = [web, documents, searched, uploads, ...work.groups, memory]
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
    // The names of documents are texts of others, too.
    areToldByOthers: hasServersOfOthers || work.areToldByOthers || documents !== undefined,
    prepareStepMessages: work.prepareStepMessages,
  }
}

const NO_WORK: WorkTools = { groups: [], areToldByOthers: false }

async function offerWeb(situation: ToolSituation): Promise<ToolGroup | undefined> {
  const { sessionId, model, webBrowsing } = situation
  if (!webBrowsing || !model.isSupportToolUse('web-browsing')) return undefined
  // Without a room, and on Windows, people are asked about commands.
  const hasRoom = situation.sandbox !== undefined && (await platform.getPlatform()) !== 'win32'
  return buildWebTools({ sessionId, hasFreeCommands: hasRoom || hasFullAccess(situation) })
}

async function offerKnowledgeBase({ knowledgeBase, model, isAgent }: ToolSituation): Promise<ToolGroup | undefined> {
  if (!knowledgeBase || !model.isSupportToolUse('knowledge-base')) return undefined
  return unlessItFails('knowledge base', () =>
    getKnowledgeBaseToolSet(knowledgeBase.id, knowledgeBase.name, { isAgent }),
  )
}

async function offerLongFiles({ model, messages, globalSettings }: ToolSituation): Promise<ToolGroup | undefined> {
  const ids = getSessionAttachmentRagIds(messages)
  if (ids.length === 0 || !model.isSupportToolUse('read-file')) return undefined
  return unlessItFails('long files', () => getAttachmentToolSet(ids, globalSettings))
}

/** The model can answer without them. */
async function unlessItFails(name: string, load: () => Promise<ToolGroup>): Promise<ToolGroup | undefined> {
  try {
    return await load()
  } catch (error) {
    log.error(`Failed to load ${name} toolset:`, error)
    return undefined
  }
}

const hasFullAccess = ({ isAgent, settings }: ToolSituation) =>
  isAgent && resolveCommandApprovalMode(settings) === 'full_access'

function offerMemory(situation: ToolSituation): ToolGroup | undefined {
  const { sessionId, model, memory, globalSettings } = situation
  if (!memory.isEnabled || !model.isSupportToolUse('agent')) return undefined
  return buildAgentMemoryTools({
    sessionId,
    hasFullAccess: hasFullAccess(situation),
    scope: memory.scope,
    languageName: languageNameMap[globalSettings.language],
  })
}

const describeWork = ({ workspaceInstructions }: ToolSituation) => `
## Context Management
In long conversations earlier tool results may be compressed or summarised. Write the key findings of important tool results into your visible answer.
${workspaceInstructions}
## Git
- Branch names start with \`parlane/\`, for example \`parlane/fix-login-retry\`.
- A commit that includes code changes must end with exactly this Git trailer: \`Co-authored-by: Parlane <${addresses.supportEmail}>\`.
`
