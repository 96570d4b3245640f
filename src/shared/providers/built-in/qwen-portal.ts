/*
 * Describes Qwen Portal, whose defaults start in `oauth` mode because it is used by signing in.
 */
import { addresses } from '../../addresses'
import { chatModel } from '../model-entries'
import type { BuiltInProvider } from '../provider-definition'

/**
 * The two models divide the work: `coder-model` uses tools but sees no pictures, and
 * `vision-model` the reverse. Their limits are the same.
 */
const models = [
  chatModel('coder-model', ['tool_use'], 128_000, 8192, 'Qwen Coder'),
  chatModel('vision-model', ['vision'], 128_000, 8192, 'Qwen Vision'),
]

export const qwenPortal = {
  id: 'qwen-portal',
  name: 'Qwen Portal',
  type: 'openai',
  description: 'People sign in to Qwen Portal, which has no keys.',
  modelsDevProviderId: 'alibaba',
  curatedModelIds: models.map(({ modelId }) => modelId),
  urls: { website: 'https://chat.qwen.ai', docs: 'https://qwenlm.github.io/qwen-code-docs/' },
  defaultSettings: { activeAuthMode: 'oauth', apiHost: `${addresses.qwenPortalApiOrigin}/v1`, models },
} satisfies BuiltInProvider
