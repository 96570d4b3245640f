/*
 * Describes OpenRouter, which passes requests on to models of many makers under one API. Its
 * starting list gives ids with the maker's prefix, along with capabilities, limits and a name, and
 * the curated ids are read from that list.
 */
import { addresses } from '../../addresses'
import { chatModel } from '../model-entries'
import type { BuiltInProvider } from '../provider-definition'

/**
 * The ids follow OpenRouter's spelling, which can differ from the maker's beyond the prefix:
 * `anthropic/claude-opus-4.8` here is `claude-opus-4-8` in the Claude provider. Limits can differ
 * too, as with DeepSeek V4 Pro, which has a context window of 1_048_576 here and 1_000_000 under
 * DeepSeek. Where the output limit is left open, `undefined` keeps the name in fifth place. The
 * last entry is written as a plain object because it states no capabilities or limits: it is a
 * router, not one model with fixed properties.
 */
const models = [
  chatModel('openai/gpt-5.6-sol', ['vision', 'tool_use', 'reasoning'], 1_050_000, 128_000, 'GPT-5.6 Sol'),
  chatModel('openai/gpt-5.6-terra', ['vision', 'tool_use', 'reasoning'], 1_050_000, 128_000, 'GPT-5.6 Terra'),
  chatModel('openai/gpt-5.6-luna', ['vision', 'tool_use', 'reasoning'], 1_050_000, 128_000, 'GPT-5.6 Luna'),
  chatModel('anthropic/claude-fable-5', ['vision', 'tool_use', 'reasoning'], 1_000_000, 128_000, 'Claude Fable 5'),
  chatModel('anthropic/claude-opus-5', ['vision', 'tool_use', 'reasoning'], 1_000_000, 128_000, 'Claude Opus 5'),
  chatModel('anthropic/claude-sonnet-5', ['vision', 'tool_use', 'reasoning'], 1_000_000, 128_000, 'Claude Sonnet 5'),
  chatModel('google/gemini-3.7-flash', ['vision', 'tool_use', 'reasoning'], 1_048_576, 65_536, 'Gemini 3.7 Flash'),
  chatModel('x-ai/grok-4.6', ['vision', 'tool_use', 'reasoning'], 500_000, undefined, 'Grok 4.6'),
  chatModel('deepseek/deepseek-v4-pro', ['tool_use', 'reasoning'], 1_048_576, 384_000, 'DeepSeek V4 Pro'),
  chatModel('deepseek/deepseek-v4-flash', ['tool_use', 'reasoning'], 1_048_576, 384_000, 'DeepSeek V4 Flash'),
  chatModel('moonshotai/kimi-k3', ['vision', 'tool_use', 'reasoning'], 1_048_576, undefined, 'Kimi K3'),
  chatModel('minimax/minimax-m3', ['vision', 'tool_use', 'reasoning'], 1_048_576, 512_000, 'MiniMax M3'),
  chatModel('z-ai/glm-5.2', ['tool_use', 'reasoning'], 1_048_576, 131_072, 'GLM 5.2'),
  chatModel('qwen/qwen3.7-plus', ['vision', 'tool_use', 'reasoning'], 1_000_000, 65_536, 'Qwen 3.7 Plus'),
  chatModel('anthropic/claude-opus-4.8', ['vision', 'tool_use', 'reasoning'], 1_000_000, 128_000, 'Claude Opus 4.8'),
  chatModel(
    'anthropic/claude-sonnet-4.6',
    ['vision', 'tool_use', 'reasoning'],
    1_000_000,
    128_000,
    'Claude Sonnet 4.6',
  ),
  chatModel('google/gemini-3.5-flash', ['vision', 'tool_use', 'reasoning'], 1_048_576, 65_536, 'Gemini 3.5 Flash'),
  chatModel('google/gemini-3.1-pro-preview', ['vision', 'tool_use', 'reasoning'], 1_048_576, 65_536, 'Gemini 3.1 Pro'),
  chatModel(
    'google/gemini-2.5-flash-lite',
    ['vision', 'tool_use', 'reasoning'],
    1_048_576,
    65_535,
    'Gemini 2.5 Flash Lite',
  ),
  chatModel('openai/gpt-5.4', ['vision', 'tool_use', 'reasoning'], 1_050_000, 128_000, 'GPT-5.4'),
  chatModel('openai/gpt-5.4-mini', ['vision', 'tool_use', 'reasoning'], 400_000, 128_000, 'GPT-5.4 Mini'),
  chatModel('openai/o4-mini', ['vision', 'tool_use', 'reasoning'], 200_000, 100_000, 'o4 Mini'),
  chatModel('x-ai/grok-4.3', ['vision', 'tool_use', 'reasoning'], 1_000_000, undefined, 'Grok 4.3'),
  chatModel('moonshotai/kimi-k2.6', ['vision', 'tool_use', 'reasoning'], 262_144, 262_144, 'Kimi K2.6'),
  { modelId: 'openrouter/free', nickname: 'Free Models Router' },
]

/**
 * The ids are taken from the whole list, so `openrouter/free` is curated as well, and code that
 * reads these defaults must cope with an entry that has no `capabilities`, `contextWindow` or
 * `maxOutput`.
 */
export const openrouter = {
  id: 'openrouter',
  name: 'OpenRouter',
  type: 'openai',
  label: 'OpenRouter API',
  modelsDevProviderId: 'openrouter',
  curatedModelIds: models.map(({ modelId }) => modelId),
  urls: { website: 'https://openrouter.ai' },
  defaultSettings: { apiHost: `${addresses.openrouterOrigin}/api/v1`, models },
} satisfies BuiltInProvider
