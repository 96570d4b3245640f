import type { ProviderBaseInfo } from './provider-records'

/**
 * All that the program knows about one built-in provider. The registry itself reads only the fields named here;
 * the model layer adds its own members to this interface from its own file.
 */
export interface ProviderDefinition extends Omit<ProviderBaseInfo, 'isCustom' | 'iconUrl'> {
  readonly id: string
}

/** One registry per process, filled while the provider modules load. */
export const providerRegistry = new Map<string, ProviderDefinition>()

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

/** The descriptive half of every definition, for screens that list them beside the user's own providers. */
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
