// From a conversation to what a model is sent.
import type { ToolSet } from 'ai'
import { ParlaneAIAPIError } from '../../../shared/errors/hosted-service-errors'
import type { ChatCallOptions } from '../../../shared/models/call/model-call'
import {
  resolveReasoningReplayPolicy,
  shouldDisableClaudeThinkingForUnsignedResume,
} from '../../../shared/models/reasoning/replay'
import { createMessage, type Message, type MessageContentPart } from '../../../shared/session/message'
import type {
  ChosenKnowledgeBase,
  SessionPromptContextSnapshot,
  SessionSettings,
  WorkModeLockReason,
} from '../../../shared/settings/session-settings'
import { getAcceptedImageBackgroundTaskResult, getImageTask, PARLANE_CLI } from '../../core/agent-texts/image-task'
import { supportsToolResultImages } from '../../core/agent-texts/view-image'
import { isToldByOthers } from '../../core/session/outside-texts'
import { asUserMessage, sequenceMessages } from '../../core/session/sequence-messages'
import { flattenToolCallPartsToText } from '../../core/session/tool-calls-as-text'
import { resolveWebBrowsingMode } from '../../engine/actions/web-browsing'
import { refreshSessionAttachmentStatuses } from '../../engine/attachments/long-files'
import { getContextThreshold } from '../../engine/context/context-pressure'
import type { PreparationRequest, PreparedReply } from '../../engine/replies/generation-dependencies'
import { unlessAborted } from '../../engine/replies/run/waiting'
import { resolveContextSandbox } from '../../models/messages/context-sandbox'
import { convertToModelMessages } from '../../models/messages/model-messages'
import { platform } from '../../platform/desktop/platform'
import type { SessionTools } from '../catalogue/build-tools'
import { buildContext } from '../context/build-context'
import { informModel } from '../context/inform-model'
import { insertTimeGapReminders } from '../context/time-gap-reminders'
import { getPausedCallMemoryScope } from '../copilots/copilot-memory'
import { buildMemoriesSection } from '../instructions/identity'
import { mcpController } from '../mcp/mcp-controller'
import { buildWorkspaceInstructions } from '../memory/workspace-instructions'
import { getOCRModel, hasUnreadPicture, ocrImagesInMessages } from '../ocr/read-pictures'
import { createSandboxProvider, type SandboxProvider } from '../sandbox/sandbox-provider'
import { applyLegacyToolFallback } from '../search/search-before-reply'
import { type MemoryState, readMemoryState } from '../snapshot/memory-state'
import { resolveSessionPromptContextSnapshot } from '../snapshot/prompt-context-snapshot'
import { startCallsAnew } from '../tools/command/unique-calls'
import { buildAgentSystemMessage } from './agent-system-prompt'
import { retellToolResults } from './retell-results'

/** What a reply leaves in its chat before the model is asked. Nobody waits for it. */
export interface HarnessEffects {
  /**
   * Called while a reply is prepared, for an agent's chat that is not locked yet. It returns
   * nothing, so the preparation goes on without knowing whether the lock was saved.
   */
  lockAgentMode(reason: WorkModeLockReason): void
  persistSnapshot(snapshot: SessionPromptContextSnapshot): void
  /** What a picture says, for all messages that hold it. */
  keepPictureText(storageKey: string, text: string): void
}

/**
 * Added only when there are tools. The line break at its start matters, as the text is joined
 * directly to whatever stands before it, such as the section on memories.
 */
const RESPONSE_LANGUAGE = `
## Response Language
Unless the user requests otherwise, all visible assistant text must be in the same language as the user's latest message. Automated notifications of Parlane are no messages of the user.
`

/** The order of the steps matters: each works on what the one before it has made. */
export async function prepareAgentGenerationHarness(
  asked: PreparationRequest,
  effects: HarnessEffects,
): Promise<PreparedReply> {
  // From here on `request` is used instead of `asked`, so that all steps see the refreshed
  // attachment states. Reading `asked.messages` further down would bring the old ones back.
  const request = { ...asked, messages: await refreshSessionAttachmentStatuses(asked.session.id, asked.messages) }
  const { settings, model, signal } = request
  if (request.agentModeSupported && request.agentModeValue === 'on' && !request.agentModeLocked)
    effects.lockAgentMode('message_sent')
  const situation = await readSituation(request, effects)
  const { context: readable, infoParts } = await buildReadableContext(request, situation, effects)
  const { knowledgeBase } = situation
  // May give back other prompt messages than it was handed, so later steps must use `context` and
  // not `readable`. Without a knowledge base the search function is undefined and there is nothing
  // to search.
  const { promptMsgs: context, fallbackToolCallPart } = await applyLegacyToolFallback({
    sessionId: request.session.id,
    model,
    promptMsgs: readable,
    webBrowsing: resolveWebBrowsingMode(settings),
    searchKnowledgeBase: knowledgeBase && (query => searchKnowledgeBase(knowledgeBase.id, query)),
    signal,
  })
  const { messages, targetMessageIndex, preserveLastPromptMessageToolCalls: goesOn } = request
  // A reply that goes on lies before the target, a new one at it. For [question, begun] with
  // target 2 this takes index 1, and for [question, reply] with target 1 it takes index 1 as well.
  const stored = messages[goesOn ? targetMessageIndex - 1 : targetMessageIndex]
  // Only a new reply has its calls started anew; one that goes on is handed over as it is stored.
  // If there is no message at that index, buildTools makes an empty one.
  const reply = goesOn ? stored : stored && startCallsAnew(stored)
  const built = await buildTools(request, situation, reply)
  const { tools, instructions, prepareStepMessages } = built
  const hasTools = Object.keys(tools).length > 0
  // Without tools a model would not know what to make of earlier calls.
  const conversation = hasTools ? context : flattenToolCallPartsToText(context)

  const informed = inform(conversation, request, situation, {
    tools,
    instructions: hasTools ? RESPONSE_LANGUAGE + instructions : instructions,
  })
  // This has to come before sequenceMessages: only once the system text is a user message can it
  // be merged with the user message that follows it.
  const accepted = model.isSupportSystemMessage() ? informed : informed.map(asUserMessage)

  const replay = resolveReasoningReplayPolicy(settings.provider, model)
  const { signedReasoningOnly } = replay
  // Looks at the last message of the conversation before anything was added to it. The answer is
  // used twice, to leave the old reasoning out of the messages and to switch thinking off in the
  // options, and the two have to agree.
  const disablesThinking = shouldDisableClaudeThinkingForUnsignedResume(
    conversation.at(-1),
    signedReasoningOnly,
    model.modelId,
  )
  const converted = await convertToModelMessages(sequenceMessages(accepted), {
    modelSupportVision: model.isSupportVision(),
    preserveReasoning: disablesThinking ? false : replay.preserveReasoning,
    signedReasoningOnly,
    hasOneText: model.apiStyle === 'openai',
    ensureGoogleFunctionCallSignatures: model.apiStyle === 'google',
    supportToolResultImages: supportsToolResultImages(model.apiStyle),
  })
  // Works on the converted messages and needs the finished tools, because each tool decides how
  // its own earlier results read. It therefore comes after both.
  const coreMessages = await retellToolResults(converted, tools)

  const { providerOptions } = request
  // True when the reply that goes on already holds an image task from before the pause. The steps
  // of this run would not show that, since they start from nothing.
  const awaitsImages = goesOn && reply?.contentParts.some(part => getImageTask(part) !== undefined)
  // Without tools no threshold is set, and the options then carry no contextPressure at all.
  const thresholdTokens = hasTools ? getContextThreshold(settings, request.globalSettings) : undefined
  const chatOptions: ChatCallOptions = {
    sessionId: request.session.id,
    agentMode: isAgent(request),
    signal,
    providerOptions: disablesThinking
      ? { ...providerOptions, claude: { ...providerOptions?.claude, thinking: { type: 'disabled' } } }
      : providerOptions,
    ...(thresholdTokens !== undefined && { contextPressure: { thresholdTokens } }),
    ...((prepareStepMessages || PARLANE_CLI in tools) && {
      // Runs before each step of the call, and is there only if the tools want to change messages
      // or the image tool is on offer.
      prepareStep({ messages: sent, steps }) {
        // The comparison below is by identity: a function that has nothing to change must return
        // the very array it was given, or the messages count as replaced.
        const prepared = prepareStepMessages?.(sent) ?? sent
        // `steps` holds all finished steps of this run, so once images have been accepted this
        // stays true for each step that follows. The tool remains in the set, but its name is
        // taken from the active ones.
        const isCalledBack = awaitsImages || steps.some(({ toolResults }) => toolResults.some(hasAskedForImages))
        return {
          ...(prepared !== sent && { messages: prepared }),
          ...(isCalledBack && { activeTools: Object.keys(tools).filter(name => name !== PARLANE_CLI) }),
        }
      },
    }),
  }
  // One source is enough: either the tools bring in texts of others, or the snapshot in the prompt
  // holds some. Without a snapshot only the tools decide.
  const toldByOthers = built.areToldByOthers || (situation.snapshot ? isToldByOthers(situation.snapshot) : false)
  return { coreMessages, tools, chatOptions, infoParts, fallbackToolCallPart, isToldByOthers: toldByOthers }
}

/** Whoever has asked for pictures is told when they are there. Without the tool no model can ask again and again. */
const hasAskedForImages = ({ output }: { output: unknown }) =>
  getAcceptedImageBackgroundTaskResult(output) !== undefined

const searchKnowledgeBase = (id: number, query: string) => platform.getKnowledgeBaseController().search(id, query)

/** For a call that runs after a pause: it has to find the tools that its reply began with. */
export async function buildToolsForPausedToolCall(request: PreparationRequest): Promise<ToolSet> {
  const { session, settings, globalSettings } = request
  // Takes the snapshot as the chat has saved it and resolves no new one. Unlike the start of a
  // reply, this leaves nothing behind in the chat.
  const snapshot = settings.sessionPromptContextSnapshot
  const memory = await readMemoryState(session.copilotId, globalSettings)
  const scope = await getPausedCallMemoryScope(snapshot, session.copilotId)
  const sandbox = await findSandbox(request)
  const knowledgeBase = await findKnowledgeBase(settings)
  // The scope for the paused call is written over the one from the memory state, so it must come
  // after the spread.
  const situation = { isAgent: isAgent(request), snapshot, memory: { ...memory, scope }, sandbox, knowledgeBase }
  // The reply is taken at the target itself and its calls are not started anew, since the paused
  // call belongs to those already made.
  return (await buildTools(request, situation, request.messages[request.targetMessageIndex])).tools
}

/** What the chat is: an agent's or a plain one, and what it remembers. */
interface Situation {
  isAgent: boolean
  memory: MemoryState
  /**
   * Can be missing, and readers have to allow for it: the tools then fall back to contract version
   * 1, and no memories are told.
   */
  snapshot: SessionPromptContextSnapshot | undefined
  /** An agent's closed room, where the machine can make one. */
  sandbox: SandboxProvider | undefined
  /** What it answers from. */
  knowledgeBase: ChosenKnowledgeBase | undefined
}

/**
 * Both are needed. A mode left on in a chat that does not support agents counts as a plain chat.
 */
const isAgent = ({ agentModeSupported, agentModeValue }: PreparationRequest) =>
  agentModeSupported && agentModeValue === 'on'

async function readSituation(request: PreparationRequest, effects: HarnessEffects): Promise<Situation> {
  const { session, settings, globalSettings } = request
  // The memory state has to be read first, as the snapshot is resolved from it. The sandbox and
  // the knowledge base depend on neither, so they are looked up side by side afterwards.
  const memory = await readMemoryState(session.copilotId, globalSettings)
  const snapshot = await resolveSessionPromptContextSnapshot({
    isAgent: isAgent(request),
    memory,
    settings,
    messages: request.messages.slice(0, request.targetMessageIndex),
    copilotId: session.copilotId,
    persist: effects.persistSnapshot,
  })
  const [sandbox, knowledgeBase] = await Promise.all([findSandbox(request), findKnowledgeBase(settings)])
  return { isAgent: isAgent(request), memory, snapshot, sandbox, knowledgeBase }
}

/** The chosen one with its name of today, unless people have deleted it. */
async function findKnowledgeBase({ knowledgeBase: chosen }: SessionSettings): Promise<ChosenKnowledgeBase | undefined> {
  if (!chosen) return undefined
  // A list that cannot be read is not taken for a deletion. A failure keeps the chosen base under
  // its saved name, while a list without its id gives undefined and takes the search away.
  try {
    const known = await platform.getKnowledgeBaseController().list()
    return known.find(({ id }) => id === chosen.id)
  } catch {
    return chosen // Whoever searches it tells what is wrong.
  }
}

/**
 * Gives a room only if code can be run in it. Callers rely on undefined to mean that there is
 * none, for example when they choose how files are shown.
 */
async function findSandbox(request: PreparationRequest): Promise<SandboxProvider | undefined> {
  const { sandboxProvider, canExecuteCode } = await resolveContextSandbox({
    enabled: isAgent(request),
    model: request.model,
    settings: request.settings,
    createProvider: createSandboxProvider,
  })
  return canExecuteCode ? sandboxProvider : undefined
}

async function buildTools(
  request: PreparationRequest,
  situation: Situation,
  reply = createMessage('assistant'),
): Promise<SessionTools> {
  const { snapshot } = situation
  // Only an agent waits for servers that have just been added, and the wait is tied to the signal
  // so that stopping the reply need not wait for them. It must come before the tools are gathered.
  if (situation.isAgent) await unlessAborted(request.signal, () => mcpController.waitForNewServers())
  const { buildToolsForSession } = await import('../catalogue/build-tools') // brings packages that the start does without
  // The situation is spread first, so the fields named below it win. The tools see only the
  // messages before the target; the reply is passed on its own.
  return buildToolsForSession({
    ...situation,
    sessionId: request.session.id,
    settings: request.settings,
    messages: request.messages.slice(0, request.targetMessageIndex),
    attachments: request.attachments,
    reply,
    contractVersion: snapshot?.agentToolContractVersion ?? 1,
    model: request.model,
    globalSettings: request.globalSettings,
    webBrowsing: resolveWebBrowsingMode(request.settings),
    knowledgeBase: situation.knowledgeBase,
    workspaceInstructions:
      snapshot?.workspaceInstructions ?? (await buildWorkspaceInstructions(request.settings.workingDirectories)),
  })
}

/** The messages that the model gets to see, in a form that it can read. */
async function buildReadableContext(
  request: PreparationRequest,
  situation: Situation,
  effects: HarnessEffects,
): Promise<{ context: Message[]; infoParts: MessageContentPart[] }> {
  const { settings, globalSettings, model, compactionPoints, attachments, targetMessageIndex } = request
  const before = request.messages.slice(0, targetMessageIndex)
  // A reply that goes on is marked as being written, and yet the model has to see what it holds.
  const last = before.at(-1)
  // `with` makes a new array and the spread a new message, so the stored reply keeps its mark
  // while the copy for the model loses it. On an empty list `with(-1)` would throw, hence the
  // check of `last`.
  const messages =
    request.preserveLastPromptMessageToolCalls && last ? before.with(-1, { ...last, generating: false }) : before
  const built = await buildContext(messages, {
    settings,
    globalSettings,
    attachmentResolver: attachments,
    compactionPoints,
    sandboxMode: situation.sandbox !== undefined,
    modelSupportToolUseForFile: model.isSupportToolUse('read-file'),
    preserveToolCallMessageIds: getToolCallPreserveMessageIds(request),
  })
  // An agent's own system prompt takes the place of the chat's.
  const context = situation.isAgent ? built.filter(({ role }) => role !== 'system') : built
  // Asked only after the context is built, so pictures that are no longer part of it neither cause
  // an error nor cost a reading.
  if (model.isSupportVision() || !context.some(hasUnreadPicture)) return { context, infoParts: [] }

  const ocr = await getOCRModel(globalSettings, request.modelContext)
  if (!ocr) throw ParlaneAIAPIError.fromCodeName('model_not_support_image', 'model_not_support_image_2')
  // Each text is handed on as soon as its picture is read. If a later picture fails, the earlier
  // texts have already been kept.
  const read = await ocrImagesInMessages(context, {
    ocr,
    sessionId: request.session.id,
    signal: request.signal,
    onRead: effects.keepPictureText,
  })
  const notice: MessageContentPart = {
    type: 'info',
    text: 'Current model {{modelName}} does not support image input, using OCR to process images',
    values: { modelName: model.modelId },
  }
  return { context: read, infoParts: [notice] }
}

/** The service still has what was called lately in its cache: those results stay, or it would have to read all anew. */
const RECENT_TOOL_CALL_CACHE_WINDOW_MS = 5 * 60_000

/**
 * Names the one message whose tool results must stay, or none. With the last message at 1,000,000
 * ms and the target at 1,240,000 the gap is 240,000, within the window of 300,000, so its id is
 * returned; a target at 1,301,000 would give an empty list.
 */
function getToolCallPreserveMessageIds(request: PreparationRequest): string[] {
  const { messages, targetMessageIndex, preserveLastPromptMessageToolCalls } = request
  const [last, target] = [messages[targetMessageIndex - 1], messages[targetMessageIndex]]
  if (!last) return []
  // A missing timestamp gives -1, which fails the test for recent just as a target older than the
  // last message does. A reply that goes on may have no target message, and there the flag decides
  // instead.
  const gap = target?.timestamp && last.timestamp ? target.timestamp - last.timestamp : -1
  const isRecent = gap >= 0 && gap <= RECENT_TOOL_CALL_CACHE_WINDOW_MS
  return preserveLastPromptMessageToolCalls || isRecent ? [last.id] : []
}

/** Adds what the model is told beside the conversation. */
function inform(
  conversation: Message[],
  { model, messages, globalSettings }: PreparationRequest,
  { isAgent, snapshot, memory }: Situation,
  { tools, instructions }: Pick<SessionTools, 'tools' | 'instructions'>,
): Message[] {
  const { modelId } = model
  // An agent's prompt is built from the snapshot, memories included, so the section below is left
  // to plain chats. The reminders are anchored to the time of the snapshot, not to the present,
  // which keeps them the same from one reply to the next.
  if (isAgent && snapshot) {
    const prompted = [buildAgentSystemMessage(snapshot, { modelId, instructions }), ...conversation]
    return insertTimeGapReminders(prompted, { anchorTimestamp: snapshot.capturedAt })
  }
  // Needs both the switch and a snapshot. The guidance on saving is added only if save_memory is
  // really among the tools, so no model is told of a tool that it lacks.
  const memories =
    memory.isEnabled && snapshot
      ? buildMemoriesSection(snapshot.memories, { includeToolGuidance: 'save_memory' in tools })
      : ''
  // `messages` is the full list of the request, whereas `conversation` has been cut and reworked.
  // The memories come first and the tools' instructions follow them.
  return informModel(conversation, {
    modelId,
    instructions: memories + instructions,
    messages,
    withMetadata: globalSettings.injectDefaultMetadata,
    snapshot,
  })
}
