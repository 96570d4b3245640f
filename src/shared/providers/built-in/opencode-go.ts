/*
 * Describes OpenCode Go, one service that offers models from several makers. The list states
 * capabilities and limits; when the definition is built, each entry is copied and given the API
 * style that a shared function finds for its id. The links and the host are all built from one
 * origin.
 */
import { addresses } from '../../addresses'
import { getOpenCodeGoApiStyle } from '../api-styles'
import { chatModel } from '../model-entries'
import type { BuiltInProvider } from '../provider-definition'

/**
 * The limits belong to this service and shouldn't be copied from a maker's own provider:
 * `kimi-k2.6` has 262_144 and 65_536 here, but 256_000 and 32_768 under Moonshot.
 */
const models = [
  chatModel('grok-4.5', ['vision', 'tool_use', 'reasoning'], 500_000, 500_000, 'Grok 4.5'),
  chatModel('gpt-5.6-luna', ['vision', 'tool_use', 'reasoning'], 1_050_000, 128_000, 'GPT 5.6 Luna'),
  chatModel(
    'muse-spark-1.2-contributor',
    ['vision', 'tool_use', 'reasoning'],
    1_048_576,
    131_072,
    'Muse Spark 1.2 Contributor',
  ),
  chatModel('glm-5.3', ['tool_use', 'reasoning'], 1_000_000, 131_072, 'GLM-5.3'),
  chatModel('glm-5.2', ['tool_use', 'reasoning'], 1_000_000, 131_072, 'GLM-5.2'),
  chatModel('glm-5.1', ['tool_use', 'reasoning'], 202_752, 32_768, 'GLM-5.1'),
  chatModel('kimi-k3', ['vision', 'tool_use', 'reasoning'], 1_048_576, 131_072, 'Kimi K3'),
  chatModel('kimi-k2.7-code', ['vision', 'tool_use', 'reasoning'], 262_144, 262_144, 'Kimi K2.7 Code'),
  chatModel('kimi-k2.6', ['vision', 'tool_use', 'reasoning'], 262_144, 65_536, 'Kimi K2.6'),
  chatModel('mimo-v2.5', ['vision', 'tool_use', 'reasoning'], 1_000_000, 128_000, 'MiMo-V2.5'),
  chatModel('mimo-v2.5-pro', ['tool_use', 'reasoning'], 1_048_576, 128_000, 'MiMo-V2.5-Pro'),
  chatModel('deepseek-v4-pro', ['tool_use', 'reasoning'], 1_000_000, 384_000, 'DeepSeek V4 Pro'),
  chatModel('deepseek-v4-flash', ['tool_use', 'reasoning'], 1_000_000, 384_000, 'DeepSeek V4 Flash'),
  chatModel('hy3', ['tool_use', 'reasoning'], 256_000, 64_000, 'Hy3'),
  chatModel('minimax-m3', ['vision', 'tool_use', 'reasoning'], 1_000_000, 131_072, 'MiniMax M3'),
  chatModel('minimax-m2.7', ['tool_use', 'reasoning'], 204_800, 131_072, 'MiniMax M2.7'),
  chatModel('minimax-m2.5', ['tool_use', 'reasoning'], 204_800, 65_536, 'MiniMax M2.5'),
  chatModel('qwen3.8-max', ['vision', 'tool_use', 'reasoning'], 1_000_000, 131_072, 'Qwen3.8 Max'),
  chatModel('qwen3.7-max', ['tool_use', 'reasoning'], 1_000_000, 65_536, 'Qwen3.7 Max'),
  chatModel('qwen3.7-plus', ['vision', 'tool_use', 'reasoning'], 1_000_000, 65_536, 'Qwen3.7 Plus'),
  chatModel('qwen3.6-plus', ['vision', 'tool_use', 'reasoning'], 1_000_000, 65_536, 'Qwen3.6 Plus'),
]

/**
 * `apiStyle` comes after the spread, so it wins over a style the entry might already hold, and the
 * spread leaves the objects in `models` untouched. Since the style is worked out from the id, a
 * model added to the list needs a matching answer from `getOpenCodeGoApiStyle`. The `models` link
 * is the default host plus `/models`, so the two should change together.
 */
export const opencodeGo = {
  id: 'opencode-go',
  name: 'OpenCode Go',
  type: 'openai',
  urls: {
    website: addresses.opencodeOrigin,
    apiKey: `${addresses.opencodeOrigin}/auth`,
    docs: `${addresses.opencodeOrigin}/docs/go/`,
    models: `${addresses.opencodeOrigin}/zen/go/v1/models`,
  },
  defaultSettings: {
    apiHost: `${addresses.opencodeOrigin}/zen/go/v1`,
    models: models.map(model => ({ ...model, apiStyle: getOpenCodeGoApiStyle(model.modelId) })),
  },
} satisfies BuiltInProvider
