import type { PlainTextKey } from '../../../locales/text-keys'
import { useTranslate } from '../../../locales/translate'
import type { ModelFilter } from '../../../models/lists/model-search'
import { getProvidersWithKey } from '../../../models/lists/offered-providers'
import { setSettings, useSettingsStore } from '../../../platform/settings/current-settings'
import { TestId } from '../../test-ids'
import { ModelField } from '../models/model-field'
import { hasVision, isOfType } from '../models/model-kinds'

interface Choice {
  setting:
    | 'defaultChatModel'
    | 'threadNamingModel'
    | 'searchTermConstructionModel'
    | 'ocrModel'
    | 'defaultEmbeddingModel'
    | 'defaultRerankModel'
  label: PlainTextKey
  hint: PlainTextKey
  /** What happens without a choice; where it is missing, the hosted service helps out for those who use it. */
  auto?: PlainTextKey
  /** For kinds of model that few providers have; without it chat models are listed. */
  modelFilter?: ModelFilter
  getProviders?: typeof getProvidersWithKey
  testId?: string
}

const CHOICES: readonly Choice[] = [
  {
    setting: 'defaultChatModel',
    label: 'Default Chat Model',
    hint: 'Parlane will use this model as the default for new chats.',
    auto: 'Auto (Use Last Used)',
    testId: TestId.settings.defaultChatModel,
  },
  {
    setting: 'threadNamingModel',
    label: 'Default Thread Naming Model',
    hint: 'Parlane will automatically use this model to rename threads.',
    auto: 'Auto (Use Chat Model)',
  },
  {
    setting: 'searchTermConstructionModel',
    label: 'Search Term Construction Model',
    hint: 'Parlane will automatically use this model to construct search term.',
    auto: 'Auto (Use Chat Model)',
  },
  {
    setting: 'ocrModel',
    label: 'OCR Model',
    hint: 'Parlane OCRs images with this model and sends the text to models without image support.',
    modelFilter: hasVision,
  },
  {
    setting: 'defaultEmbeddingModel',
    label: 'Default Embedding Model',
    hint: 'When selected, Parlane will use this model instead of the automatic ParlaneAI embedding model.',
    modelFilter: isOfType('embedding'),
    getProviders: getProvidersWithKey,
  },
  {
    setting: 'defaultRerankModel',
    label: 'Default Reranking Model',
    hint: 'When selected, Parlane will use this model instead of the automatic ParlaneAI reranking model.',
    modelFilter: isOfType('rerank'),
    getProviders: getProvidersWithKey,
  },
]

/** The models that the program takes where nobody has chosen one for the task at hand. */
export function DefaultModelsPage() {
  const t = useTranslate()
  return (
    <div className="flex flex-col gap-6">
      <h2 className="text-xl font-semibold">{t('Default Models')}</h2>
      {CHOICES.map(choice => (
        <DefaultModel key={choice.setting} {...choice} />
      ))}
    </div>
  )
}

function DefaultModel({ setting, label, hint, auto, modelFilter, getProviders, testId }: Choice) {
  const t = useTranslate()
  const chosen = useSettingsStore(settings => settings[setting])
  const hasHostedService = useSettingsStore(({ serviceKey }) => !!serviceKey)
  return (
    <ModelField
      label={t(label)}
      hint={t(hint)}
      choice={chosen}
      onChoose={model => setSettings({ [setting]: model })}
      autoText={t(auto ?? (hasHostedService ? 'Auto (Use ParlaneAI)' : 'None'))}
      modelFilter={modelFilter}
      getProviders={getProviders}
      testId={testId}
    />
  )
}
