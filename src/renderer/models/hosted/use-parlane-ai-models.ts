import { queryOptions, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import type { ProviderModelInfo } from '../../../shared/providers/provider-records'
import { rendererApplication } from '../../platform/application'
import { getLogger } from '../../platform/logging/logger'
import { useLanguage, useSettingsStore } from '../../platform/settings/current-settings'
import { mergeProviderSettings } from '../../platform/settings/provider-settings'
import {
  type HostedModelList,
  modelListToProviderModels,
  type RemoteModelInfo,
  toProviderModelInfo,
} from '../lists/hosted-models'
import { getModelManifest, getParlaneAIModelList, type ParlaneAIModelList } from './model-lists'

const log = getLogger('hosted-models')

export const HOSTED_PROVIDER_ID = 'parlane-ai'

const HOUR = 3_600_000

/** Which models the hosted service has. It is asked when somebody wants to know, and the settings keep the answer. */
export function hostedModelsQuery(language: string, serviceKey = '') {
  return queryOptions({
    queryKey: ['parlane-ai-models', language, hash(serviceKey)],
    async queryFn() {
      const request = { serviceKey: serviceKey || undefined, language }
      const [manifest, list] = await Promise.all([
        getModelManifest({ ...request, aiProvider: HOSTED_PROVIDER_ID }),
        getParlaneAIModelList(request).catch(error => {
          log.error('[ParlaneAI model_list] failed', error)
          return null
        }),
      ])
      const hostedList = list && toHostedModelList(list)
      const grouped = modelListToProviderModels(hostedList ?? undefined)
      const models = grouped.length ? grouped : manifest.models.map(toProviderModelInfo)
      if (models.length) storeModels(models, serviceKey)
      return { models, list: hostedList, imageModels: manifest.imageModels.map(toImageModelInfo) }
    },
    enabled: false,
    staleTime: HOUR,
    gcTime: HOUR,
    retry: false,
  })
}

/** The models of the hosted service: those that were fetched, else those that the settings remember. */
export function useParlaneAIModels() {
  const language = useLanguage()
  const serviceKey = useSettingsStore(settings => settings.serviceKey)
  const stored = useSettingsStore(settings => settings.providers?.[HOSTED_PROVIDER_ID])
  const { data, isFetching, error, refetch } = useQuery(hostedModelsQuery(language, serviceKey))
  const allParlaneAIModels = data?.models ?? stored?.models ?? NO_MODELS
  const parlaneAIModels = useMemo(
    () => allParlaneAIModels.filter(({ modelId }) => !stored?.excludedModels?.includes(modelId)),
    [allParlaneAIModels, stored?.excludedModels],
  )
  return {
    allParlaneAIModels,
    /** Without those that people have hidden. */
    parlaneAIModels,
    parlaneAIImageModels: data?.imageModels ?? NO_MODELS,
    parlaneAIModelList: data?.list ?? undefined,
    isFetching,
    error,
    refetch,
  }
}

const NO_MODELS: ProviderModelInfo[] = []

/** In groups for a picker; in one without a name when only the settings know them. Nothing for people without a key. */
export function useHostedModelList(): HostedModelList | undefined {
  const hasKey = useSettingsStore(settings => !!settings.serviceKey)
  const { parlaneAIModelList, allParlaneAIModels } = useParlaneAIModels()
  return useMemo(() => {
    if (!hasKey) return undefined
    return parlaneAIModelList ?? (allParlaneAIModels.length ? toOneGroup(allParlaneAIModels) : undefined)
  }, [hasKey, parlaneAIModelList, allParlaneAIModels])
}

function toOneGroup(models: ProviderModelInfo[]): HostedModelList {
  const listed = models.map(({ modelId, nickname, ...model }) => ({
    ...model,
    modelId,
    modelName: nickname || modelId,
    costLevel: '',
    description: '',
    access: { available: true },
  }))
  return {
    provider: PROVIDER,
    groups: [{ id: '', modelIds: models.map(({ modelId }) => modelId) }],
    models: Object.fromEntries(listed.map(model => [model.modelId, model])),
  }
}

const PROVIDER = { id: HOSTED_PROVIDER_ID, name: 'ParlaneAI' }

/** Chats know the service by this id, whatever it calls itself. */
const toHostedModelList = ({ groups, models }: ParlaneAIModelList): HostedModelList => ({
  provider: PROVIDER,
  groups,
  models,
})

const toImageModelInfo = (model: RemoteModelInfo): ProviderModelInfo => ({
  ...toProviderModelInfo(model),
  type: model.type ?? 'image',
})

/** An answer for somebody who has signed out meanwhile is of no use. */
function storeModels(models: ProviderModelInfo[], serviceKey: string) {
  const { settings } = rendererApplication
  if ((settings.getSettings().serviceKey ?? '') !== serviceKey) return
  settings.updateSettings(current => mergeProviderSettings(current, HOSTED_PROVIDER_ID, { models }))
}

/** Stands for a key where the key itself must not be. */
function hash(text: string): string {
  let value = 5381
  for (let index = 0; index < text.length; index++) value = (Math.imul(value, 33) ^ text.charCodeAt(index)) >>> 0
  return value.toString(36)
}
