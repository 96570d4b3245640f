/*
 * Shows the models that a provider offers and lets people reset them, fetch candidates and, where
 * the caller allows it, describe or edit one themselves. The offered list belongs to the caller:
 * additions and removals leave through callbacks and come back as a new `models` prop. Only the
 * fetched candidates and the loading flag live here, in `useCandidates`. A successful fetch opens
 * a dialog over those candidates, in which the ids of the offered models are passed as the chosen
 * ones.
 */
import { Button } from '@mantine/core'
import { IconPlus, IconRefresh, IconRestore } from '@tabler/icons-react'
import { useState } from 'react'
import type { ProviderModelInfo } from '../../../../shared/providers/provider-records'
import { useTranslate } from '../../../locales/translate'
import { getLogger } from '../../../platform/logging/logger'
import { toastActions } from '../../../platform/ui-state/toasts'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { TestId } from '../../test-ids'
import { ModelList } from './model-list'

interface ModelManagementProps {
  providerId: string
  /** Those that are offered in chats. */
  models: ProviderModelInfo[]
  /** All that could be. */
  fetchModels: () => Promise<ProviderModelInfo[]>
  /**
   * Takes effect at once, as `removeModel` does: the candidates dialog has no save step, and
   * closing it takes nothing back.
   */
  addModel: (model: ProviderModelInfo) => void
  removeModel: (modelId: string) => void
  resetModels: () => void
  /** Only where people may describe models themselves. */
  createModel?: () => void
  /**
   * Goes to the offered list alone; the candidates in the dialog can be chosen but not edited.
   */
  editModel?: (model: ProviderModelInfo) => void
}

const log = getLogger('provider-settings')

/** Which models of a provider are offered. */
export function ModelManagement(props: ModelManagementProps) {
  const { providerId, models, fetchModels, addModel, removeModel, resetModels, createModel, editModel } = props
  const t = useTranslate()
  const { candidates, isFetching, fetch, forget } = useCandidates(fetchModels)
  return (
    <section className="flex flex-col gap-3">
      <div className="flex flex-wrap items-center gap-2">
        <h3 className="me-auto font-semibold">{t('Model')}</h3>
        {createModel && (
          <Button
            size="compact-sm"
            variant="default"
            leftSection={<IconPlus size={15} />}
            data-testid={TestId.settings.providerModelNew}
            onClick={createModel}
          >
            {t('New')}
          </Button>
        )}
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
        providerId={providerId}
        onEditModel={editModel}
        onDeleteModel={removeModel}
      />
      <AdaptiveModal opened={candidates.isShown} onClose={forget} title={t('Models')} size="lg">
        <div className="-m-1 flex max-h-[65dvh] flex-col p-1">
          <ModelList
            label={t('Models')}
            models={candidates.models}
            providerId={providerId}
            showSearch
            choice={{ chosenIds: models.map(({ modelId }) => modelId), add: addModel, remove: removeModel }}
          />
        </div>
      </AdaptiveModal>
    </section>
  )
}

function useCandidates(fetchModels: () => Promise<ProviderModelInfo[]>) {
  const t = useTranslate()
  const [isFetching, setFetching] = useState(false)
  // The list stays while its dialog fades away.
  const [candidates, setCandidates] = useState<{ isShown: boolean; models: ProviderModelInfo[] }>({
    isShown: false,
    models: [],
  })
  // Catches a failed request itself, which is why the button can drop the promise with `void`.
  const fetch = async () => {
    setFetching(true)
    try {
      const models = await fetchModels()
      // An empty answer is treated like a failure: a message appears, the dialog stays shut and
      // the candidates of an earlier fetch are left as they were.
      if (models.length) setCandidates({ isShown: true, models })
      else toastActions.add(t('Failed to fetch models'))
    } catch (error) {
      log.error('Failed to fetch models', error)
      toastActions.add(t('Failed to fetch models'))
    } finally {
      // Runs after an answer, an empty answer and an error alike, or the button would go on
      // loading after a failure.
      setFetching(false)
    }
  }
  // Turns off `isShown` and carries the models over. With 12 candidates the closing dialog still
  // draws 12, and the next successful fetch replaces them.
  const forget = () => setCandidates(({ models }) => ({ isShown: false, models }))
  return { candidates, isFetching, fetch, forget }
}
