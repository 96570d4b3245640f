import { type FormEvent, useState } from 'react'
import { getErrorMessage } from '../../../../shared/errors/error-status'
import { toRagModelString } from '../../../../shared/knowledge-base/model-strings'
import type { DocumentParserConfig } from '../../../../shared/settings/settings'
import { useTranslate } from '../../../locales/translate'
import { trackEvent } from '../../../platform/analytics/usage-events'
import { platform } from '../../../platform/desktop/platform'
import { invalidateKnowledgeBases } from '../../../platform/knowledge-base/knowledge-base-queries'
import { toastActions } from '../../../platform/ui-state/toasts'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { DocumentParserSelector } from './document-parser-selector'
import { KnowledgeBaseFormActions, KnowledgeBaseNameInput } from './form-parts'
import { KnowledgeBaseModelSelectors, type KnowledgeBaseModels } from './model-selectors'

interface Draft extends KnowledgeBaseModels {
  name: string
  documentParser: DocumentParserConfig
}

const EMPTY: Draft = { name: '', documentParser: { type: 'local' } }

interface CreateKnowledgeBaseProps {
  opened: boolean
  onClose: () => void
}

/** What people have entered stays when they close the dialog, until a base was made of it. */
export function CreateKnowledgeBase({ opened, onClose }: CreateKnowledgeBaseProps) {
  const t = useTranslate()
  const [draft, setDraft] = useState(EMPTY)
  const [isBusy, setBusy] = useState(false)
  const change = (changed: Partial<Draft>) => setDraft(current => ({ ...current, ...changed }))
  const { name, documentParser, embedding, rerank, vision } = draft
  const canCreate = name.trim() !== '' && embedding !== undefined && !isBusy

  const create = async (event: FormEvent) => {
    event.preventDefault()
    const embeddingModel = toRagModelString(embedding)
    if (!canCreate || !embeddingModel) return
    setBusy(true)
    try {
      const { type, mineru } = documentParser
      await platform.getKnowledgeBaseController().create({
        name,
        embeddingModel,
        rerankModel: toRagModelString(rerank),
        visionModel: toRagModelString(vision),
        documentParser: type === 'mineru' ? { type, mineru } : { type },
        providerMode: 'custom',
      })
      trackEvent('knowledge_base_created', {
        provider_mode: 'custom',
        document_parser: type,
        has_rerank_model: rerank !== undefined,
        has_vision_model: vision !== undefined,
      })
      setDraft(EMPTY)
      onClose()
      await invalidateKnowledgeBases()
    } catch (error) {
      toastActions.add(t('Failed to create knowledge base, Error: {{error}}', { error: t.any(getErrorMessage(error)) }))
    } finally {
      setBusy(false)
    }
  }
  return (
    <AdaptiveModal opened={opened} onClose={onClose} title={t('Create Knowledge Base')}>
      <form className="flex flex-col gap-4 pt-1" onSubmit={create}>
        <KnowledgeBaseNameInput value={name} onChange={name => change({ name })} autoFocus />
        <DocumentParserSelector
          parserConfig={documentParser}
          onParserConfigChange={documentParser => change({ documentParser })}
        />
        <KnowledgeBaseModelSelectors models={draft} onChange={change} />
        <KnowledgeBaseFormActions
          onCancel={onClose}
          confirmText={t('Create')}
          isConfirmDisabled={!canCreate}
          isBusy={isBusy}
        />
      </form>
    </AdaptiveModal>
  )
}
