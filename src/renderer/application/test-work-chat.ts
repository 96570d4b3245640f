// A chat in work mode over the program's own services and real storage, with tools and a model that the test scripts.
import type { LanguageModelV4, LanguageModelV4Prompt, LanguageModelV4StreamPart } from '@ai-sdk/provider'
import { jsonSchema, type ModelMessage, type ToolSet } from 'ai'
import { vi } from 'vitest'
import type { ChatCallOptions } from '../../shared/models/call/model-call'
import { streamReply } from '../../shared/models/call/stream-reply'
import type { Message } from '../../shared/session/message'
import { getMessageText } from '../core/session/message-text'
import { loadMessageQueues, messageQueueStore } from '../engine/queue/message-queue'
import { currentGenerationService } from '../engine/replies/run/current-service'
import { currentModelFactory } from '../models/dependencies/create-model'
import { type RendererApplication, setRendererApplication } from '../platform/application'
import { platform } from '../platform/desktop/platform'
import { startGenerationService } from './generation-service'
import { registerSessionUiEffects } from './session-effects'
import { createTestApplication } from './test-application'

/** One step of the model: a text, or the tools that it calls, each with an id. */
type Step = string | { call: string; id: string }[]

interface ToolCallContext {
  toolCallId: string
  approved?: boolean
  abortSignal?: AbortSignal
}

export interface WorkChat {
  application: RendererApplication
  sessionId: string
  tools: Record<string, (input: unknown, context: ToolCallContext) => unknown>
  /** Answers each request of the chat; gets what the model was asked, a line for each message. */
  answer(asked: string[]): Step | Promise<Step>
  readShown(): Promise<Message[]>
  /** The same as text: "…" marks a reply that is being written, and tool calls stand with their state. */
  describe(): Promise<string[]>
  end(): void
}

export const WORK = {
  name: 'Work',
  settings: {
    provider: 'orvenna',
    modelId: 'gpt-6-luna',
    agentMode: { value: 'on', locked: false, lockReason: null },
  },
} as const

export async function startWorkChat(messages: Message[] = []): Promise<WorkChat> {
  const application = createTestApplication()
  setRendererApplication(application)
  await application.bootstrap()
  messageQueueStore.setState({ queues: {}, paused: {} })
  await loadMessageQueues()
  const stops = [startGenerationService(application), registerSessionUiEffects(application)]
  vi.spyOn(platform, 'getConfig').mockResolvedValue({ uuid: '' } as never)
  vi.spyOn(platform, 'getPlatform').mockResolvedValue('linux')
  vi.spyOn(platform, 'getVersion').mockResolvedValue('1')
  vi.spyOn(platform, 'sandboxCheckAvailability').mockResolvedValue({ available: false, reason: 'no main process' })

  const session = await application.sessions.createSession({ ...WORK, messages })
  const chat: WorkChat = {
    application,
    sessionId: session.id,
    tools: {},
    answer: () => 'Fine.',
    readShown: async () => (await application.sessionQueryBridge.getSession(chat.sessionId))?.messages ?? [],
    describe: async () => (await chat.readShown()).map(describe),
    end() {
      for (const stop of stops) stop()
      application.dispose()
    },
  }
  vi.spyOn(currentModelFactory, 'createModel').mockResolvedValue({
    chatStream: (messages: ModelMessage[], { signal, tools, prepareStep }: ChatCallOptions) =>
      streamReply({
        model: scriptModel(asked => chat.answer(asked)),
        messages,
        settings: {},
        signal,
        tools,
        prepareStep,
        provider: { name: 'Test', secrets: [] },
      }),
    isSupportToolUse: () => true,
    isSupportVision: () => true,
    isSupportSystemMessage: () => true,
    normalizeCompletedResponse: (parts: unknown) => parts,
  } as never)

  // Those of the test stand in place of the program's own.
  const { preparation } = currentGenerationService.dependencies
  const { prepare } = preparation
  const buildTools = async () => {
    const tools = Object.entries(chat.tools).map(([name, execute]) => [name, { inputSchema: anyInput, execute }])
    return Object.fromEntries(tools) as ToolSet
  }
  preparation.prepare = async request => ({ ...(await prepare(request)), tools: await buildTools() })
  preparation.buildToolsForPausedToolCall = buildTools
  return chat
}

const anyInput = jsonSchema({ type: 'object' })

function describe({ role, contentParts, generating, finishReason }: Message): string {
  const calls = contentParts.flatMap(part => (part.type === 'tool-call' ? `[${part.toolCallId} ${part.state}]` : []))
  const text = getMessageText({ contentParts: contentParts.filter(({ type }) => type === 'text') })
  const ending = finishReason && finishReason !== 'stop' ? ` (${finishReason})` : ''
  return `${role[0]}: ${[...calls, text].filter(Boolean).join(' ')}${generating ? '…' : ending}`
}

function scriptModel(answer: (asked: string[]) => Step | Promise<Step>): LanguageModelV4 {
  const none = { total: 0, noCache: 0, cacheRead: 0, cacheWrite: 0, text: 0, reasoning: 0 }
  async function* speak(prompt: LanguageModelV4Prompt): AsyncGenerator<LanguageModelV4StreamPart> {
    const step = await answer(prompt.filter(({ role }) => role !== 'system').map(describeAsked))
    yield { type: 'stream-start', warnings: [] }
    if (typeof step === 'string') {
      yield { type: 'text-start', id: '0' }
      yield { type: 'text-delta', id: '0', delta: step }
      yield { type: 'text-end', id: '0' }
    } else {
      for (const { call, id } of step) yield { type: 'tool-call', toolCallId: id, toolName: call, input: '{}' }
    }
    const unified = typeof step === 'string' ? 'stop' : 'tool-calls'
    yield { type: 'finish', finishReason: { unified, raw: unified }, usage: { inputTokens: none, outputTokens: none } }
  }
  return {
    specificationVersion: 'v4',
    provider: 'test',
    modelId: 'test',
    supportedUrls: {},
    doGenerate: () => Promise.reject(new Error('It only streams')),
    doStream: async ({ prompt }) => ({ stream: toStream(speak(prompt)) }),
  }
}

function toStream<Part>(parts: AsyncGenerator<Part>): ReadableStream<Part> {
  return new ReadableStream({
    async pull(controller) {
      const { done, value } = await parts.next()
      if (done) controller.close()
      else controller.enqueue(value)
    },
  })
}

function describeAsked({ role, content }: LanguageModelV4Prompt[number]): string {
  if (typeof content === 'string') return `${role[0]}: ${content}`
  const parts = content.map(part => {
    if (part.type === 'text') return part.text.replace(/<system-reminder>.*?<\/system-reminder>\s*/gs, '')
    if (part.type === 'tool-call') return `call ${part.toolCallId}`
    return part.type === 'tool-result'
      ? `${part.toolCallId}=${'value' in part.output ? JSON.stringify(part.output.value) : ''}`
      : part.type
  })
  return `${role[0]}: ${parts.join(' ').trim()}`
}
