/*
 * Asks how many chats at the top of the list to keep and archives the others. The number lives in
 * an atom outside the dialog, so the next opening starts with it. Confirming archives first, then
 * closes the dialog and offers to undo with the ids that came back; if archiving fails, the dialog
 * stays open and a toast says so.
 */
import { useModal } from '@ebay/nice-modal-react'
import { Button, Input } from '@mantine/core'
import { atom, useAtom } from 'jotai'
import { type ChangeEvent, useEffect, useState } from 'react'
import { archiveSessionList } from '../../../../engine/actions/session-list'
import { RichText } from '../../../../locales/rich-text'
import { translate, useTranslate } from '../../../../locales/translate'
import { trackingEvent } from '../../../../platform/analytics/tracking-event'
import { rendererApplication } from '../../../../platform/application'
import { getLogger } from '../../../../platform/logging/logger'
import { toastActions } from '../../../../platform/ui-state/toasts'
import { TestId } from '../../../test-ids'
import { AdaptiveModal } from '../adaptive-modal'
import { showSessionArchiveUndo } from '../archive-undo'
import { createFreshDialog } from './fresh-dialog'

/**
 * Adds this dialog's name to the shared type of dialogs. Its answer is undefined, which is why
 * close resolves without a value.
 */
declare module './dialogs' {
  interface Dialogs {
    'clear-session-list': { answer: undefined }
  }
}

const log = getLogger('clear-session-list')

/** How many chats stay, as chosen the last time. */
const keepAtom = atom(100)

/** Archives every chat of the list but the first ones. */
export const ClearSessionList = createFreshDialog(() => {
  const t = useTranslate()
  const modal = useModal()
  const [keep, setKeep] = useAtom(keepAtom)
  const [busy, setBusy] = useState(false)
  // Runs when visibility changes, so an opening is counted once, however often the number is
  // edited.
  useEffect(() => {
    if (modal.visible) trackingEvent('clear_conversation_list_window')
  }, [modal.visible])

  const close = () => {
    modal.resolve()
    void modal.hide()
  }
  // Anything but digits is ignored and the field keeps its number: '12a' changes nothing, '050'
  // becomes 50. An emptied field counts as 0.
  const edit = (event: ChangeEvent<HTMLInputElement>) => {
    const text = event.currentTarget.value.trim()
    if (/^\d*$/.test(text)) setKeep(Number(text))
  }
  const archive = async () => {
    setBusy(true)
    try {
      const archivedIds = await archiveSessionList(keep)
      trackingEvent('clear_conversation_list')
      close()
      // Nothing was archived, for instance because the list was no longer than the number kept, so
      // there is nothing to undo.
      if (archivedIds.length === 0) return
      const { sessions } = rendererApplication
      // No openSession is passed, so a successful undo shows no further toast.
      showSessionArchiveUndo({ t: translate, restore: () => sessions.restoreSessions(archivedIds) })
    } catch (error) {
      log.error('The chats could not be archived:', error)
      toastActions.add(t('Failed to archive chat. Please try again.'))
    } finally {
      // Also reached after the early return and after a failure, so the button never keeps
      // spinning.
      setBusy(false)
    }
  }
  return (
    <AdaptiveModal opened={modal.visible} onClose={close} title={t('Clear Conversation List')}>
      <div className="leading-9 text-tint-secondary">
        <RichText
          text="Keep only the Top <input /> Conversations in List and Archive the Rest"
          elements={{
            input: (
              <Input
                size="sm"
                inputMode="numeric"
                aria-label={t('Chats')}
                className="mx-1 inline-block w-16 align-middle"
                value={keep}
                onChange={edit}
                data-autofocus
                data-testid={TestId.settings.clearSessionListKeep}
              />
            ),
          }}
        />
      </div>
      <AdaptiveModal.Actions>
        <AdaptiveModal.CloseButton onClick={close} />
        <Button loading={busy} onClick={archive} data-testid={TestId.settings.clearSessionListConfirm}>
          {t('Archive')}
        </Button>
      </AdaptiveModal.Actions>
    </AdaptiveModal>
  )
})
