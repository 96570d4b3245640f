/*
 * Offers the three model choices of a knowledge base: embedding, which is required, and the
 * optional rerank and vision models. The fields keep no state here; the current choices come in
 * from the owner, and each change goes back to it as an object with a single key.
 */
import type { ModelSelection } from '../../../../shared/settings/settings'
import { useTranslate } from '../../../locales/translate'
import { getProvidersWithKey } from '../../../models/lists/offered-providers'
import { ModelField } from '../models/model-field'
import { hasVision, isOfType } from '../models/model-kinds'

export interface KnowledgeBaseModels {
  /**
   * An undefined choice makes the field show its autoText: "Select Model" here, "None" for the two
   * optional ones.
   */
  embedding?: ModelSelection
  rerank?: ModelSelection
  vision?: ModelSelection
}

interface KnowledgeBaseModelSelectorsProps {
  models: KnowledgeBaseModels
  /**
   * Gets only what has changed, such as { rerank } after a choice in the second field. The owner
   * has to merge it into its models, since replacing them with it would drop the other two.
   */
  onChange: (changed: KnowledgeBaseModels) => void
  /** The vectors of a base all come from one model. */
  isEmbeddingDisabled?: boolean
}

/**
 * Built once for the module, so that the fields get the same filter function on every render.
 */
const isEmbedding = isOfType('embedding')
const isRerank = isOfType('rerank')

/** What reads, finds and sorts the texts of a base. */
export function KnowledgeBaseModelSelectors(props: KnowledgeBaseModelSelectorsProps) {
  const { models, onChange, isEmbeddingDisabled = false } = props
  const t = useTranslate()
  return (
    <>
      <ModelField
        label={t('Embedding Model')}
        hint={t('Finds texts by their meaning. Add one in Settings → Model Provider, on the page of a provider.')}
        choice={models.embedding}
        onChoose={embedding => onChange({ embedding })}
        autoText={t('Select Model')}
        required
        disabled={isEmbeddingDisabled}
        modelFilter={isEmbedding}
        getProviders={getProvidersWithKey}
      />
      <ModelField
        label={t('Rerank Model (optional)')}
        hint={t('Used to get more accurate search results')}
        choice={models.rerank}
        onChoose={rerank => onChange({ rerank })}
        autoText={t('None')}
        modelFilter={isRerank}
        getProviders={getProvidersWithKey}
      />
      <ModelField
        label={t('Vision Model (optional)')}
        hint={t('Used to preprocess image files, requires models with vision capabilities enabled')}
        choice={models.vision}
        onChoose={vision => onChange({ vision })}
        autoText={t('None')}
        modelFilter={hasVision}
        getProviders={getProvidersWithKey}
      />
    </>
  )
}
