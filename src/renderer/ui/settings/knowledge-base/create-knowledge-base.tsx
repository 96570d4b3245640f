/*
 * A modal form that creates a knowledge base. All input is merged into one draft, and each render
 * derives from it the mode, the models and whether creating is possible, together with the sign-in
 * state, the hosted models and the default embedding model of the settings. Submitting sends the
 * result to the knowledge base controller. On success the draft is emptied, the dialog closed and
 * the knowledge base queries are invalidated; if creating fails, a toast says so and the input
 * stays.
 */
import { type FormEvent, useState } from 'react'
import { toRagModelString } from '../../../../shared/knowledge-base/model-strings'
import type { KnowledgeBaseProviderMode } from '../../../../shared/knowledge-base/requests'
import type { DocumentParserConfig } from '../../../../shared/settings/settings'
import { useTranslate } from '../../../locales/translate'
import { trackEvent } from '../../../platform/analytics/track-event'
import { platform } from '../../../platform/desktop/platform'
import { invalidateKnowledgeBases } from '../../../platform/knowledge-base/knowledge-base-queries'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { toastError } from '../../render/error-notices/toast-error'
import { DocumentParserSelector } from './document-parser-selector'
import {
  KnowledgeBaseFormActions,
  KnowledgeBaseNameInput,
  KnowledgeBaseParlaneAIInfo,
  KnowledgeBaseProviderModeSelect,
} from './form-parts'
import { useHostedModels } from './hosted-models'
import { KnowledgeBaseModelSelectors, type KnowledgeBaseModels } from './model-selectors'

interface Draft extends KnowledgeBaseModels {
  name: string
  /** Until people choose, the hosted service for those who are signed in there. */
  providerMode?: KnowledgeBaseProviderMode
  documentParser: DocumentParserConfig
}

/**
 * Names neither a mode nor models, so after a reset the defaults worked out below apply again.
 */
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
  // Merges into the latest draft, not the one of this render, so two changes in quick succession
  // don't undo each other.
  const change = (changed: Partial<Draft>) => setDraft(current => ({ ...current, ...changed }))
  const defaultEmbedding = useSettingsStore(settings => settings.defaultEmbeddingModel)
  // The default embedding model stands in only while the draft has none. It isn't written into the
  // draft, so a change of that setting still shows until people pick a model.
  const { name, documentParser, embedding = defaultEmbedding, rerank, vision } = draft
  const { isSignedIn, models: hosted, isMissing } = useHostedModels()
  // Without a sign-in the mode is custom whatever the draft says. The draft keeps the choice,
  // which counts again after signing in.
  const mode = isSignedIn ? (draft.providerMode ?? 'parlane-ai') : 'custom'
  const models =
    mode === 'parlane-ai'
      ? hosted
      : { embedding: toRagModelString(embedding), rerank: toRagModelString(rerank), vision: toRagModelString(vision) }
  // The hosted models can be undefined, and then nothing can be created in that mode. Reranking
  // and vision models are optional.
  const canCreate = name.trim() !== '' && Boolean(models?.embedding) && !isBusy

  const create = async (event: FormEvent) => {
    event.preventDefault()
    // Covers submits that don't come from the button, and narrows the embedding model to one that
    // is there.
    if (!canCreate || !models?.embedding) return
    // The hosted mode sends the local parser even if the draft still holds another one from the
    // custom mode. The MinerU settings go along only if that parser is chosen, though the draft
    // may keep a token for longer.
    const { type, mineru } = mode === 'custom' ? documentParser : { type: 'local' as const, mineru: undefined }
    setBusy(true)
    try {
      await platform.getKnowledgeBaseController().create({
        name,
        embeddingModel: models.embedding,
        rerankModel: models.rerank,
        visionModel: models.vision,
        documentParser: type === 'mineru' ? { type, mineru } : { type },
        providerMode: mode,
      })
      // Tells which mode and parser were used and whether there are optional models, but neither
      // their names nor that of the base.
      trackEvent('knowledge_base_created', {
        providerMode: mode,
        parser: type,
        hasRerankModel: Boolean(models.rerank),
        hasVisionModel: Boolean(models.vision),
      })
      setDraft(EMPTY)
      onClose()
      // Comes after closing, so the dialog doesn't stay open for it. The form remains busy until
      // it is through, which keeps a second base from being created meanwhile.
      await invalidateKnowledgeBases()
    } catch (error) {
      toastError(error, (reason = '') => t('Failed to create knowledge base, Error: {{error}}', { error: reason }))
    } finally {
      setBusy(false)
    }
  }
  return (
    <AdaptiveModal opened={opened} onClose={onClose} title={t('Create Knowledge Base')}>
      <form className="flex flex-col gap-4 pt-1" onSubmit={create}>
        <KnowledgeBaseNameInput value={name} onChange={name => change({ name })} autoFocus />
        <KnowledgeBaseProviderModeSelect
          mode={mode}
          onChange={providerMode => change({ providerMode })}
          isHostedDisabled={!isSignedIn}
        />
        {mode === 'parlane-ai' ? (
          <KnowledgeBaseParlaneAIInfo hasError={isMissing} />
        ) : (
          <>
            <DocumentParserSelector
              parserConfig={documentParser}
              onParserConfigChange={documentParser => change({ documentParser })}
            />
            <KnowledgeBaseModelSelectors models={{ embedding, rerank, vision }} onChange={change} />
          </>
        )}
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
