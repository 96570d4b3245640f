/*
 * Asks which threads, which format and whether all branches of the current chat are wanted, then
 * closes at once while the export goes on by itself. Scope and format live in atoms outside the
 * dialog and so outlast it, while the checkbox is state of the component. Cancelling and exporting
 * both end in the same closing step. From there toasts carry the progress and a failure.
 */
import { useModal } from '@ebay/nice-modal-react'
import { Alert, Button, Checkbox } from '@mantine/core'
import { atom, useAtom, useAtomValue } from 'jotai'
import { useState } from 'react'
import { translate, useTranslate } from '../../../locales/translate'
import { getLogger } from '../../../platform/logging/logger'
import { currentSessionIdAtom } from '../../../platform/ui-state/current-session'
import { toastActions } from '../../../platform/ui-state/toasts'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { AdaptiveSelect } from '../../render/components/adaptive-select'
import { registerDialog } from '../../render/components/dialogs/dialogs'
import { createFreshDialog } from '../../render/components/dialogs/fresh-dialog'
import { EXPORT_FORMATS, EXPORT_SCOPES, type ExportChoice, exportSessionChat } from './export-session-chat'

/**
 * Declaration merging adds the name of this dialog to the shared list of types. Its answer is
 * undefined, as whoever opens it learns nothing of the choice.
 */
declare module '../../render/components/dialogs/dialogs' {
  interface Dialogs {
    'export-chat': { answer: undefined }
  }
}

const log = getLogger('export-chat')

/** Chosen the last time. Whether all branches are wanted is asked anew. */
const scopeAtom = atom<ExportChoice['scope']>('all_threads')
/**
 * Kept in memory alone, so the program begins with HTML again after a restart.
 */
const formatAtom = atom<ExportChoice['format']>('HTML')

const ExportChat = createFreshDialog(() => {
  const t = useTranslate()
  const modal = useModal()
  const sessionId = useAtomValue(currentSessionIdAtom)
  const [scope, setScope] = useAtom(scopeAtom)
  const [format, setFormat] = useAtom(formatAtom)
  const [allBranches, setAllBranches] = useState(false)
  // Resolving without a value gives the undefined answer declared above. Hiding comes on top of
  // that, as it is what changes `modal.visible`.
  const close = () => {
    modal.resolve()
    void modal.hide()
  }
  const start = () => {
    // Not awaited, so that the dialog can close at once; `exportAndTell` catches a failed export
    // itself. Without a current session the dialog closes and nothing is exported.
    if (sessionId) void exportAndTell(sessionId, { scope, format, allBranches })
    close()
  }
  return (
    <AdaptiveModal opened={modal.visible} onClose={close} title={t('Export Chat')}>
      <div className="flex flex-col gap-4">
        <Alert color="parlane-warning">
          {t('Exports are for viewing only. Use Settings → Backup if you need a backup you can restore.')}
        </Alert>
        <AdaptiveSelect
          label={t('Scope')}
          value={scope}
          data={EXPORT_SCOPES.map(value => ({ value, label: t(SCOPE_NAMES[value]) }))}
          allowDeselect={false}
          onChange={value => setScope(EXPORT_SCOPES.find(known => known === value) ?? scope)}
        />
        <AdaptiveSelect
          label={t('Format')}
          value={format}
          data={EXPORT_FORMATS}
          allowDeselect={false}
          onChange={value => setFormat(EXPORT_FORMATS.find(known => known === value) ?? format)}
        />
        <Checkbox
          label={t('Export all branches')}
          checked={allBranches}
          onChange={event => setAllBranches(event.currentTarget.checked)}
        />
      </div>
      <AdaptiveModal.Actions>
        <AdaptiveModal.CloseButton onClick={close} />
        <Button onClick={start}>{t('Export')}</Button>
      </AdaptiveModal.Actions>
    </AdaptiveModal>
  )
})

/**
 * Has a key for each of `EXPORT_SCOPES`, so a new scope needs its name here too. It may stand
 * below the component because it is read only while that renders, when the module has already run.
 */
const SCOPE_NAMES = { all_threads: 'All threads', current_thread: 'Current thread' } as const

/** The dialog has closed by then, so notices tell how it goes. Where the file lies is told when it has been saved. */
async function exportAndTell(sessionId: string, choice: ExportChoice): Promise<void> {
  // The endless duration keeps the notice up however long the export takes, so what `add` returns
  // is needed to take it down again.
  const notice = toastActions.add(translate('Exporting...'), Number.POSITIVE_INFINITY)
  try {
    await exportSessionChat(sessionId, choice)
  } catch (error) {
    log.error('The chat could not be exported:', error)
    toastActions.add(translate('Export failed'))
  } finally {
    // Runs after success and failure alike; without it the endless notice would stay. The failure
    // has a toast of its own, which this leaves alone.
    toastActions.remove(notice)
  }
}

// Happens as the module is loaded. As nothing is exported from here, importing it for this effect
// is enough.
registerDialog('export-chat', ExportChat)
