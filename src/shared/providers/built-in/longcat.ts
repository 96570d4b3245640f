/*
 * Describes LongCat with a single starting model. Its defaults point at the `/openai/v1` path of
 * the service, and a separate link leads to the page for API keys.
 */
import { addresses } from '../../addresses'
import { chatModel } from '../model-entries'
import type { BuiltInProvider } from '../provider-definition'

const models = [chatModel('LongCat-2.0', ['reasoning', 'tool_use'], 1_000_000, 128_000, 'LongCat 2.0')]

export const longcat = {
  id: 'longcat',
  name: 'LongCat',
  type: 'openai',
  urls: {
    website: 'https://longcat.chat',
    apiKey: 'https://longcat.chat/platform',
    docs: 'https://longcat.chat/platform/docs',
  },
  defaultSettings: { apiHost: `${addresses.longcatApiOrigin}/openai/v1`, models },
} satisfies BuiltInProvider
