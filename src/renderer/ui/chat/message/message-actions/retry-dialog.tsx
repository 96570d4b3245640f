import { useModal } from '@ebay/nice-modal-react'
import { Button, Text } from '@mantine/core'
import { guardSessionAction } from '../../../../engine/conversation/session-guard'
import { useTranslate } from '../../../../locales/translate'
import { AdaptiveModal } from '../../../render/components/adaptive-modal'
import { registerDialog } from '../../../render/components/dialogs/dialogs'
import { createFreshDialog } from '../../../render/components/dialogs/fresh-dialog'

interface RetryDialogProperties {
  sessionId: string
  /** Else people only want another answer. */
  hasFailed: boolean
}

declare module '../../../render/components/dialogs/dialogs' {
  interface Dialogs {
    'retry-reply': { properties: RetryDialogProperties; answer: 'last-step' | 'whole-message' | undefined }
  }
}

const SUGGESTED = { 'data-autofocus': true }
const OTHER = { variant: 'default' }

/** A reply that used tools can go on from the last one, so that nothing is done twice. What stood behind that is gone. */
const RetryDialog = createFreshDialog(({ sessionId, hasFailed }: RetryDialogProperties) => {
  const t = useTranslate()
  const modal = useModal()
  const answer = (given?: 'last-step' | 'whole-message') => {
    modal.resolve(given)
    void modal.hide()
  }
  // A busy chat says so, and people can press again when it is free.
  const retryLastStep = async () => {
    if (await guardSessionAction(sessionId, 'regenerate')) answer('last-step')
  }
  return (
    <AdaptiveModal
      opened={modal.visible}
      onClose={() => answer()}
      title={hasFailed ? t('Retry failed response') : t('Reply Again')}
    >
      <Text size="sm" c="parlane-secondary">
        {hasFailed
          ? t('The response failed after the last step. What would you like to retry?')
          : t(
              'Retrying the whole message keeps this answer, too. Retrying from the last step replaces what follows that step.',
            )}
      </Text>
      <AdaptiveModal.Actions>
        <Button {...(hasFailed ? OTHER : SUGGESTED)} onClick={() => answer('whole-message')}>
          {t('Retry whole message')}
        </Button>
        <Button {...(hasFailed ? SUGGESTED : OTHER)} onClick={retryLastStep}>
          {t('Retry from last step')}
        </Button>
      </AdaptiveModal.Actions>
    </AdaptiveModal>
  )
})

registerDialog('retry-reply', RetryDialog)
