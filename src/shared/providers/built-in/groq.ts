/*
 * Describes the Groq API and its starting models, all of them curated.
 */
import { addresses } from '../../addresses'
import { chatModel } from '../model-entries'
import type { BuiltInProvider } from '../provider-definition'

/**
 * The part before the slash belongs to the model id and must stay: `openai/gpt-oss-120b` is a
 * model served by Groq, not a link to the OpenAI provider. The last four entries give a context
 * window but no output limit.
 */
const models = [
  chatModel('openai/gpt-oss-120b', ['tool_use', 'reasoning'], 131_072, 65_536),
  chatModel('openai/gpt-oss-20b', ['tool_use', 'reasoning'], 131_072, 65_536),
  chatModel('groq/compound', ['tool_use', 'reasoning'], 131_072, 8192),
  chatModel('groq/compound-mini', ['tool_use', 'reasoning'], 131_072, 8192),
  chatModel('meta-llama/llama-4-scout-17b-16e-instruct', ['vision', 'tool_use'], 131_072),
  chatModel('qwen/qwen3-32b', ['tool_use'], 131_072),
  chatModel('llama-3.3-70b-versatile', ['tool_use'], 131_072),
  chatModel('llama-3.1-8b-instant', ['tool_use'], 131_072),
]

export const groq = {
  id: 'groq',
  name: 'Groq',
  type: 'openai',
  label: 'Groq API',
  modelsDevProviderId: 'groq',
  curatedModelIds: models.map(({ modelId }) => modelId),
  urls: { website: 'https://groq.com' },
  defaultSettings: { apiHost: `${addresses.groqApiOrigin}/openai`, models },
} satisfies BuiltInProvider
