import { BUILT_IN_PROVIDERS } from './built-in'
import type { ProviderDefinition } from './provider-definition'
import type { ProviderBaseInfo } from './provider-records'

/** What each process knows of the built-in providers, from its start on. */
export const providerRegistry = new Map<string, ProviderDefinition>()

for (const definition of BUILT_IN_PROVIDERS) defineProvider(definition)

/** Registers a definition under its id. A second one of the same id takes the place of the first in the order. */
export function defineProvider<T extends ProviderDefinition>(definition: T): T {
  if (providerRegistry.has(definition.id)) {
    console.warn(`Provider "${definition.id}" is already registered. Overwriting.`)
  }
  providerRegistry.set(definition.id, definition)
  return definition
}

export function getProviderDefinition(id: string): ProviderDefinition | undefined {
  return providerRegistry.get(id)
}

export function getAllProviders(): ProviderDefinition[] {
  return [...providerRegistry.values()]
}

/** The part of every definition that the user's own providers have, too, for screens that list them together. */
export function getSystemProviders(): ProviderBaseInfo[] {
  return getAllProviders().map(({ id, name, type, description, urls, defaultSettings }) => ({
    id,
    name,
    type,
    description,
    urls,
    defaultSettings,
  }))
}
