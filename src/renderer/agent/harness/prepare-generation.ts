// From a conversation to what a model is sent.
import type { ToolSet } from 'ai'
import { ParlaneAIAPIError } from '../../../shared/errors/hosted-service-errors'
import type { ChatCallOptions } from '../../../shared/models/call/model-call'
import {
  resolveReasoningReplayPolicy,
  shouldDisableClaudeThinkingForUnsignedResume,
} from '../../../shared/models/reasoning/replay'
import type { Message } from '../../../shared/session/message'
import { supportsToolResultImages } from '../../core/agent-texts/view-image'
import { asUserMessage, sequenceMessages } from '../../core/session/sequence-messages'
import { flattenToolCallPartsToText } from '../../core/session/tool-calls-as-text'
import type { PreparationRequest, PreparedGeneration } from '../../engine/generation/generation-dependencies'
import { convertToModelMessages } from '../../models/messages/model-messages'
import { informModel } from '../context/inform-model'
import { genMessageContext } from './message-context'

/** The order of the steps matters: each works on what the one before it has made. */
export async function prepareAgentGenerationHarness(request: PreparationRequest): Promise<PreparedGeneration> {
  const { settings, messages, model, signal } = request
  const { context, tools, instructions } = await prepareContextAndTools(request)
  const hasTools = Object.keys(tools).length > 0
  // Without tools a model would not know what to make of earlier calls.
  const conversation = hasTools ? context : flattenToolCallPartsToText(context)

  const informed = informModel(conversation, {
    modelId: model.modelId,
    instructions,
    messages,
    withMetadata: request.globalSettings.injectDefaultMetadata,
  })
  const accepted = model.isSupportSystemMessage() ? informed : informed.map(asUserMessage)

  const replay = resolveReasoningReplayPolicy(settings.provider, model)
  const { signedReasoningOnly } = replay
  const disablesThinking = shouldDisableClaudeThinkingForUnsignedResume(
    conversation.at(-1),
    signedReasoningOnly,
    model.modelId,
  )
  const coreMessages = await convertToModelMessages(sequenceMessages(accepted), {
    modelSupportVision: model.isSupportVision(),
    preserveReasoning: disablesThinking ? false : replay.preserveReasoning,
    signedReasoningOnly,
    hasOneText: model.apiStyle === 'openai',
    ensureGoogleFunctionCallSignatures: model.apiStyle === 'google',
    supportToolResultImages: supportsToolResultImages(model.apiStyle),
  })

  const { providerOptions } = request
  const chatOptions: ChatCallOptions = {
    sessionId: request.session.id,
    signal,
    providerOptions: disablesThinking
      ? { ...providerOptions, claude: { ...providerOptions?.claude, thinking: { type: 'disabled' } } }
      : providerOptions,
  }
  return { coreMessages, tools, chatOptions, infoParts: [] }
}

/** For a call that runs after a pause: it has to find the tools that its reply began with. */
export async function buildToolsForPausedToolCall(request: PreparationRequest): Promise<ToolSet> {
  return (await prepareContextAndTools(request)).tools
}

async function prepareContextAndTools(
  request: PreparationRequest,
): Promise<{ context: Message[]; tools: ToolSet; instructions: string }> {
  const { settings, model, compactionPoints, attachments, targetMessageIndex } = request
  const before = request.messages.slice(0, targetMessageIndex)
  // A reply that goes on is marked as being written, and yet the model has to see what it holds.
  const last = before.at(-1)
  const messages =
    request.preserveLastPromptMessageToolCalls && last ? before.with(-1, { ...last, generating: false }) : before
  const context = await genMessageContext(settings, messages, {
    globalSettings: request.globalSettings,
    attachmentResolver: attachments,
    compactionPoints,
  })
  if (!model.isSupportVision() && context.some(hasUnreadImage)) {
    // Until pictures can be read by another model, the user has to choose one that sees them.
    throw ParlaneAIAPIError.fromCodeName('model_not_support_image', 'model_not_support_image_2')
  }
  // There are no tools yet.
  return { context, tools: {}, instructions: '' }
}

function hasUnreadImage({ contentParts }: Message): boolean {
  return contentParts.some(part => part.type === 'image' && !part.ocrResult)
}
