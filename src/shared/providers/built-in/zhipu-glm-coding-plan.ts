/*
 * Defines the GLM Coding Plan as an OpenAI-style provider with its own default models.
 */
import { addresses } from '../../addresses'
import { chatModel } from '../model-entries'
import type { BuiltInProvider } from '../provider-definition'

const models = [
  chatModel('glm-5.3', ['reasoning', 'tool_use'], 1_000_000, 128_000),
  chatModel('glm-5-turbo', ['reasoning', 'tool_use'], 200_000, 128_000),
  chatModel('glm-4.7', ['reasoning', 'tool_use'], 200_000, 128_000),
]

/**
 * The version ends the host here and the path begins after it: with the path appended, requests go
 * to `/api/coding/paas/v4/chat/completions` below the origin. Changing one part means checking the
 * other.
 */
export const zhipuGLMCodingPlan = {
  id: 'zhipu-glm-coding-plan',
  name: 'GLM Coding Plan',
  type: 'openai',
  urls: {
    website: 'https://bigmodel.cn',
    apiKey: 'https://bigmodel.cn/usercenter/apikeys',
    docs: 'https://docs.bigmodel.cn',
  },
  defaultSettings: { apiHost: `${addresses.zhipuApiOrigin}/api/coding/paas/v4`, apiPath: '/chat/completions', models },
} satisfies BuiltInProvider
