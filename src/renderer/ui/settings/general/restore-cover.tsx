/*
 * Covers the window with a modal from the start of a restore until people restart. It holds no
 * state itself: the shared atom says whether the restore is running, with its progress and a way
 * to cancel, or done, with its warnings, and body and button follow from that. In any other state
 * the modal closes, and once it has faded out the dialog is resolved and removed. Loading this
 * module is what makes the dialog known under its name.
 */
import { useModal } from '@ebay/nice-modal-react'
import { Button, Progress } from '@mantine/core'
import { useAtomValue } from 'jotai'
import { useTranslate } from '../../../locales/translate'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { registerDialog, removeDialog } from '../../render/components/dialogs/dialogs'
import { createFreshDialog } from '../../render/components/dialogs/fresh-dialog'
import { backupRestoreAtom, restart } from './backup-restore'
import { describeProgress, describeWarnings } from './backup-texts'
import { ResultNotice } from './result-notice'

declare module '../../render/components/dialogs/dialogs' {
  interface Dialogs {
    'restoring-backup': { answer: undefined }
  }
}

/** Lies over the whole window: what people changed meanwhile could not be stored. */
const RestoreCover = createFreshDialog(() => {
  const t = useTranslate()
  const modal = useModal()
  const restore = useAtomValue(backupRestoreAtom)
  // Empty unless the restore is done, so the progress bar is what people see while it runs and
  // also when it ends without warnings.
  const warnings = restore.state === 'done' ? restore.warnings : []
  // Once this is undefined the bar stands at 100. Otherwise 3 of 12 gives 25, and a total of 0
  // counts as 1, so nothing is divided by zero.
  const progress = restore.state === 'running' ? restore.progress : undefined
  return (
    <AdaptiveModal
      opened={modal.visible && (restore.state === 'running' || restore.state === 'done')}
      onClose={() => {}}
      onExitTransitionEnd={() => {
        // Waits for the end of the transition, since removing the dialog sooner would cut its
        // fading short.
        modal.resolve()
        removeDialog(modal)
      }}
      onlyButtonsClose
      withCloseButton={false}
      title={t('Restoring data')}
    >
      {warnings.length > 0 ? (
        <ResultNotice
          kind="warning"
          title={t(
            'Backup restore is almost complete, with {{count}} warning(s). Select Continue to restart Parlane and finish restoring.',
            { count: warnings.length },
          )}
        >
          {describeWarnings(t, warnings).join('\n')}
        </ResultNotice>
      ) : (
        <>
          <Progress
            value={progress ? (progress.current / Math.max(progress.total, 1)) * 100 : 100}
            animated={restore.state === 'done'}
            aria-label={t('Restoring data')}
          />
          <p className="mt-2 min-h-5 truncate text-tint-secondary">{progress && describeProgress(t, progress)}</p>
        </>
      )}
      <AdaptiveModal.Actions>
        {restore.state === 'running' && (
          <AdaptiveModal.CloseButton onClick={restore.cancel}>{t('Cancel')}</AdaptiveModal.CloseButton>
        )}
        {restore.state === 'done' && (
          <Button ref={takeFocus} onClick={restart}>
            {t('Continue')}
          </Button>
        )}
      </AdaptiveModal.Actions>
    </AdaptiveModal>
  )
})

/** The button that had it has gone. */
const takeFocus = (button: HTMLElement | null) => button?.focus()

registerDialog('restoring-backup', RestoreCover)
