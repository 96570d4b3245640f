// A plain chat over the program's own services and real storage, with a model whose pieces the test scripts.
import { vi } from 'vitest'
import type { ChatCallOptions, ChatStreamPart } from '../../shared/models/call/model-call'
import { createMessage, type Message } from '../../shared/session/message'
import type { SessionSettings } from '../../shared/settings/session-settings'
import { submitNewUserMessage } from '../engine/sending/send-message'
import { currentModelFactory } from '../models/dependencies/create-model'
import { type RendererApplication, setRendererApplication } from '../platform/application'
import { platform } from '../platform/desktop/platform'
import { startGenerationService } from './generation-service'
import { createTestApplication } from './test-application'

export const text = (value: string) => ({ type: 'text-delta', text: value })
export const finish = {
  type: 'finish',
  finishReason: 'stop',
  totalUsage: { inputTokens: 1, outputTokens: 2, totalTokens: 3 },
}

export interface PlainChat {
  application: RendererApplication
  sessionId: string
  /** Tests put their own functions in. */
  model: Record<string, (...args: never[]) => unknown>
  send(words?: string, more?: Partial<Message>): Promise<void>
  readReply(): Promise<Message | undefined>
  end(): void
}

export async function startPlainChat(
  speak: (call: ChatCallOptions) => AsyncIterable<object>,
  settings: SessionSettings = {},
): Promise<PlainChat> {
  const application = createTestApplication()
  setRendererApplication(application)
  await application.bootstrap()
  const stop = startGenerationService(application)
  vi.spyOn(platform, 'getConfig').mockResolvedValue({ uuid: '' } as never)
  vi.spyOn(platform, 'getPlatform').mockResolvedValue('linux')
  vi.spyOn(platform, 'getVersion').mockResolvedValue('1')
  const model: PlainChat['model'] = {
    chatStream: (_: unknown, call: ChatCallOptions) => speak(call) as AsyncIterable<ChatStreamPart>,
    isSupportToolUse: () => false,
    isSupportVision: () => true,
    isSupportSystemMessage: () => true,
    normalizeCompletedResponse: (parts: unknown) => parts,
  }
  vi.spyOn(currentModelFactory, 'createModel').mockResolvedValue(model as never)
  const { id: sessionId } = await application.sessions.createSession({
    name: 'Chat',
    messages: [],
    settings: { provider: 'orvenna', modelId: 'gpt-6-luna', ...settings },
  })
  return {
    application,
    sessionId,
    model,
    send: (words = 'Hi', more = {}) =>
      submitNewUserMessage(sessionId, {
        newUserMsg: { ...createMessage('user', words), ...more },
        needGenerating: true,
      }),
    readReply: async () => (await application.sessionQueryBridge.getSession(sessionId))?.messages.at(-1),
    end() {
      stop()
      application.dispose()
    },
  }
}
