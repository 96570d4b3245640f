import { afterAll, beforeAll, expect, test } from 'vitest'
import { createTestDependencies } from '../../../../tests/services/model-dependencies'
import { type ModelService, startModelService } from '../../../../tests/services/model-service'
import { getModel } from '../../../shared/models/get-model'
import { type CapabilityTest, testModelCapabilities } from './test-model-capabilities'

let service: ModelService
beforeAll(async () => {
  service = await startModelService({ reply: () => 'Yes.' })
})
afterAll(() => service.close())

const refusal = { status: 400, body: { error: { message: 'No pictures here' } } }

async function run(signal = new AbortController().signal) {
  const states: CapabilityTest[] = []
  const providers = { qwen: { apiKey: 'k', apiHost: service.origin } }
  const before = service.requests.length
  const result = await testModelCapabilities(
    { providerId: 'qwen', modelId: 'm', signal, onStateChange: state => states.push(state) },
    async choice => getModel(choice, { providers }, { uuid: 'test' }, createTestDependencies().dependencies),
  )
  return { result, states, asked: service.requests.slice(before).map(({ asked }) => asked) }
}

const statusOf = ({ basicTest, visionTest, toolTest }: CapabilityTest) =>
  [basicTest, visionTest, toolTest].map(step => step?.status).join()

test('a model that refuses pictures still shows whether it takes tools', async () => {
  service.script(refusal, ({ messages }) => messages.some(({ pictures }) => pictures > 0))
  service.script([{ toolCall: 'get_weather', input: { location: 'San Francisco' } }], ({ toolNames }) => !!toolNames[0])
  const { result, states, asked } = await run()
  expect(result).toMatchObject({ testing: false, visionTest: { error: expect.stringContaining('No pictures here') } })
  expect(states.map(statusOf)).toEqual([
    'pending,pending,pending',
    'success,pending,pending',
    'success,error,pending',
    'success,error,success',
    'success,error,success',
  ])
  expect(asked.map(request => request?.toolNames)).toEqual([[], [], ['get_weather']])
})

test('a model that does not answer is asked nothing more', async () => {
  service.script({ status: 401, body: { error: { message: 'Wrong key' } } })
  const { result, asked } = await run()
  expect(statusOf(result)).toBe('error,pending,pending')
  expect(asked).toHaveLength(1)
})

test('a test that is stopped tells nothing any more', async () => {
  const { states } = await run(AbortSignal.abort())
  expect(states).toEqual([])
})
