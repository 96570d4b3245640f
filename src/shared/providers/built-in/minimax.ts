// One firm with two services, which know nothing of each other's accounts.
import { addresses } from '../../addresses'
import { chatModel } from '../model-entries'
import type { BuiltInProvider } from '../provider-definition'

/**
 * Both providers below hold this very array, not copies, so a change made in place through one
 * would show in the other. A model that only one service offers needs a list of its own.
 */
const models = [
  chatModel('MiniMax-M3', ['vision', 'reasoning', 'tool_use'], 1_000_000),
  chatModel('MiniMax-M2.7', ['reasoning', 'tool_use'], 204_800),
  chatModel('MiniMax-M2.7-highspeed', ['reasoning', 'tool_use'], 204_800),
  chatModel('MiniMax-M2.5', ['reasoning', 'tool_use'], 204_800),
  chatModel('MiniMax-M2.5-highspeed', ['reasoning', 'tool_use'], 204_800),
]

/**
 * The id, host and models.dev id differ from those of the CN provider, which keeps the two apart
 * although their models are the same.
 */
export const minimax = {
  id: 'minimax',
  name: 'MiniMax Global',
  type: 'openai',
  modelsDevProviderId: 'minimax',
  urls: { website: 'https://www.minimax.io' },
  defaultSettings: { apiHost: `${addresses.minimaxApiOrigin}/v1`, models },
} satisfies BuiltInProvider

export const minimaxCN = {
  id: 'minimax-cn',
  name: 'MiniMax CN',
  type: 'openai',
  modelsDevProviderId: 'minimax-cn',
  urls: { website: 'https://www.minimaxi.com' },
  defaultSettings: { apiHost: `${addresses.minimaxCnApiOrigin}/v1`, models },
} satisfies BuiltInProvider
