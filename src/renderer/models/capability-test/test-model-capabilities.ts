// Finds out by asking whether a model answers at all, sees pictures and takes tools.
import type { ModelMessage } from 'ai'
import { z } from 'zod'
import { ApiError } from '../../../shared/errors/errors'
import type { ChatCallOptions } from '../../../shared/models/call/model-call'
import type { ModelObject } from '../../../shared/models/providers/model-object'
import { createModel } from '../dependencies/create-model'

export interface CapabilityTest {
  testing: boolean
  basicTest?: StepResult
  /** Asked only of a model that answers, as is the next. */
  visionTest?: StepResult
  toolTest?: StepResult
}

export type StepResult =
  { status: 'pending' } | { status: 'success' } | { status: 'error'; error: string; httpStatus?: number }

interface TestRequest {
  providerId: string
  modelId: string
  signal: AbortSignal
  /** Hears of every step until the signal fires. */
  onStateChange?: (state: CapabilityTest) => void
}

type Question = [content: Extract<ModelMessage, { role: 'user' }>['content'], options?: ChatCallOptions]

/** With the provider's stored settings. Never rejects: what goes wrong is a result. */
export async function testModelCapabilities(
  { providerId, modelId, signal, onStateChange }: TestRequest,
  create: (choice: { provider: string; modelId: string }) => Promise<Pick<ModelObject, 'chat'>> = createModel,
): Promise<CapabilityTest> {
  let state: CapabilityTest = { testing: true, basicTest: PENDING, visionTest: PENDING, toolTest: PENDING }
  const report = (change: Partial<CapabilityTest>) => {
    state = { ...state, ...change }
    if (!signal.aborted) onStateChange?.(state)
  }
  report({})
  const model = create({ provider: providerId, modelId })
  const ask = async ([content, options]: Question): Promise<StepResult> => {
    try {
      await (await model).chat([{ role: 'user', content }], { ...options, signal })
      return { status: 'success' }
    } catch (error) {
      return {
        status: 'error',
        error: describeError(error),
        httpStatus: error instanceof ApiError ? error.statusCode : undefined,
      }
    }
  }
  report({ basicTest: await ask(['Hi']) })
  if (state.basicTest?.status === 'success') {
    report({ visionTest: await ask(PICTURE_QUESTION) })
    report({ toolTest: await ask(TOOL_QUESTION) })
  }
  report({ testing: false })
  return state
}

const PENDING = { status: 'pending' } as const

/** A single red pixel. */
const TEST_IMAGE_BASE64 =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP4z8DwHwAFAAH/VscvDQAAAABJRU5ErkJggg=='

const PICTURE_QUESTION: Question = [
  [
    { type: 'text', text: 'What color is in this image?' },
    { type: 'image', image: `data:image/png;base64,${TEST_IMAGE_BASE64}` },
  ],
]

const testWeatherTools = {
  get_weather: {
    description: 'Get the weather',
    inputSchema: z.strictObject({ location: z.string().describe('City name') }),
    execute: async () => ({ temperature: 72, condition: 'sunny' }),
  },
}

const TOOL_QUESTION: Question = ['What is the weather in San Francisco?', { tools: testWeatherTools, maxSteps: 1 }]

/** What the service itself says tells more than our words for it. */
function describeError(error: unknown): string {
  const { responseBody, message } = (error ?? {}) as { responseBody?: unknown; message?: unknown }
  return String(responseBody || message || error)
}
