/*
 * Defines Xiaomi MiMo, whose two chat models reach the rest of the program through the default
 * settings.
 */
import { addresses } from '../../addresses'
import { chatModel } from '../model-entries'
import type { BuiltInProvider } from '../provider-definition'

/**
 * Only the second entry has `vision`; otherwise both have the same capabilities and sizes,
 * 1,000,000 tokens of context and 128,000 of output.
 */
const models = [
  chatModel('mimo-v2.5-pro', ['reasoning', 'tool_use'], 1_000_000, 128_000, 'MiMo-V2.5-Pro'),
  chatModel('mimo-v2.5', ['vision', 'reasoning', 'tool_use'], 1_000_000, 128_000, 'MiMo-V2.5'),
]

export const xiaomiMiMo = {
  id: 'xiaomi-mimo',
  name: 'Xiaomi MiMo',
  type: 'openai',
  urls: {
    website: 'https://mimo.xiaomi.com',
    apiKey: 'https://platform.xiaomimimo.com',
    docs: 'https://platform.xiaomimimo.com',
  },
  defaultSettings: { apiHost: `${addresses.mimoApiOrigin}/v1`, models },
} satisfies BuiltInProvider
