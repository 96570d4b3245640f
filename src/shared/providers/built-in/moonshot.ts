// One firm with two services, which know nothing of each other's accounts.
import { addresses } from '../../addresses'
import { chatModel } from '../model-entries'
import type { BuiltInProvider } from '../provider-definition'

/**
 * One array serves both providers below, so an edit here reaches both, and a change made in place
 * at run time would too. Three entries state no output limit; the other two give 32_768.
 */
const models = [
  chatModel('kimi-k3', ['vision', 'reasoning', 'tool_use'], 1_048_576),
  chatModel('kimi-k2.7-code', ['vision', 'reasoning', 'tool_use'], 256_000),
  chatModel('kimi-k2.7-code-highspeed', ['vision', 'reasoning', 'tool_use'], 256_000),
  chatModel('kimi-k2.6', ['vision', 'reasoning', 'tool_use'], 256_000, 32_768),
  chatModel('kimi-k2.5', ['vision', 'reasoning', 'tool_use'], 256_000, 32_768),
]

/**
 * The two definitions differ in id, name, website and host, but look up models.dev under the same
 * `moonshotai`.
 */
export const moonshot = {
  id: 'moonshot',
  name: 'Moonshot AI',
  type: 'openai',
  modelsDevProviderId: 'moonshotai',
  urls: { website: 'https://platform.moonshot.ai' },
  defaultSettings: { apiHost: `${addresses.moonshotApiOrigin}/v1`, models },
} satisfies BuiltInProvider

export const moonshotCN = {
  id: 'moonshot-cn',
  name: 'Moonshot CN',
  type: 'openai',
  modelsDevProviderId: 'moonshotai',
  urls: { website: 'https://platform.moonshot.cn' },
  defaultSettings: { apiHost: `${addresses.moonshotCnApiOrigin}/v1`, models },
} satisfies BuiltInProvider
