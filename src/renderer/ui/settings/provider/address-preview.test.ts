/*
 * Checks that the previewed address matches the requests that are really sent. Models are built by
 * the program's own `getModel` and talk to a local service, which records the path of each
 * request. The tests then compare the latest recorded path with the result of `previewAddress`.
 * One service is shared by the whole file, so a test has to read its request right after sending
 * it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createTestDependencies } from '../../../../../tests/services/model-dependencies'
import { type ModelService, startModelService } from '../../../../../tests/services/model-service'
import { getModel } from '../../../../shared/models/get-model'
import { findProvider } from '../../../../shared/models/registry/model-settings'
import type { CustomProviderBaseInfo, ProviderSettings } from '../../../../shared/providers/provider-records'
import { getSystemProviders } from '../../../../shared/providers/registry'
import { hasOwnHost, previewAddress } from './address-preview'

let service: ModelService
beforeAll(async () => {
  service = await startModelService({ reply: () => 'Yes.' })
})
afterAll(() => service.close())

const customProviders = (['openai', 'openai-responses', 'claude', 'gemini'] as const).map(
  (type): CustomProviderBaseInfo => ({ id: `my-${type}`, name: 'Mine', type, isCustom: true }),
)
/**
 * Built-in providers get in through `hasOwnHost`, so a new entry in its table is tested here
 * without further work.
 */
const movable = [...customProviders, ...getSystemProviders()].filter(hasOwnHost)

test.each(movable.map(({ id }) => id))('what is shown for %s is where its requests go', async id => {
  const provider = findProvider(id, { customProviders })!
  // A bare host, one with a version, and a deeper path with a slash at its end. For
  // `vercel-ai-gateway` the last becomes `/deep/v3` plus `/language-model`.
  const hosts: ProviderSettings[] = ['', '/v1', '/deep/v3/'].map(path => ({ apiHost: service.origin + path }))
  // Only for custom providers, as several built-in normalizers ignore a path that is set. The
  // missing slash at its start is part of the case.
  if (provider.isCustom) hosts.push({ apiHost: service.origin, apiPath: 'api/v2/chat/completions' })
  for (const settings of hosts) {
    const providers = { [id]: { apiKey: 'k', ...settings } }
    const choice = { provider: id, modelId: 'm' }
    const model = getModel(choice, { customProviders, providers }, { uuid: '' }, createTestDependencies().dependencies)
    await model.chat([{ role: 'user', content: 'Hi' }], {}).catch(() => {}) // Some paths only exist elsewhere.
    const { apiHost, apiPath } = previewAddress(provider, settings)
    const asked = service.origin + service.requests.at(-1)?.path
    // The preview need only be contained, since it can be shorter than the real address:
    // `opencode-go` has an empty path there because that varies by model.
    expect(asked).toContain(apiHost + apiPath.replace('[model]', 'm'))
  }
})

test.each(['', '2024-10-21'])(
  'what is shown for Azure with version "%s" is where its requests go',
  async apiVersion => {
    const settings = { apiKey: 'k', endpoint: service.origin, apiVersion }
    // The id has to be `model`, because `previewAddress` puts that very word into the Azure host.
    const model = getModel(
      { provider: 'azure', modelId: 'model' },
      { providers: { azure: settings } },
      { uuid: '' },
      createTestDependencies().dependencies,
    )
    await model.chat([{ role: 'user', content: 'Hi' }], {})
    const { apiHost, apiPath } = previewAddress(findProvider('azure', {})!, settings)
    // The query is cut off before comparing, as the preview shows none; what remains must match
    // exactly.
    expect(service.origin + service.requests.at(-1)?.path?.replace(/\?.*/, '')).toBe(apiHost + apiPath)
  },
)

test('hosts that the program keeps to itself are not for people to change', () => {
  const fixed = ['deepseek', 'groq', 'xAI', 'azure', 'bedrock', 'github-copilot']
  expect(getSystemProviders().filter(provider => fixed.includes(provider.id) && hasOwnHost(provider))).toEqual([])
})
