// Which model paints, by what a model calls it or people do.
import type { ImageModelEntry } from '../../../models/hosted/image-model-catalog'
import { ParlaneCliUsageError } from './command-line'

const MOST_NAMED = 20

const NO_MODELS =
  'No image models are configured. Ask the user to sign in to ParlaneAI or to set up a provider with image models in Parlane Settings > Model Provider'

/**
 * The text ends up inside error messages that a model reads, so the list is capped and the rest is
 * only counted: with 22 models it names 20 and adds "and 2 more".
 */
export function describeImageModels(models: readonly ImageModelEntry[]): string {
  if (models.length === 0) return `${NO_MODELS}.`
  const names = models.slice(0, MOST_NAMED).map(describe).join(', ')
  const more = models.length - MOST_NAMED
  return `Available image models: ${names}${more > 0 ? `, and ${more} more via "parlane image models"` : ''}.`
}

const getPath = ({ provider, modelId }: ImageModelEntry) => `${provider}/${modelId}`

function describe(model: ImageModelEntry): string {
  const { modelId, nickname } = model
  // A nickname that is empty or equal to the id would add nothing, so the path stands alone.
  return nickname && nickname !== modelId ? `${getPath(model)} ("${nickname}")` : getPath(model)
}

export type ImageModelChoice = Partial<Pick<ImageModelEntry, 'provider' | 'modelId'>>

/** What the given names mean; what they leave open stays open. */
export function findImageModel(
  models: readonly ImageModelEntry[],
  { provider, model }: { provider?: string; model?: string },
): ImageModelChoice {
  const wanted = provider?.trim().toLowerCase()
  // Only a provider left out keeps the whole list. A blank one becomes an empty string, is
  // compared like any other name, and fails below if no entry matches.
  const candidates = wanted === undefined ? models : models.filter(entry => entry.provider.toLowerCase() === wanted)
  const fail = (problem: string): never => {
    throw new ParlaneCliUsageError(`Image model is not available: ${problem}`)
  }
  if (wanted !== undefined && candidates.length === 0) {
    fail(`provider "${provider}" has no configured image models. ${describeImageModels(models)}`)
  }
  // The provider is returned as the catalog spells it, so " OpenAI " becomes "openai". The model
  // id is left for completeChoice to fill.
  if (model === undefined) return { provider: candidates[0]?.provider }
  // Each test runs over all candidates before the next looser one counts. So "pen-1" finds its
  // exact id and stops there, although "Pen.1" would also fit once punctuation is dropped.
  const found = isNamed(model)
    .map(fits => candidates.filter(fits))
    .find(({ length }) => length > 0)
  const [first] = found ?? []
  if (!found || !first) {
    return fail(`"${model}". ${describeImageModels(models)} Pass the exact model id (optionally with --provider).`)
  }
  // Distinct ids are counted, not entries. The same id at two providers is therefore no ambiguity,
  // and the first in the list is taken.
  if (new Set(found.map(({ modelId }) => modelId)).size > 1) {
    const paths = found.map(getPath).join(', ')
    throw new ParlaneCliUsageError(`Image model "${model}" is ambiguous: ${paths}. Pass the exact model id.`)
  }
  return { provider: first.provider, modelId: first.modelId }
}

/**
 * Only ASCII letters and digits survive, so "***" or a name wholly in another script becomes
 * empty.
 */
const normalize = (text: string) => text.toLowerCase().replace(/[^a-z0-9]/g, '')

/** The surest way first. */
function isNamed(name: string): ((model: ImageModelEntry) => boolean)[] {
  const lower = name.trim().toLowerCase()
  const normalized = normalize(name)
  // The last test refuses an empty normalized name, which would otherwise match any model whose
  // nickname also shrinks to nothing.
  return [
    ({ modelId }) => modelId === name,
    ({ modelId }) => modelId.toLowerCase() === lower,
    ({ nickname }) => nickname.trim().toLowerCase() === lower,
    ({ modelId, nickname }) => normalized !== '' && [modelId, nickname].map(normalize).includes(normalized),
  ]
}

/** Completes a choice with the first model that fits; what there is no model for stays open. */
export function completeChoice(models: readonly ImageModelEntry[], choice: ImageModelChoice): ImageModelChoice {
  // The comparison is exact, so a choice needs the catalog's own spelling, as findImageModel
  // returns it. An open field fits every entry: with only "custom-a" given, its first model is
  // taken.
  const fits = (model: ImageModelEntry) =>
    (!choice.provider || model.provider === choice.provider) && (!choice.modelId || model.modelId === choice.modelId)
  const { provider, modelId } = models.find(fits) ?? {}
  return { provider: choice.provider ?? provider, modelId: choice.modelId ?? modelId }
}
