import { omitBy } from 'es-toolkit'
import type { ProviderBaseInfo, ProviderModelInfo } from '../../../../shared/providers/provider-records'
import { useTranslate } from '../../../locales/translate'
import { getModelSettingUtil } from '../../../models/settings/model-setting-util'
import { useProviderSettings } from '../../../platform/settings/current-settings'
import { toastActions } from '../../../platform/ui-state/toasts'
import { openDialog } from '../../render/components/dialogs/dialogs'
import '../models/model-edit'
import { ModelManagement } from '../models/model-management'
import { useProviderModels } from './use-provider-models'

/** The models that are offered of a provider. */
export function ProviderModels({ provider }: { provider: ProviderBaseInfo }) {
  const t = useTranslate()
  const { providerSettings } = useProviderSettings(provider.id)
  const { models, records, changeModels, resetModels } = useProviderModels(provider)
  const create = async () => {
    const model = await openDialog('model-edit', { providerId: provider.id })
    if (!model) return
    changeModels(list => {
      if (!list.some(({ modelId }) => modelId === model.modelId)) return [...list, model]
      toastActions.add(t('already existed'))
      return list
    })
  }
  const edit = async (listed: ProviderModelInfo) => {
    const record = records.find(({ modelId }) => modelId === listed.modelId)
    // What people have set, and where they have set nothing, what the list shows.
    const model = { ...listed, ...omitUnset(record) }
    const edited = await openDialog('model-edit', { providerId: provider.id, model })
    if (edited) changeModels(list => list.map(other => (other.modelId === edited.modelId ? edited : other)))
  }
  return (
    <ModelManagement
      providerId={provider.id}
      models={models}
      // What the provider, the catalogue and the user's own list have to offer.
      fetchModels={() =>
        getModelSettingUtil(provider.id, provider.isCustom ? provider.type : undefined).getMergeOptionGroups({
          ...provider.defaultSettings,
          ...omitUnset(providerSettings),
        })
      }
      addModel={model => changeModels(list => [...list.filter(other => other.modelId !== model.modelId), model])}
      removeModel={modelId => changeModels(list => list.filter(model => model.modelId !== modelId))}
      resetModels={resetModels}
      createModel={() => void create()}
      editModel={model => void edit(model)}
    />
  )
}

/** What lies below shows through where people have set nothing, or have taken it back. */
const omitUnset = <T extends object>(record: T | undefined) => omitBy(record ?? {}, value => value === undefined)
