/*
 * Describes the Vercel AI Gateway as plain data for the registry: an id, an API family, a host and
 * a list of chat models. One array feeds both `curatedModelIds` and `defaultSettings.models`, so
 * an entry added or removed changes both together. The registry keeps the exported object under
 * its `id`, and the lookup of shipped names reads the two lists from there. No request is made
 * here; the host is joined from the shared origin when the module loads.
 */
import { addresses } from '../../addresses'
import { chatModel } from '../model-entries'
import type { BuiltInProvider } from '../provider-definition'

/**
 * The two numbers are the context window, then the longest output; swapping them would still pass
 * the type check. `openai/gpt-5.4-mini` thus gets 400,000 and 128,000. Ids keep the vendor before
 * the slash and are compared whole: `normalizePlausibleModel` returns `openai/gpt-5.4` as it is,
 * whereas a bare `gpt-5.4` under this provider becomes `custom`.
 */
const models = [
  chatModel('openai/gpt-5.6-sol', ['vision', 'tool_use', 'reasoning'], 1_050_000, 128_000, 'GPT-5.6 Sol'),
  chatModel('openai/gpt-5.6-terra', ['vision', 'tool_use', 'reasoning'], 1_050_000, 128_000, 'GPT-5.6 Terra'),
  chatModel('openai/gpt-5.6-luna', ['vision', 'tool_use', 'reasoning'], 1_050_000, 128_000, 'GPT-5.6 Luna'),
  chatModel('anthropic/claude-fable-5', ['vision', 'tool_use', 'reasoning'], 1_000_000, 128_000, 'Claude Fable 5'),
  chatModel('anthropic/claude-opus-5', ['vision', 'tool_use', 'reasoning'], 1_000_000, 128_000, 'Claude Opus 5'),
  chatModel('anthropic/claude-sonnet-5', ['vision', 'tool_use', 'reasoning'], 1_000_000, 128_000, 'Claude Sonnet 5'),
  chatModel('google/gemini-3.7-flash', ['vision', 'tool_use', 'reasoning'], 1_048_576, 65_536, 'Gemini 3.7 Flash'),
  chatModel('xai/grok-4.6', ['vision', 'tool_use', 'reasoning'], 500_000, 500_000, 'Grok 4.6'),
  chatModel('deepseek/deepseek-v4-pro', ['tool_use', 'reasoning'], 1_048_576, 384_000, 'DeepSeek V4 Pro'),
  chatModel('deepseek/deepseek-v4-flash', ['tool_use', 'reasoning'], 1_048_576, 384_000, 'DeepSeek V4 Flash'),
  chatModel('moonshotai/kimi-k3', ['vision', 'tool_use', 'reasoning'], 1_048_576, 131_072, 'Kimi K3'),
  chatModel('minimax/minimax-m3', ['vision', 'tool_use', 'reasoning'], 1_048_576, 1_048_576, 'MiniMax M3'),
  chatModel('zai/glm-5.2', ['tool_use', 'reasoning'], 1_048_576, 131_072, 'GLM 5.2'),
  chatModel('alibaba/qwen3.7-plus', ['vision', 'tool_use', 'reasoning'], 1_000_000, 65_536, 'Qwen 3.7 Plus'),
  chatModel('google/gemini-3.5-flash', ['vision', 'tool_use', 'reasoning'], 1_000_000, 64_000, 'Gemini 3.5 Flash'),
  chatModel('google/gemini-3.1-pro-preview', ['vision', 'tool_use', 'reasoning'], 1_000_000, 64_000, 'Gemini 3.1 Pro'),
  chatModel(
    'google/gemini-2.5-flash-lite',
    ['vision', 'tool_use', 'reasoning'],
    1_048_576,
    65_536,
    'Gemini 2.5 Flash Lite',
  ),
  chatModel('anthropic/claude-opus-4.6', ['vision', 'tool_use', 'reasoning'], 1_000_000, 128_000, 'Claude Opus 4.6'),
  chatModel(
    'anthropic/claude-sonnet-4.6',
    ['vision', 'tool_use', 'reasoning'],
    1_000_000,
    128_000,
    'Claude Sonnet 4.6',
  ),
  chatModel('anthropic/claude-haiku-4.5', ['vision', 'tool_use', 'reasoning'], 200_000, 64_000, 'Claude Haiku 4.5'),
  chatModel('openai/gpt-5.4', ['vision', 'tool_use', 'reasoning'], 1_050_000, 128_000, 'GPT-5.4'),
  chatModel('openai/gpt-5.4-mini', ['vision', 'tool_use', 'reasoning'], 400_000, 128_000, 'GPT-5.4 Mini'),
  chatModel('xai/grok-4.1-fast-non-reasoning', ['vision', 'tool_use'], 1_000_000, 1_000_000, 'Grok 4.1 Fast'),
  chatModel('minimax/minimax-m2.7', ['tool_use', 'reasoning'], 204_800, 131_000, 'MiniMax M2.7'),
  chatModel('minimax/minimax-m2.5', ['tool_use', 'reasoning'], 204_800, 131_000, 'MiniMax M2.5'),
  chatModel('moonshotai/kimi-k2.6', ['vision', 'tool_use', 'reasoning'], 262_000, 262_000, 'Kimi K2.6'),
  chatModel('kwaipilot/kat-coder-pro-v2', ['tool_use'], 256_000, 256_000, 'KAT Coder Pro V2'),
]

/**
 * `satisfies` checks the object against `BuiltInProvider` but leaves its own narrower type in
 * place, so a misspelt id fails to compile. `models` is handed on by reference: changing the array
 * in place would alter the defaults for every reader of this definition.
 */
export const vercelAIGateway = {
  id: 'vercel-ai-gateway',
  name: 'Vercel AI Gateway',
  type: 'openai',
  curatedModelIds: models.map(({ modelId }) => modelId),
  urls: {
    website: 'https://vercel.com/ai-gateway',
    docs: 'https://vercel.com/docs/ai-gateway',
    models: 'https://vercel.com/ai-gateway/models',
  },
  defaultSettings: { apiHost: `${addresses.vercelAIGatewayOrigin}/v3/ai`, models },
} satisfies BuiltInProvider
