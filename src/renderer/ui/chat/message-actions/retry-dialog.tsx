/*
 * Asks how a failed reply should be retried and hands the choice back; it starts no retry itself.
 * The dialog is registered as `retry-reply`, takes a session id and settles with `last-step`,
 * `whole-message`, or undefined when it is closed without a choice. Of the two buttons, only the
 * last step asks the session guard before it answers.
 */
import { useModal } from '@ebay/nice-modal-react'
import { Button, Text } from '@mantine/core'
import { guardSessionAction } from '../../../engine/messages/session-guard'
import { useTranslate } from '../../../locales/translate'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { registerDialog } from '../../render/components/dialogs/dialogs'
import { createFreshDialog } from '../../render/components/dialogs/fresh-dialog'

interface RetryDialogProperties {
  sessionId: string
}

declare module '../../render/components/dialogs/dialogs' {
  interface Dialogs {
    'retry-reply': { properties: RetryDialogProperties; answer: 'last-step' | 'whole-message' | undefined }
  }
}

/** A reply that used tools can go on from the last one, so that nothing is done twice. */
const RetryDialog = createFreshDialog(({ sessionId }: RetryDialogProperties) => {
  const t = useTranslate()
  const modal = useModal()
  // Settles the caller's promise before hiding. Called without an argument, as on closing, it
  // gives undefined, so the caller is not left waiting.
  const answer = (given?: 'last-step' | 'whole-message') => {
    modal.resolve(given)
    void modal.hide()
  }
  // A busy chat says so, and people can press again when it is free.
  const retryLastStep = async () => {
    // When the guard refuses, nothing is answered and the dialog stays open.
    if (await guardSessionAction(sessionId, 'regenerate')) answer('last-step')
  }
  return (
    <AdaptiveModal opened={modal.visible} onClose={() => answer()} title={t('Retry failed response')}>
      <Text size="sm" c="parlane-secondary">
        {t('The response failed after the last step. What would you like to retry?')}
      </Text>
      <AdaptiveModal.Actions>
        <Button variant="default" onClick={() => answer('whole-message')}>
          {t('Retry whole message')}
        </Button>
        <Button data-autofocus onClick={retryLastStep}>
          {t('Retry from last step')}
        </Button>
      </AdaptiveModal.Actions>
    </AdaptiveModal>
  )
})

registerDialog('retry-reply', RetryDialog)
