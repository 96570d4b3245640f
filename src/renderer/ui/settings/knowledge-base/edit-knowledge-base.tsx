/*
 * Lets people rename a knowledge base, change its rerank and vision models, or delete it. The
 * outer component tracks whether something was edited, and the inner form holds the drafts. Saving
 * and deleting both go through store, which blocks a second run, refreshes the list of bases and
 * closes the dialog, or shows a toast and lets people try again. Bases on hosted models offer only
 * the name for editing.
 */
import { type FormEvent, useState } from 'react'
import { parseKnowledgeBaseModelString, toRagModelString } from '../../../../shared/knowledge-base/model-strings'
import type { KnowledgeBase } from '../../../../shared/knowledge-base/requests'
import type { ModelSelection } from '../../../../shared/settings/settings'
import { useTranslate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'
import { invalidateKnowledgeBases } from '../../../platform/knowledge-base/knowledge-base-queries'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { openDialog } from '../../render/components/dialogs/dialogs'
import { toastError } from '../../render/error-notices/toast-error'
import {
  DocumentParserDisplay,
  KnowledgeBaseFormActions,
  KnowledgeBaseNameInput,
  KnowledgeBaseParlaneAIInfo,
} from './form-parts'
import { usesHostedModels } from './hosted-models'
import { KnowledgeBaseModelSelectors, type KnowledgeBaseModels } from './model-selectors'

interface EditKnowledgeBaseProps {
  base: KnowledgeBase
  opened: boolean
  onClose: () => void
}

export function EditKnowledgeBase({ base, opened, onClose }: EditKnowledgeBaseProps) {
  const t = useTranslate()
  const [isEdited, setEdited] = useState(false)
  const close = () => {
    // The card keeps this component mounted while the dialog is closed, so the flag would survive.
    // Without the reset, the next opening would begin as if something were already edited.
    setEdited(false)
    onClose()
  }
  return (
    <AdaptiveModal opened={opened} onClose={close} onlyButtonsClose={isEdited} title={t('Edit Knowledge Base')}>
      <EditForm base={base} onClose={close} onEdit={() => setEdited(true)} />
    </AdaptiveModal>
  )
}

interface EditFormProps extends Omit<EditKnowledgeBaseProps, 'opened'> {
  onEdit: () => void
}

function EditForm({ base, onClose, onEdit }: EditFormProps) {
  const t = useTranslate()
  // The base is read only when the form mounts. If a refetch brings a new base object meanwhile,
  // what people have typed stays.
  const [name, setName] = useState(base.name)
  const [models, setModels] = useState<KnowledgeBaseModels>(() => ({
    embedding: readModel(base.embeddingModel),
    rerank: readModel(base.rerankModel),
    vision: readModel(base.visionModel),
  }))
  const [isBusy, setBusy] = useState(false)
  const controller = platform.getKnowledgeBaseController()

  /** Closes the dialog, unless it fails: then people learn why and can try again. */
  const store = async (change: () => Promise<void>, describeFailure: (reason?: string) => string) => {
    // Enter submits the form too, so the guard sits here and covers saving and deleting alike.
    if (isBusy) return
    setBusy(true)
    try {
      await change()
      await invalidateKnowledgeBases()
      onClose()
    } catch (error) {
      toastError(error, describeFailure)
      // Only a failure clears the flag. After a success it stays set, so the next opening needs a
      // freshly mounted form.
      setBusy(false)
    }
  }
  const save = (event: FormEvent) => {
    event.preventDefault()
    // The embedding model isn't sent, as its selector is disabled here. A rerank or vision model
    // without a selection goes out as an empty string, not as a missing key.
    const change = {
      id: base.id,
      name,
      rerankModel: toRagModelString(models.rerank) ?? '',
      visionModel: toRagModelString(models.vision) ?? '',
    }
    void store(
      () => controller.update(change),
      (error = '') => t('Failed to update knowledge base, Error: {{error}}', { error }),
    )
  }
  const remove = async () => {
    const isWanted = await openDialog('confirm', {
      title: t('Delete Knowledge Base'),
      message: [
        `${t('Are you sure you want to delete the knowledge base')} "${base.name}"?`,
        t('This action cannot be undone. All documents and their embeddings will be permanently deleted.'),
      ].join('\n\n'),
      confirmText: t('Delete'),
      danger: true,
    })
    // Whoever declines is back in the form with the drafts untouched, as store hasn't run yet.
    if (!isWanted) return
    void store(
      () => controller.delete(base.id),
      (error = '') => t('Failed to delete knowledge base, Error: {{error}}', { error }),
    )
  }
  return (
    <form className="flex flex-col gap-4" onSubmit={save}>
      <KnowledgeBaseNameInput
        label={t('Name')}
        value={name}
        onChange={changed => {
          setName(changed)
          onEdit()
        }}
        autoFocus
      />
      {usesHostedModels(base) ? (
        <KnowledgeBaseParlaneAIInfo />
      ) : (
        <>
          <DocumentParserDisplay parserType={base.documentParser?.type} />
          <KnowledgeBaseModelSelectors
            isEmbeddingDisabled
            models={models}
            onChange={changed => {
              // Merged into the latest state, so a model that the change doesn't mention keeps its
              // selection.
              setModels(current => ({ ...current, ...changed }))
              onEdit()
            }}
          />
        </>
      )}
      <KnowledgeBaseFormActions onCancel={onClose} confirmText={t('Save')} isBusy={isBusy} onDelete={remove} />
    </form>
  )
}

/**
 * Null, empty text and text that can't be parsed all give undefined, which the form treats as no
 * selection.
 */
function readModel(text: string | null): ModelSelection | undefined {
  const parsed = text ? parseKnowledgeBaseModelString(text) : null
  return parsed ? { provider: parsed.providerId, model: parsed.modelId } : undefined
}
