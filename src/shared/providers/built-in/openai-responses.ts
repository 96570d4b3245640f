/*
 * Describes OpenAI's Responses API as a provider of its own, borrowing its model entries from the
 * `openai` definition.
 */
import { addresses } from '../../addresses'
import type { BuiltInProvider } from '../provider-definition'
import { openai } from './openai'

/** OpenAI offers these in its newer format, too. */
const modelIds = [
  'gpt-5.6-sol',
  'gpt-5.6-terra',
  'gpt-5.6-luna',
  'gpt-5.4',
  'gpt-5.4-mini',
  'gpt-5.4-nano',
  'gpt-5.2',
  'gpt-5.2-pro',
  'o3-pro',
]

/**
 * The filter follows the order of OpenAI's list and reuses its entry objects. An id missing there
 * would drop out of `models` without an error, yet stay in `curatedModelIds`.
 */
export const openaiResponses = {
  id: 'openai-responses',
  name: 'OpenAI (Responses)',
  type: 'openai-responses',
  label: 'OpenAI Responses API',
  modelsDevProviderId: 'openai',
  curatedModelIds: modelIds,
  urls: { website: 'https://openai.com', docs: 'https://platform.openai.com/docs/api-reference/responses' },
  defaultSettings: {
    apiHost: addresses.openaiApiOrigin,
    apiPath: '/responses',
    models: openai.defaultSettings.models.filter(({ modelId }) => modelIds.includes(modelId)),
  },
} satisfies BuiltInProvider
