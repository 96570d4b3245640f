/*
 * Shows the pictures of one generation record, with pulsing squares for those still to come and a
 * line of text that tells how the task stands until it is done. The state is worked out anew on
 * each render from the record and the id of the generation now running, and it decides which parts
 * appear: the error text, the advice to ask again, or the button to resume. That button hands the
 * record's id and the target to the engine, and reads the same running id to know when it has to
 * wait.
 */
import { Button } from '@mantine/core'
import { IconPlayerPlay } from '@tabler/icons-react'
import type { ImageGeneration } from '../../../../../shared/session/image-generation'
import type { MessageImagePart } from '../../../../../shared/session/message'
import { isDirectImageSource } from '../../../../core/images/image-sources'
import { useCurrentGeneratingId } from '../../../../engine/pictures/current-generation'
import { type FollowUpTarget, resumeImageGenerationWithFollowUp } from '../../../../engine/pictures/notify-chat'
import { useTranslate } from '../../../../locales/translate'
import { getLogger } from '../../../../platform/logging/logger'
import { AppTooltip } from '../../../render/components/app-tooltip'
import { toastError } from '../../../render/error-notices/toast-error'
import { PictureRow } from '../attachments/message-picture'
import { describeImageTask, getImageTaskState } from './image-task-state'

const log = getLogger('tool-calls')

interface MadeImagesProps {
  record: ImageGeneration
  /** The call that they were asked for in. */
  target: FollowUpTarget
}

/** The pictures that a model has asked for, and what becomes of those that are not there yet. */
export function MadeImages({ record, target }: MadeImagesProps) {
  const t = useTranslate()
  const { id, generatedImages, imageGenerateNum = 1, error } = record
  // The hook is called on each render, as hooks must be. Its id tells whether the generation now
  // under way is the one of this record.
  const state = getImageTaskState({ record, isCurrent: useCurrentGeneratingId() === id })
  // While the task runs, the gap is filled up to the number asked for: with 4 asked for and 1
  // there, 3 squares follow. More pictures than asked for would give a negative number, so it
  // stops at 0. In the other states nothing more is announced.
  const missing = state === 'running' ? Math.max(0, imageGenerateNum - generatedImages.length) : 0
  return (
    <div className="flex flex-col gap-2">
      {generatedImages.length + missing > 0 && (
        <div className="flex flex-wrap gap-2">
          {generatedImages.length > 0 && <PictureRow parts={generatedImages.map(toPart)} compact={false} />}
          {Array.from({ length: missing }, (_, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: one is like the other
            <ImageToCome key={index} />
          ))}
        </div>
      )}
      {state !== 'done' && (
        <p role="status" className={`text-sm ${state === 'failed' ? 'text-tint-error' : 'text-tint-secondary'}`}>
          {describeImageTask(state, t)}
        </p>
      )}
      {state === 'failed' && error && (
        <p
          dir="auto"
          className="line-clamp-6 text-sm whitespace-pre-wrap wrap-anywhere text-tint-secondary select-text"
        >
          {t.any(error)}
        </p>
      )}
      {state === 'interrupted' && (
        <p className="text-sm text-tint-secondary">
          {t('The original task cannot be resumed. Please send a new image generation request.')}
        </p>
      )}
      {state === 'resumable' && <ResumeButton recordId={id} target={target} />}
    </div>
  )
}

/**
 * The height comes from a style variable, or is 12.5rem where none is set, and the width follows
 * from the square shape.
 */
const ImageToCome = () => (
  <span className="aspect-square h-[var(--message-picture-height,12.5rem)] animate-pulse rounded-md bg-background-hover" />
)

/**
 * A source that can be shown directly goes into the part as its address. Anything else is taken
 * for a key in storage.
 */
const toPart = (source: string): MessageImagePart =>
  isDirectImageSource(source) ? { type: 'image', storageKey: '', url: source } : { type: 'image', storageKey: source }

interface ResumeButtonProps {
  recordId: string
  target: FollowUpTarget
}

function ResumeButton({ recordId, target }: ResumeButtonProps) {
  const t = useTranslate()
  // Any running generation blocks the button, not just one of this record.
  const isBusy = useCurrentGeneratingId() !== null
  const resume = async () => {
    // A click handler's promise is awaited by nobody, so a failure has to be caught here to reach
    // the log and the user. The toast puts the reason on a second line, and leaves that line out
    // when there is no reason.
    try {
      await resumeImageGenerationWithFollowUp(recordId, target)
    } catch (error) {
      log.error('Failed to resume CLI image generation:', error)
      toastError(error, reason => [t('Unable to resume image generation.'), reason].filter(Boolean).join('\n'))
    }
  }
  return (
    <AppTooltip label={isBusy && t('Another image is being generated. Please wait.')}>
      <Button
        size="compact-sm"
        variant="default"
        className="self-start"
        leftSection={<IconPlayerPlay size={14} />}
        disabled={isBusy}
        onClick={resume}
      >
        {t('Resume Generation')}
      </Button>
    </AppTooltip>
  )
}
