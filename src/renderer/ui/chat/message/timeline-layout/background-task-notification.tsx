/*
 * Shows a small centred notice that a background image task has ended, with its outcome and how
 * long it took. It keeps no state and draws only from the task's status and elapsed time.
 */
import { IconInfoCircle, IconPhoto } from '@tabler/icons-react'
import type { MessageBackgroundTask } from '../../../../../shared/session/message'
import { useTranslate } from '../../../../locales/translate'
import { formatElapsedTime } from './step-timing'

interface BackgroundTaskNotificationProps {
  /**
   * Two fields are enough, so a caller need not have the whole task at hand.
   */
  task: Pick<MessageBackgroundTask, 'status' | 'elapsedMs'>
  className?: string
}

/** Stands in place of the message by which the program tells the model that its task has ended. */
export function BackgroundTaskNotificationUI({ task, className = '' }: BackgroundTaskNotificationProps) {
  const t = useTranslate()
  // Any status other than "failed" reads as success, so a task that is still running should not be
  // passed in.
  const isFailed = task.status === 'failed'
  return (
    <div className={`flex justify-center ${className}`.trim()}>
      <p
        role="status"
        className="flex items-center gap-1.5 rounded-2xl border border-line bg-background-secondary px-3 py-1 text-xs text-tint-secondary"
      >
        {isFailed ? (
          <IconInfoCircle size={14} className="text-tint-error" />
        ) : (
          <IconPhoto size={14} className="text-tint-success" />
        )}
        {isFailed ? t('Image generation failed') : t('Image generated')}
        <span className="text-tint-tertiary">
          · {t('Waited {{time}}', { time: formatElapsedTime(task.elapsedMs) })}
        </span>
      </p>
    </div>
  )
}
