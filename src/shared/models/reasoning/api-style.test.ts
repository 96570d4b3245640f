/*
 * Checks, row by row, which request style withResolvedModelApiStyle leaves on a model, given its
 * stored style and the id and type of its provider.
 */
import { expect, test } from 'vitest'
import type { ModelApiStyle, ModelProviderType } from '../../providers/provider-records'
import { withResolvedModelApiStyle } from './api-style'

// A stored style wins over the provider type, so 'google' stays 'google' under type 'openai'.
// GitHub Copilot is the exception: there the model id decides, and a stored 'anthropic' becomes
// 'openai-responses' for gpt-5.5.
test.each<[string, string, ModelApiStyle | undefined, ModelProviderType, ModelApiStyle | undefined]>([
  ['orvenna', 'gpt-6-luna', undefined, 'openai', 'openai'],
  ['my-service', 'any', undefined, 'claude', 'anthropic'],
  ['my-service', 'any', 'google', 'openai', 'google'],
  ['parlane-ai', 'any', undefined, 'parlane-ai', undefined],
  ['github-copilot', 'gpt-5.5', 'anthropic', 'openai', 'openai-responses'],
  ['github-copilot', 'gpt-6', undefined, 'openai', 'openai-responses'],
  ['github-copilot', 'GPT-5.2-Codex', undefined, 'openai', 'openai-responses'],
  ['github-copilot', 'gpt-5.4', undefined, 'openai', 'openai'],
  ['github-copilot', 'gpt-4.1', undefined, 'openai', 'openai'],
])('%s reaches %s (style %s, type %s) in style %s', (providerId, modelId, apiStyle, providerType, resolved) => {
  expect(withResolvedModelApiStyle({ modelId, apiStyle }, { providerId, providerType }).apiStyle).toBe(resolved)
})
