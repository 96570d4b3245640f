/*
 * Draws one image request: a placeholder until the first picture arrives, then the pictures, the
 * prompt with its model, and a notice if the run was interrupted or failed. The record's status
 * says how far the request came, and the shared id of the current generation says whether anything
 * is working on it now. The two are read together, because a record can still say 'generating'
 * when nothing runs. Actions on a picture lead to the viewer, the chosen references or the report
 * dialog.
 */
import { Button } from '@mantine/core'
import { IconPlayerPlay } from '@tabler/icons-react'
import { memo } from 'react'
import type { ImageGeneration } from '../../../../shared/session/image-generation'
import { isDirectImageSource } from '../../../core/images/image-sources'
import { addReference } from '../../../engine/pictures/chosen-references'
import { useCurrentGeneratingId } from '../../../engine/pictures/current-generation'
import { resumeImageGenerationWithFollowUp } from '../../../engine/pictures/notify-chat'
import { useTranslate } from '../../../locales/translate'
import { type ShownPicture, uiStore } from '../../../platform/ui-state/ui-store'
import { runAction } from '../../chat/message/message-actions/run-action'
import { openDialog } from '../../render/components/dialogs/dialogs'
import { ErrorCard } from './error-card'
import { ResultCard } from './result-card'

interface CreationProps {
  record: ImageGeneration
  /**
   * Comes ready to show from the parent, while the report below uses the raw provider and model
   * id.
   */
  modelName: string
}

/** One request and what has come of it so far. */
export const Creation = memo(({ record, modelName }: CreationProps) => {
  const t = useTranslate()
  // Read through a hook, so the card redraws when a generation starts or ends, even though memo
  // sees the same props.
  const generatingId = useCurrentGeneratingId()
  const { id, prompt, status, taskId, generatedImages, generatedImageThumbnails, referenceImages } = record
  const isUnfinished = status === 'generating' || status === 'pending'
  // There are three cases for an unfinished record. With its own id generating it is running; with
  // null it counts as interrupted, and Resume is offered if it has a taskId; with another record's
  // id it shows neither the running label nor the notice.
  const isRunning = isUnfinished && generatingId === id
  // Keeps the order of generatedImages, so one index fits both lists, and the viewer can page
  // through the whole set.
  const gallery = generatedImages.map(toShownPicture)
  return (
    <article className="m-auto flex w-full flex-col items-center gap-5 py-6">
      {isUnfinished && generatedImages.length === 0 && (
        <div
          className="creation-placeholder"
          role="status"
          aria-label={isRunning ? t('Generating image') : undefined}
          data-running={isRunning || undefined}
        />
      )}
      {generatedImages.length > 0 && (
        <div className="flex w-full flex-wrap items-center justify-center gap-4">
          {generatedImages.map((source, index) => (
            <ResultCard
              key={source}
              source={source}
              thumbnail={generatedImageThumbnails?.[index]}
              onView={() => {
                // The index comes from generatedImages, which has the same length; the check below
                // satisfies the type of an indexed read.
                const picture = gallery[index]
                if (picture) uiStore.getState().setPictureShow({ picture, gallery })
              }}
              onUseAsReference={() => addReference({ storageKey: source, isTempUpload: false, sourceRecordId: id })}
              onReport={() => void openDialog('report-content', { contentId: describeForReport(record) })}
            />
          ))}
        </div>
      )}
      <div className="flex max-w-2xl flex-col items-center gap-1 px-2 text-center">
        <p dir="auto" className="line-clamp-6 select-text whitespace-pre-wrap text-pretty wrap-anywhere">
          {prompt}
        </p>
        <p className="text-xs text-tint-tertiary">
          {modelName}
          {referenceImages.length > 0 && ` · ${t('{{count}} ref', { count: referenceImages.length })}`}
        </p>
      </div>
      {isUnfinished && generatingId === null && (
        <div className="flex flex-col items-center gap-2">
          <p className="text-tint-secondary">{t('Image generation interrupted')}</p>
          {taskId && (
            <Button
              leftSection={<IconPlayerPlay size={16} />}
              onClick={runAction(() => resumeImageGenerationWithFollowUp(id))}
            >
              {t('Resume Generation')}
            </Button>
          )}
        </div>
      )}
      {status === 'error' && <ErrorCard record={record} />}
    </article>
  )
})
// The component is an arrow function inside memo, so it has no name of its own for the developer
// tools.
Creation.displayName = 'Creation'

/**
 * Defined after Creation, which works because it is first called while rendering, when the module
 * has finished loading.
 */
const toShownPicture = (source: string): ShownPicture =>
  isDirectImageSource(source) ? { url: source } : { storageKey: source }

/** In English, for the people at the service. */
function describeForReport({ id, prompt, taskId, generatedImages, model }: ImageGeneration): string {
  // Parts that don't apply turn into undefined, an empty string or false, and the filter drops
  // them. A record with neither a task id nor pictures gives three lines: prompt, record id and
  // model.
  return [
    `Image generation prompt: ${prompt}`,
    `Record ID: ${id}`,
    taskId && `Task ID: ${taskId}`,
    generatedImages.length > 0 && `Images: ${generatedImages.join(', ')}`,
    `Model: ${model.provider}/${model.modelId}`,
  ]
    .filter(Boolean)
    .join('\n')
}
