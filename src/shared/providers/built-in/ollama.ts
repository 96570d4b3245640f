/*
 * Describes Ollama as a local server, with no starting models.
 */
import type { BuiltInProvider } from '../provider-definition'

export const ollama = {
  id: 'ollama',
  name: 'Ollama',
  type: 'openai',
  defaultSettings: { apiHost: 'http://127.0.0.1:11434' },
} satisfies BuiltInProvider
