/*
 * Describes Azure OpenAI, whose defaults hold an endpoint and an API version where many other
 * providers have an `apiHost`.
 */
import { addresses } from '../../addresses'
import type { BuiltInProvider } from '../provider-definition'

export const azure = {
  id: 'azure',
  name: 'Azure OpenAI',
  type: 'openai',
  label: 'Azure OpenAI API',
  // A picture session with the model `draw` gives `Azure OpenAI API (draw)`; other sessions give
  // undefined.
  getDisplayName: (modelId, _settings, sessionType) =>
    sessionType === 'picture' ? `Azure OpenAI API (${modelId})` : undefined,
  urls: {
    website: 'https://azure.microsoft.com/products/ai-foundry/models/openai',
    docs: 'https://learn.microsoft.com/azure/ai-foundry/openai/',
  },
  defaultSettings: { endpoint: `https://<resource_name>.${addresses.azureOpenaiDomain}`, apiVersion: 'v1' },
} satisfies BuiltInProvider
