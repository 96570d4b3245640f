import { Button } from '@mantine/core'
import { IconPlus, IconRefresh, IconRestore } from '@tabler/icons-react'
import { useState } from 'react'
import type { ProviderBaseInfo, ProviderModelInfo } from '../../../../shared/providers/provider-records'
import { useTranslate } from '../../../locales/translate'
import { getModelSettingUtil } from '../../../models/settings/model-setting-util'
import { getLogger } from '../../../platform/logging/logger'
import { useProviderSettings } from '../../../platform/settings/current-settings'
import { toastActions } from '../../../platform/ui-state/toasts'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { openDialog } from '../../render/components/dialogs/dialogs'
import { TestId } from '../../test-ids'
import '../models/model-edit'
import { ModelList } from '../models/model-list'
import { useProviderModels } from './use-provider-models'

const log = getLogger('provider-settings')

/** The models that are offered of a provider. */
export function ProviderModels({ provider }: { provider: ProviderBaseInfo }) {
  const t = useTranslate()
  const { models, records, changeModels, resetModels } = useProviderModels(provider)
  const { candidates, isFetching, fetch, forget } = useFetchedModels(provider)
  const add = async () => {
    const model = await openDialog('model-edit', { providerId: provider.id })
    if (!model) return
    changeModels(list => {
      if (!list.some(({ modelId }) => modelId === model.modelId)) return [...list, model]
      toastActions.add(t('already existed'))
      return list
    })
  }
  const edit = async (listed: ProviderModelInfo) => {
    const model = { ...listed, ...records.find(({ modelId }) => modelId === listed.modelId) }
    const edited = await openDialog('model-edit', { providerId: provider.id, model })
    if (edited) changeModels(list => list.map(other => (other.modelId === edited.modelId ? edited : other)))
  }
  const remove = (modelId: string) => changeModels(list => list.filter(model => model.modelId !== modelId))
  return (
    <section className="flex flex-col gap-3">
      <div className="flex flex-wrap items-center gap-2">
        <h3 className="me-auto font-semibold">{t('Model')}</h3>
        <Button
          size="compact-sm"
          variant="default"
          leftSection={<IconPlus size={15} />}
          data-testid={TestId.settings.providerModelNew}
          onClick={() => void add()}
        >
          {t('New')}
        </Button>
        <Button
          size="compact-sm"
          variant="default"
          leftSection={<IconRestore size={15} />}
          data-testid={TestId.settings.providerModelReset}
          onClick={resetModels}
        >
          {t('Reset')}
        </Button>
        <Button
          size="compact-sm"
          variant="default"
          leftSection={<IconRefresh size={15} />}
          loading={isFetching}
          data-testid={TestId.settings.providerModelFetch}
          onClick={() => void fetch()}
        >
          {t('Fetch')}
        </Button>
      </div>
      <ModelList
        label={t('Model')}
        models={models}
        providerId={provider.id}
        onEditModel={model => void edit(model)}
        onDeleteModel={remove}
      />
      <AdaptiveModal opened={candidates.isShown} onClose={forget} title={t('Models')} size="lg">
        <div className="-m-1 flex max-h-[65dvh] flex-col p-1">
          <ModelList
            label={t('Models')}
            models={candidates.models}
            providerId={provider.id}
            showSearch
            choice={{
              chosenIds: models.map(({ modelId }) => modelId),
              add: model => changeModels(list => [...list.filter(other => other.modelId !== model.modelId), model]),
              remove,
            }}
          />
        </div>
      </AdaptiveModal>
    </section>
  )
}

/** What the provider, the catalogue and the user's own list have to offer. */
function useFetchedModels(provider: ProviderBaseInfo) {
  const t = useTranslate()
  const { providerSettings } = useProviderSettings(provider.id)
  const [isFetching, setFetching] = useState(false)
  // The list stays while its dialog fades away.
  const [candidates, setCandidates] = useState<{ isShown: boolean; models: ProviderModelInfo[] }>({
    isShown: false,
    models: [],
  })
  const fetch = async () => {
    setFetching(true)
    try {
      const util = getModelSettingUtil(provider.id, provider.isCustom ? provider.type : undefined)
      const models = await util.getMergeOptionGroups({ ...provider.defaultSettings, ...providerSettings })
      if (models.length) setCandidates({ isShown: true, models })
      else toastActions.add(t('Failed to fetch models'))
    } catch (error) {
      log.error('Failed to fetch models', error)
      toastActions.add(t('Failed to fetch models'))
    } finally {
      setFetching(false)
    }
  }
  const forget = () => setCandidates(({ models }) => ({ isShown: false, models }))
  return { candidates, isFetching, fetch, forget }
}
