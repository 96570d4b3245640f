/*
 * Describes LM Studio as a server on the person's own machine, with no starting models.
 */
import type { BuiltInProvider } from '../provider-definition'

export const lmStudio = {
  id: 'lm-studio',
  name: 'LM Studio',
  type: 'openai',
  label: 'LM Studio API',
  defaultSettings: { apiHost: 'http://127.0.0.1:1234' },
} satisfies BuiltInProvider
