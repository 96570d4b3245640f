/*
 * Draws the input card of the image creator: reference pictures on top, the text field with its
 * Send or Stop button, and a row for model, aspect ratio, upload and a new start. The text stays
 * in the DOM field, which the parent reaches through a ref; typing only reports upward whether
 * there is any. Pictures come in by file dialog, drop or paste, and these ways all end in
 * addFiles, whose pendingCount holds back sending until it is zero. Sending itself, with its
 * checks for text and model, is the parent's work.
 */
import '../../chat/input/input-box.css'
import { ActionIcon } from '@mantine/core'
import {
  IconArrowUp,
  IconAspectRatio,
  IconChevronDown,
  IconPhotoPlus,
  IconPlayerStopFilled,
  IconPlus,
  IconSparkles,
} from '@tabler/icons-react'
import { type ClipboardEvent, type KeyboardEvent, type RefObject, useRef } from 'react'
import { cancelGeneration, useCurrentGeneratingId } from '../../../engine/pictures/current-generation'
import { useTranslate } from '../../../locales/translate'
import { InputBoxID, messageInputID } from '../../../platform/ui-state/message-input'
import { ProviderAvatar } from '../../chat/input/model-picker/provider-avatar'
import { useFileDrop } from '../../render/components/use-file-drop'
import { ModelIcon } from '../../render/model-icon/model-icon'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { ChoiceMenu } from './choice-menu'
import { ProviderLinks } from './provider-links'
import { ReferenceStrip } from './reference-strip'
import type { useImageModels } from './use-image-models'
import { useReferenceUpload } from './use-reference-upload'

interface PromptBoxProps {
  /**
   * Created by the parent, which reads the text from it on sending and writes into it when a
   * record is opened or sending fails.
   */
  field: RefObject<HTMLTextAreaElement | null>
  /** Whether the field has words. */
  hasText: boolean
  /**
   * Called on input events with the result for the trimmed text, so a field with only spaces
   * reports false.
   */
  onHasText: (hasText: boolean) => void
  models: ReturnType<typeof useImageModels>
  /**
   * Undefined without a model; the model button then says that models are loading or that there
   * are none, and its row may wrap.
   */
  modelName: string | undefined
  onSend: () => void
  onNew: () => void
}

export function PromptBox({ field, hasText, onHasText, models, modelName, onSend, onNew }: PromptBoxProps) {
  const t = useTranslate()
  const isSmall = useIsSmallScreen()
  // True while a picture is being made, which turns Send into Stop and keeps Enter from sending
  // another.
  const isGenerating = useCurrentGeneratingId() !== null
  const fileInput = useRef<HTMLInputElement>(null)
  const { pendingCount, addFiles } = useReferenceUpload()
  // Opens the dialog of the hidden file input; the upload button and the add tile of
  // ReferenceStrip both come here.
  const pickFiles = () => fileInput.current?.click()
  const drop = useFileDrop(files => void addFiles(files))
  const { model, groups, ratio, ratios } = models
  // Enter doesn't pass through the button with its disabled state, so the guard is needed here as
  // well. Empty text and a missing model are not checked here but in the parent's onSend.
  const send = () => {
    // A picture that is still on its way would be missing.
    if (!isGenerating && pendingCount === 0) onSend()
  }
  const handleKey = (event: KeyboardEvent) => {
    // Shift+Enter stays a line break, and an Enter that confirms a word in an input method must
    // not send half a sentence.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    // Runs before the checks for repeat and sending, so Enter adds no line break even while
    // nothing can be sent.
    event.preventDefault()
    // A key held down fires again and again; only its first press sends.
    if (!event.repeat) send()
  }
  const pastePictures = (event: ClipboardEvent) => {
    const files = [...event.clipboardData.files]
    // Some programs put both text and a picture of it on the clipboard. Where there is plain text
    // the browser pastes as usual, and the same goes for a clipboard without files.
    if (files.length === 0 || event.clipboardData.getData('text/plain')) return
    event.preventDefault()
    void addFiles(files)
  }
  // Only auto is translated; a ratio such as 16:9 is shown as it is.
  const nameRatio = (value: string) => (value === 'auto' ? t('Auto') : value)
  const sendLabel = isGenerating ? t('Stop') : t('Send')
  return (
    <div id={InputBoxID} className="input-box conversation-width pb-2">
      <input
        ref={fileInput}
        type="file"
        accept="image/*"
        multiple
        hidden
        onChange={({ currentTarget }) => {
          // The files are copied into an array before the input is emptied, because emptying it
          // also drops its selection. Without a list of files the array is simply empty.
          void addFiles([...(currentTarget.files ?? [])])
          currentTarget.value = '' // The same file can be chosen again.
        }}
      />
      <div className="input-card" data-drop={drop.isOver || undefined} {...drop.handlers}>
        <ReferenceStrip pendingCount={pendingCount} onAdd={pickFiles} />
        <div className="flex items-end gap-2 px-3 pt-3">
          <textarea
            ref={field}
            id={messageInputID}
            className="message-editor max-h-[calc(6*var(--line))]"
            aria-label={t('Describe the image you want to create...')}
            placeholder={t('Describe the image you want to create...')}
            // biome-ignore lint/a11y/noAutofocus: writing is what people come for
            autoFocus={!isSmall}
            onInput={({ currentTarget }) => onHasText(currentTarget.value.trim() !== '')}
            onKeyDown={handleKey}
            onPaste={pastePictures}
          />
          <ActionIcon
            size={36}
            radius="xl"
            variant="filled"
            color="parlane-brand"
            className="shrink-0"
            aria-label={sendLabel}
            disabled={!isGenerating && (!hasText || !model || pendingCount > 0)}
            onClick={isGenerating ? cancelGeneration : send}
          >
            {isGenerating ? <IconPlayerStopFilled size={16} /> : <IconArrowUp size={20} stroke={2.25} />}
          </ActionIcon>
        </div>
        {/* A long name is shortened; that there is no model has to be read in full. */}
        <div className={`@container flex items-center gap-1 p-2 ${modelName ? '' : 'flex-wrap'}`}>
          <ChoiceMenu
            title={t('Select Model')}
            width={280}
            value={model?.modelId}
            chosenSection={model?.provider}
            sections={groups.map(({ providerId, label, models }) => ({
              id: providerId,
              heading: (
                <span className="flex items-center gap-2">
                  <ProviderAvatar provider={providerId} providerName={label} size={14} />
                  {label}
                </span>
              ),
              choices: models.map(({ modelId, nickname }) => ({
                value: modelId,
                label: nickname,
                icon: <ModelIcon modelId={modelId} providerId={providerId} size={16} />,
              })),
            }))}
            onChoose={(modelId, provider) => models.chooseModel({ provider, modelId })}
            empty={!models.isLoading && <ProviderLinks />}
          >
            <button type="button" className="creator-tool min-w-0 shrink">
              <IconSparkles size={16} className="shrink-0" aria-hidden data-ornament />
              {modelName ? (
                <span dir="auto" className="max-w-30 truncate @lg:max-w-60">
                  {modelName}
                </span>
              ) : (
                <span className="whitespace-normal text-start text-xs/tight">
                  {models.isLoading ? t('Loading...') : t('No models available')}
                </span>
              )}
              <IconChevronDown size={14} className="shrink-0" aria-hidden data-ornament />
            </button>
          </ChoiceMenu>
          <ChoiceMenu
            title={t('Aspect Ratio')}
            value={ratio}
            sections={[{ id: 'ratios', choices: ratios.map(value => ({ value, label: nameRatio(value) })) }]}
            onChoose={models.setRatio}
          >
            <button
              type="button"
              className="creator-tool"
              aria-label={t('{{label}}: {{value}}', { label: t('Aspect Ratio'), value: nameRatio(ratio) })}
            >
              <IconAspectRatio size={16} className="shrink-0" aria-hidden data-ornament />
              <span>{nameRatio(ratio)}</span>
            </button>
          </ChoiceMenu>
          <button type="button" className="creator-tool" onClick={pickFiles}>
            <IconPhotoPlus size={16} className="shrink-0" aria-hidden />
            <span className="@max-lg:sr-only">{t('Upload')}</span>
          </button>
          <span className="flex-1" />
          <button type="button" className="creator-tool" onClick={onNew}>
            <IconPlus size={16} className="shrink-0" aria-hidden />
            <span className="@max-lg:sr-only">{t('New Creation')}</span>
          </button>
        </div>
      </div>
      <p className="pt-1.5 text-center text-xs text-tint-tertiary">
        {t('AI-generated images may not be accurate. Review output carefully.')}
      </p>
    </div>
  )
}
