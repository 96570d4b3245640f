import { claude } from './built-in/claude'
import { gemini } from './built-in/gemini'
import type { BuiltInProvider } from './provider-definition'

/** In the order in which people see them. `shared/models/providers/create-model.ts` says how each is asked. */
export const BUILT_IN_PROVIDERS = [gemini, claude] satisfies BuiltInProvider[]

export type BuiltInProviderId = (typeof BUILT_IN_PROVIDERS)[number]['id']
