import type { ModelProviderEnum, ProviderBaseInfo, ProviderSettings } from './provider-records'

/**
 * What a built-in provider is: plain data, since the page's first screens need names and lists of models. How it is
 * asked stands apart, in the model layer, which is large and loaded later.
 */
export interface ProviderDefinition<Id extends string = string> extends Omit<ProviderBaseInfo, 'isCustom' | 'iconUrl'> {
  readonly id: Id
  /** Stands before the names of its models, as in "Claude API (Opus)"; its name does so without one. */
  label?: string
  /** Names a model where that takes more than the label, to which nothing leaves it. */
  getDisplayName?: (
    modelId: string,
    settings: ProviderSettings | undefined,
    sessionType: string | undefined,
  ) => string | undefined | Promise<string | undefined>
  /** The provider's key in the public catalogue of models. */
  modelsDevProviderId?: string
  /** Models of that catalogue which the program offers when the provider lists none itself. */
  curatedModelIds?: readonly string[]
}

/**
 * One that ships with the program. An id outside the enumeration is taken for a provider of the user, whose models tell
 * their formats themselves: that is wanted for one of them alone.
 */
export type BuiltInProvider = ProviderDefinition<ModelProviderEnum | 'github-copilot'>
