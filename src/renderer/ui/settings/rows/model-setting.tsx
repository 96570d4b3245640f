/*
 * Lets people choose the model for one setting. The kind of model that the row names picks an
 * entry of OFFERS, which narrows what ModelField lists. The text that stands for no choice depends
 * on the row and on whether a service key is stored.
 */
import type { ModelSelection } from '../../../../shared/settings/settings'
import type { ModelControl } from '../../../core/settings/setting-row'
import type { PlainTextKey } from '../../../locales/text-keys'
import { useTranslate } from '../../../locales/translate'
import type { ModelFilter } from '../../../models/lists/model-search'
import { getProvidersWithKey } from '../../../models/lists/offered-providers'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { ModelField } from '../models/model-field'
import { hasVision, isOfType } from '../models/model-kinds'

interface Offer {
  /** For kinds of model that few providers have; without it chat models are listed. */
  modelFilter?: ModelFilter
  getProviders?: typeof getProvidersWithKey
}

/**
 * A Record over all kinds, so a new kind doesn't compile until it has an entry here. The entry is
 * spread into ModelField; for chat it is empty, so neither property is passed.
 */
const OFFERS: Record<ModelControl['models'], Offer> = {
  chat: {},
  vision: { modelFilter: hasVision },
  embedding: { modelFilter: isOfType('embedding'), getProviders: getProvidersWithKey },
  rerank: { modelFilter: isOfType('rerank'), getProviders: getProvidersWithKey },
}

interface ModelSettingProps extends ModelControl {
  label: PlainTextKey
  description?: PlainTextKey
  /**
   * Undefined means that nobody has chosen. onChoose takes undefined as well, which brings the
   * setting back to that.
   */
  chosen: ModelSelection | undefined
  onChoose: (model: ModelSelection | undefined) => void
  testId?: string
}

/** The model that the program takes for a task where nobody has chosen one. */
export function ModelSetting(props: ModelSettingProps) {
  const { models, auto, label, description, chosen, onChoose, testId } = props
  const t = useTranslate()
  // An absent or empty key counts as no service. This matters only if the row gives no auto text,
  // as that one comes first; otherwise a key leads to the automatic text and no key to 'None'.
  const hasHostedService = useSettingsStore(({ serviceKey }) => !!serviceKey)
  return (
    <ModelField
      {...OFFERS[models]}
      label={t(label)}
      hint={description && t(description)}
      choice={chosen}
      onChoose={onChoose}
      autoText={t(auto ?? (hasHostedService ? 'Auto (Use ParlaneAI)' : 'None'))}
      testId={testId}
    />
  )
}
