// Every format a model can speak, against a service on this machine.
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from 'vitest'
import { z } from 'zod'
import { createTestDependencies } from '../../../tests/services/model-dependencies'
import { type ModelService, startModelService } from '../../../tests/services/model-service'
import { ApiError, NetworkError } from '../errors/errors'
import type { ModelProviderType, ProviderModelInfo } from '../providers/provider-records'
import type { ChatCallOptions, ChatStreamPart } from './classes/model-call'
import { getModel } from './get-model'

const KEY = 'sk-0123456789-secret'
const PICTURE = 'iVBORw0KGgo='

let service: ModelService
beforeAll(async () => {
  service = await startModelService({ key: KEY })
})
afterAll(() => service.close())

function createModel(type: ModelProviderType, more: { stream?: boolean; silenceLimitMs?: number; model?: Partial<ProviderModelInfo>; apiKey?: string, apiHost?: string } = {}) {
  const { dependencies, ...seen } = createTestDependencies(more)
  const apiHost = more.apiHost ?? `${service.origin}${type === 'gemini' ? '' : '/v1'}`
  const modelInfo = { modelId: 'gemini-3-image', capabilities: ['tool_use', 'vision'], ...more.model } as ProviderModelInfo
  const model = getModel(
    { provider: 'mine', modelId: modelInfo.modelId, stream: more.stream },
    {
      providers: { mine: { apiKey: more.apiKey ?? KEY, apiHost, models: [modelInfo] } },
      customProviders: [{ id: 'mine', name: 'Mine', type, isCustom: true }],
    },
    { uuid: 'test' },
    dependencies,
  )
  return { model, ...seen }
}

const question = [{ role: 'user' as const, content: 'What is on it?' }]

async function read(stream: AsyncIterable<ChatStreamPart>) {
  const parts: ChatStreamPart[] = []
  for await (const part of stream) parts.push(part)
  return parts
}

const textOf = (parts: ChatStreamPart[], type: 'text-delta' | 'reasoning-delta') =>
  parts.map(part => (part.type === type ? part.text : '')).join('')

describe.each(['openai', 'openai-responses', 'claude', 'gemini'] as const)('%s', type => {
  test.each([true, false])('a reply with reasoning, a tool and its result (streamed: %s)', async stream => {
    const { model } = createModel(type, { stream })
    service.script([{ reasoning: 'Look first.' }, { text: 'One moment.' }, { toolCall: 'look', input: { at: 'it' } }])
    service.script({ steps: [{ text: 'A red kite.' }], ending: { inputTokens: 30, outputTokens: 4 } })
    const execute = vi.fn(async () => ({ seen: 'a kite' }))

    const parts = await read(
      model.chatStream(question, { tools: { look: { inputSchema: z.object({ at: z.string() }), execute } } }),
    )

    expect(textOf(parts, 'reasoning-delta')).toBe('Look first.')
    expect(textOf(parts, 'text-delta')).toBe('One moment.A red kite.')
    expect(execute).toHaveBeenCalledWith({ at: 'it' }, expect.anything())
    expect(service.requests.at(-1)?.asked?.messages.at(-1)).toMatchObject({ role: 'tool', text: expect.stringContaining('a kite') })
    expect(parts.at(-1)).toMatchObject({ type: 'finish', finishReason: 'stop', totalUsage: { outputTokens: expect.any(Number) } })
    const last = parts.findLast(part => part.type === 'finish-step')
    expect(last?.usage).toMatchObject({ inputTokens: 30, outputTokens: 4 })
  })
})
