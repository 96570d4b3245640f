/*
 * Describes the GLM provider and its starting models, of which a part is also curated.
 */
import { addresses } from '../../addresses'
import { chatModel } from '../model-entries'
import type { BuiltInProvider } from '../provider-definition'

const models = [
  chatModel('glm-5.2', ['tool_use', 'reasoning'], 1_000_000, 128_000),
  chatModel('glm-5.1', ['tool_use', 'reasoning'], 200_000, 128_000),
  chatModel('glm-5', ['tool_use', 'reasoning'], 128_000),
  chatModel('glm-5v-turbo', ['vision', 'tool_use', 'reasoning'], 64_000),
  chatModel('glm-4.7', ['tool_use', 'reasoning'], 200_000, 128_000),
  chatModel('glm-4.7-flash', ['tool_use'], 128_000),
  chatModel('glm-4.5', ['tool_use', 'reasoning'], 128_000),
  chatModel('glm-4.5-air', ['tool_use', 'reasoning'], 128_000),
  chatModel('glm-4.5v', ['vision', 'tool_use', 'reasoning'], 64_000),
]

/**
 * The id is `chatglm-6b`, unlike the export's name, so a lookup by `glm` finds nothing. The filter
 * takes two of the nine models out of the curated ids, leaving seven, while the defaults keep all
 * nine. `apiHost` ends in a slash, which matters to code that appends a path.
 */
export const glm = {
  id: 'chatglm-6b',
  name: 'GLM',
  type: 'openai',
  modelsDevProviderId: 'zhipuai',
  curatedModelIds: models
    .map(({ modelId }) => modelId)
    .filter(modelId => modelId !== 'glm-4.5-air' && modelId !== 'glm-4.5v'),
  defaultSettings: { apiHost: `${addresses.zhipuApiOrigin}/api/paas/v4/`, models },
} satisfies BuiltInProvider
