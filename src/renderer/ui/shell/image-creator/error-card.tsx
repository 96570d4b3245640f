/*
 * Explains why an image request failed and offers a retry. The record's error code is sorted into
 * one of three cases: a string listed in ITEM_ERRORS, a number the hosted service's error class
 * has details for, or anything else, which falls back to the record's own error text. Ids for
 * tracing the failure are shown with the two known cases, not with the fallback.
 */
import { ActionIcon, Button } from '@mantine/core'
import { IconAlertCircle, IconCheck, IconCopy, IconRefresh } from '@tabler/icons-react'
import { ParlaneAIAPIError } from '../../../../shared/errors/hosted-service-errors'
import type { ImageGeneration } from '../../../../shared/session/image-generation'
import { useCurrentGeneratingId } from '../../../engine/pictures/current-generation'
import { retryGeneration } from '../../../engine/pictures/make-pictures'
import type { PlainTextKey } from '../../../locales/text-keys'
import { useTranslate } from '../../../locales/translate'
import { runAction } from '../../chat/message/message-actions/run-action'
import { AppTooltip } from '../../render/components/app-tooltip'
import { useCopied } from '../../render/components/use-copied'
import { ParlaneAIErrorMessage } from '../../render/error-notices/hosted-error-text'

/** What a picture of the hosted service can fail for. */
const ITEM_ERRORS: Readonly<Record<string, PlainTextKey>> = {
  image_content_moderation_blocked: 'Content not allowed. Please modify your request and try again.',
  ai_provider_error: 'The AI provider is temporarily unavailable. Please try again later.',
  image_generation_failed: 'Image generation failed. Please try again.',
}

/** Says why there is no picture, and makes another attempt. */
export function ErrorCard({ record }: { record: ImageGeneration }) {
  const t = useTranslate()
  // True while any record is being generated, so Retry shows as loading even if the run belongs to
  // another request.
  const isBusy = useCurrentGeneratingId() !== null
  // A missing error becomes an empty string, so the fallback has a text to hand to t.any.
  const { id, error = '', errorCode, errorItemUuid, taskId, model } = record
  // A string code that is not in the table gives undefined and is then treated as unknown.
  const itemError = typeof errorCode === 'string' ? ITEM_ERRORS[errorCode] : undefined
  // For example, 'image_generation_failed' is known through the table and shows its translated
  // sentence. A number is known if getDetail finds something for it, and ParlaneAIErrorMessage
  // then draws the text. An unlisted string such as 'abc' is neither, so the raw error appears.
  const isKnown = itemError !== undefined || (typeof errorCode === 'number' && !!ParlaneAIAPIError.getDetail(errorCode))
  // Holds one line for each id the record has. With a taskId of 7 and no UUID it is 'Task ID: 7';
  // with neither it is empty, and the block is left out.
  const traces = [errorItemUuid && `UUID: ${errorItemUuid}`, taskId && `Task ID: ${taskId}`].filter(Boolean).join('\n')
  return (
    <section role="alert" className="flex w-full max-w-md flex-col gap-3 rounded-lg bg-wash-error p-4">
      <h2 className="flex items-center gap-2 font-semibold text-tint-error">
        <IconAlertCircle size={18} className="shrink-0" aria-hidden />
        {t('Generation Failed')}
      </h2>
      <div className="select-text whitespace-pre-wrap wrap-anywhere" dir="auto">
        {itemError && t(itemError)}
        {isKnown && typeof errorCode === 'number' && (
          <ParlaneAIErrorMessage errorCode={errorCode} model={model.modelId} trackingSource="image_creator" />
        )}
        {!isKnown && t.any(error)}
      </div>
      {isKnown && traces && <Traces text={traces} />}
      <Button
        className="self-start"
        variant="default"
        leftSection={<IconRefresh size={16} />}
        loading={isBusy}
        onClick={runAction(() => retryGeneration(id))}
      >
        {t('Retry')}
      </Button>
    </section>
  )
}

/** What the service's own people ask for. */
function Traces({ text }: { text: string }) {
  const t = useTranslate()
  const { copied, copy } = useCopied(text)
  // Serves as both tooltip and accessible name, so the two change together once the text is
  // copied.
  const label = copied ? t('Copied') : t('Copy')
  return (
    <div className="flex items-start gap-2 text-xs text-tint-tertiary">
      <p className="min-w-0 flex-1 select-text whitespace-pre-wrap wrap-anywhere" dir="ltr">
        {text}
      </p>
      <AppTooltip label={label}>
        <ActionIcon size={24} aria-label={label} onClick={runAction(copy)}>
          {copied ? <IconCheck size={14} /> : <IconCopy size={14} />}
        </ActionIcon>
      </AppTooltip>
    </div>
  )
}
