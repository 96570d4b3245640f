/*
 * Gathers the models that can make pictures from the settings, the hosted service and lists per
 * provider, groups them by provider, and keeps the chosen model and aspect ratio. The settings
 * decide which lists are fetched; combineImageModels merges what has arrived, and the selection is
 * worked out from those groups on each render. useModelNames takes the same groups and turns a
 * model into the words shown for it, also for records whose model is in no list any more.
 */
import { useQueries, useQuery } from '@tanstack/react-query'
import { groupBy, pick } from 'es-toolkit'
import { useMemo, useState } from 'react'
import { useShallow } from 'zustand/shallow'
import { ModelProviderEnum } from '../../../../shared/providers/provider-records'
import { getSystemProviders } from '../../../../shared/providers/registry'
import type { ImageGeneration } from '../../../../shared/session/image-generation'
import type { Settings } from '../../../../shared/settings/settings'
import { getRatioOptionsForModel } from '../../../core/images/aspect-ratios'
import { HISTORY_IMAGE_MODEL_DISPLAY_NAMES } from '../../../core/images/image-creator'
import {
  combineImageModels,
  type ImageModelEntry,
  listKnownImageModels,
  listNeededManifests,
  loadImageModelManifest,
  providerModelToOption,
} from '../../../models/hosted/image-model-catalog'
import { hostedModelsQuery } from '../../../models/hosted/use-parlane-ai-models'
import { nameProvider } from '../../../models/settings/provider-name'
import { useLanguage, useSettingsStore } from '../../../platform/settings/current-settings'

/** The models of one provider. */
export interface ModelGroup {
  providerId: string
  label: string
  models: ImageModelEntry[]
}

type ChosenModel = ImageGeneration['model']

const HOUR = 3_600_000

/** Those whose lists of models the hosted service has for everybody. */
const LISTED = [ModelProviderEnum.Gemini, ModelProviderEnum.OpenAI] as const

/**
 * Since pick builds a new object each time, it is used through useShallow; otherwise a change of
 * any other setting would look like a change of these three.
 */
const pickImageSettings = (settings: Settings) => pick(settings, ['providers', 'customProviders', 'serviceKey'])

/** The models that people can have pictures made with, and the one that they have chosen. */
export function useImageModels() {
  const settings = useSettingsStore(useShallow(pickImageSettings))
  const language = useLanguage()
  const needed = useMemo(() => listNeededManifests(settings), [settings])
  const hosted = useQuery({
    ...hostedModelsQuery(language, settings.serviceKey),
    enabled: needed.includes(ModelProviderEnum.ParlaneAI),
  })
  const listed = useQueries({
    queries: LISTED.map(provider => ({
      queryKey: ['provider-image-models', provider, language],
      queryFn: () => loadImageModelManifest(provider, { language }),
      enabled: needed.includes(provider),
      staleTime: HOUR,
      gcTime: HOUR,
      retry: false,
    })),
    combine: results => results.map(({ data }) => data),
  })
  // A list that is not fetched, still on its way or failed may have no data, and
  // listKnownImageModels then fills in for it. The results stand in the order of LISTED, so the
  // index ties each one to its provider.
  const groups = useMemo(() => {
    const manifests = Object.fromEntries(
      LISTED.map((provider, index) => [provider, listed[index] ?? listKnownImageModels(provider)]),
    )
    const hostedModels = hosted.data?.imageModels.map(providerModelToOption)
    return groupModels(
      combineImageModels(settings, { ...manifests, [ModelProviderEnum.ParlaneAI]: hostedModels }),
      settings,
    )
  }, [settings, listed, hosted.data])

  const [chosen, setChosen] = useState<ChosenModel>()
  const [chosenRatio, setRatio] = useState<string>('auto')
  // The hosted models come first. While they are on their way nobody's own model is taken in their place: it may cost.
  const isLoading = hosted.isLoading
  // A disabled hosted query does not count as loading, so when the hosted list isn't needed the
  // first model is taken at once.
  const first = isLoading ? undefined : groups[0]?.models[0]
  // A chosen model that has left the lists gives way to the first one, or to none while loading.
  // The result is stored during render, but only if it differs, or React would render without end.
  const selected = findModel(groups, chosen) ?? first
  // What people have seen stays: another list that arrives under their hands would have them pay somebody else.
  if (selected && !(selected.provider === chosen?.provider && selected.modelId === chosen.modelId)) setChosen(selected)
  const model: ChosenModel | undefined = selected && { provider: selected.provider, modelId: selected.modelId }
  const ratios: readonly string[] = getRatioOptionsForModel(model?.modelId ?? '')
  // Derived on each render, so a ratio that the model lacks is shown and sent as auto, while
  // chosenRatio keeps its value.
  const ratio = ratios.includes(chosenRatio) ? chosenRatio : 'auto'
  const chooseModel = ({ provider, modelId }: ChosenModel) => {
    setChosen({ provider, modelId })
    // Here auto is stored when the new model lacks the ratio, so going back to the former model
    // doesn't bring the old ratio back.
    setRatio(getRatioOptionsForModel(modelId).some(option => option === ratio) ? ratio : 'auto')
  }
  return { groups, isLoading, model, ratios, ratio, chooseModel, setRatio }
}

function groupModels(entries: readonly ImageModelEntry[], settings: ProvidersOfSettings): ModelGroup[] {
  return Object.entries(groupBy(entries, ({ provider }) => provider)).map(([providerId, models]) => ({
    providerId,
    label: nameProvider(providerId, settings),
    models,
  }))
}

/**
 * Both ids have to match, since two providers may offer the same modelId. Nothing wanted finds
 * nothing.
 */
const findModel = (groups: readonly ModelGroup[], wanted: ChosenModel | undefined) =>
  groups
    .find(({ providerId }) => providerId === wanted?.provider)
    ?.models.find(({ modelId }) => modelId === wanted?.modelId)

type ProvidersOfSettings = Partial<Pick<Settings, 'providers' | 'customProviders'>>

/** How a model is called beside others. The hosted service needs no mention. */
export function useModelNames(groups: readonly ModelGroup[]) {
  const settings = useSettingsStore(useShallow((state: Settings) => pick(state, ['providers', 'customProviders'])))
  return useMemo(() => {
    const nameOfModel = (model: ChosenModel) => {
      const { provider, modelId } = model
      const known = [...(settings.customProviders ?? []), ...getSystemProviders()].find(({ id }) => id === provider)
      // The lists replace one another and are not merged: a provider's saved models, even an empty
      // list, hide the defaults.
      const models = settings.providers?.[provider]?.models ?? known?.defaultSettings?.models ?? []
      return (
        findModel(groups, model)?.nickname ||
        models.find(other => other.modelId === modelId)?.nickname ||
        modelId ||
        'Image'
      )
    }
    const addProvider = (provider: string, name: string) => {
      // A provider labelled OpenAI and a model named Pic give "OpenAI - Pic"; a hosted model of
      // that name stays "Pic".
      const label = provider === ModelProviderEnum.ParlaneAI ? '' : nameProvider(provider, settings)
      return label ? `${label} - ${name}` : name
    }
    return {
      nameModel: (model: ChosenModel) => addProvider(model.provider, nameOfModel(model)),
      /** Records outlive the lists in which their models once stood. */
      nameRecordModel(model: ChosenModel) {
        // The fixed history names come before the lists, but only for records that name a
        // provider.
        const known = model.provider ? HISTORY_IMAGE_MODEL_DISPLAY_NAMES[model.modelId] : undefined
        return addProvider(model.provider, known ?? nameOfModel(model))
      },
    }
  }, [groups, settings])
}
