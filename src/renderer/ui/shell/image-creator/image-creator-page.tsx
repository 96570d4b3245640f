/*
 * Lets people write a prompt, add reference pictures and have one picture made, with earlier
 * records beside it. The current record id and the chosen references live outside the component,
 * the words live in the browser's field, and only small flags are React state. Opening a record or
 * starting anew sets the id, the references and the words together, so that they match. Sending
 * takes the references and clears the field first, then asks for the picture, and gives both back
 * when that fails.
 */
import './image-creator.css'
import { ActionIcon, Button } from '@mantine/core'
import { IconHistory } from '@tabler/icons-react'
import { useCallback, useEffect, useRef, useState } from 'react'
import type { ImageGeneration } from '../../../../shared/session/image-generation'
import { replaceReferences, takeReferences } from '../../../engine/pictures/chosen-references'
import { setCurrentRecordId, useCurrentRecordId } from '../../../engine/pictures/current-generation'
import { requireHostedCredential, shouldUseAsyncPath } from '../../../engine/pictures/hosted-pictures'
import { createAndGenerate, type PictureRequest } from '../../../engine/pictures/make-pictures'
import { useImageGenerationRecord } from '../../../engine/pictures/picture-records'
import { useTranslate } from '../../../locales/translate'
import { focusMessageInput } from '../../../platform/ui-state/message-input'
import { toastActions } from '../../../platform/ui-state/toasts'
import { runAction } from '../../chat/message/message-actions/run-action'
import { BottomSheet } from '../../render/components/bottom-sheet'
import { Page } from '../../render/frame/page'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { Creation } from './creation'
import { EmptyState } from './empty-state'
import { History } from './history'
import { PromptBox } from './prompt-box'
import { useImageModels, useModelNames } from './use-image-models'

/** Where people have pictures made outside of chats. */
export function ImageCreatorPage() {
  const t = useTranslate()
  const isSmall = useIsSmallScreen()
  const models = useImageModels()
  const { nameModel, nameRecordModel } = useModelNames(models.groups)
  const recordId = useCurrentRecordId()
  // While an id is set and its record is still undefined, the stage below stays blank. The empty
  // state needs a null id or a null record, so it doesn't flash up before a record is there.
  const { data: record } = useImageGenerationRecord(recordId)
  const [isPanelShown, showPanel] = useState(true)
  const [isSheetOpen, openSheet] = useState(false)
  // The browser's own field holds what is written, so a key press draws nothing again.
  const field = useRef<HTMLTextAreaElement>(null)
  const [hasText, setHasText] = useState(false)
  // Setting the value from code fires no input event, so hasText has to be set along with it, or
  // the Send button would keep its old state. Words of nothing but spaces count as none.
  const write = useCallback((text: string) => {
    if (field.current) field.current.value = text
    setHasText(text.trim() !== '')
  }, [])
  useEffect(() => {
    const forgetReferences = () => replaceReferences([])
    forgetReferences() // Some may have come when people had left already.
    return forgetReferences
  }, [])

  const openRecord = useCallback(
    (opened: ImageGeneration) => {
      setCurrentRecordId(opened.id)
      // No sourceRecordId is given here, so references that are sent again from an opened record
      // add no parent.
      replaceReferences(opened.referenceImages.map(storageKey => ({ storageKey, isTempUpload: false })))
      write(opened.prompt)
      openSheet(false)
    },
    [write],
  )
  const startAnew = useCallback(() => {
    setCurrentRecordId(null)
    replaceReferences([])
    write('')
    openSheet(false)
    focusMessageInput()
  }, [write])

  const { model, ratio } = models
  // Serves both the written prompt and the prompts of EmptyState, which don't pass through send,
  // so the model is checked here too. A missing model ends in a toast and a normal return, not in
  // an error.
  const begin = async (request: Pick<PictureRequest, 'prompt' | 'referenceImages' | 'parentIds' | 'aspectRatio'>) => {
    if (!model) return toastActions.add(t('Please select a model'))
    // Comes first, so that an error here stops before createAndGenerate is called.
    if (shouldUseAsyncPath(model.provider)) requireHostedCredential()
    await createAndGenerate({ ...request, model, imageGenerateNum: 1 })
  }
  const send = async () => {
    const text = field.current?.value ?? ''
    if (!text.trim()) return
    // Has to stand before takeReferences: begin would return without an error, the catch would not
    // run, and words and references would be gone.
    if (!model) return toastActions.add(t('Please select a model'))
    // From here on they belong to the record. People may leave the page, or write on.
    const { references, putBack } = takeReferences()
    write('')
    // Each source record counts once, and references without one drop out: sources a, none, a, b
    // give [a, b]. With no source at all, parentIds is undefined and not an empty list.
    const parents = new Set(references.flatMap(({ sourceRecordId }) => sourceRecordId ?? []))
    try {
      // Without await a rejection would pass by the catch below.
      await begin({
        prompt: text.trim(),
        referenceImages: references.map(({ storageKey }) => storageKey),
        parentIds: parents.size > 0 ? [...parents] : undefined,
        aspectRatio: ratio,
      })
    } catch (error) {
      putBack()
      // Words written in the meantime win over the ones that failed.
      if (!field.current?.value) write(text)
      throw error
    }
  }
  const history = { nameModel: nameRecordModel, onOpen: openRecord, onNew: startAnew }
  return (
    <Page
      title={t('Image Creator')}
      right={
        isSmall ? (
          <ActionIcon aria-label={t('History')} onClick={() => openSheet(true)}>
            <IconHistory size={20} />
          </ActionIcon>
        ) : (
          <Button
            size="compact-sm"
            variant={isPanelShown ? 'light' : 'subtle'}
            color="parlane-secondary"
            leftSection={<IconHistory size={16} />}
            aria-expanded={isPanelShown}
            onClick={() => showPanel(!isPanelShown)}
          >
            {t('History')}
          </Button>
        )
      }
    >
      <div className="flex h-full overflow-hidden">
        <div className="flex min-w-0 flex-1 flex-col">
          <div className="creator-stage flex min-h-0 flex-1 flex-col overflow-y-auto px-4">
            {record ? (
              <Creation key={record.id} record={record} modelName={nameRecordModel(record.model)} />
            ) : (
              (recordId === null || record === null) && (
                <EmptyState
                  isMissingModel={!models.isLoading && !model}
                  isReady={model !== undefined}
                  onChoose={prompt => runAction(() => begin({ prompt, referenceImages: [], aspectRatio: 'auto' }))()}
                />
              )
            )}
          </div>
          <PromptBox
            field={field}
            hasText={hasText}
            onHasText={setHasText}
            models={models}
            modelName={model && nameModel(model)}
            onSend={runAction(send)}
            onNew={startAnew}
          />
        </div>
        {!isSmall && (
          <aside className="history-panel" data-open={isPanelShown} inert={!isPanelShown} aria-label={t('History')}>
            <History {...history} onClose={() => showPanel(false)} />
          </aside>
        )}
      </div>
      {isSmall && (
        <BottomSheet opened={isSheetOpen} onClose={() => openSheet(false)} label={t('History')} maxHeight={70}>
          <div className="flex h-[60dvh] flex-col">
            <History {...history} />
          </div>
        </BottomSheet>
      )}
    </Page>
  )
}
