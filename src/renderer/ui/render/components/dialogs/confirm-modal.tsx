import { useModal } from '@ebay/nice-modal-react'
import { Button, Checkbox, Text } from '@mantine/core'
import { useEffect, useState } from 'react'
import { useTranslate } from '../../../../locales/translate'
import { AdaptiveModal } from '../adaptive-modal'
import { removeDialog } from './dialogs'
import { createFreshDialog } from './fresh-dialog'

interface ConfirmModalProperties {
  title?: string
  message?: string
  confirmText?: string
  cancelText?: string
  /** What is confirmed destroys something. */
  danger?: boolean
  /** Offers a box with this label; the answer then says whether it was ticked. */
  dontShowAgainText?: string
}

type ConfirmAnswer = boolean | { confirmed: true; dontShowAgain: boolean }

declare module './dialogs' {
  interface Dialogs {
    confirm: { properties: ConfirmModalProperties; answer: ConfirmAnswer }
  }
}

/** Asks yes or no. Closing it in any way but by the confirm button means no. */
export const ConfirmModal = createFreshDialog((question: ConfirmModalProperties) => {
  const t = useTranslate()
  const modal = useModal()
  const [dontShowAgain, setDontShowAgain] = useState(false)
  useEffect(() => {
    if (modal.visible) setDontShowAgain(false)
  }, [modal.visible])

  const answer = (given: ConfirmAnswer) => {
    modal.resolve(given)
    void modal.hide()
  }
  const cancel = () => answer(false)
  const confirm = () => answer(question.dontShowAgainText ? { confirmed: true, dontShowAgain } : true)
  return (
    // Made anew for each question: it then lies above all dialogs that have opened since the last one.
    <AdaptiveModal
      opened={modal.visible}
      onClose={cancel}
      onExitTransitionEnd={() => removeDialog(modal)}
      title={question.title}
    >
      <Text size="sm" c="parlane-secondary" className="whitespace-pre-wrap wrap-anywhere">
        {question.message}
      </Text>
      {question.dontShowAgainText && (
        <Checkbox
          mt="md"
          label={question.dontShowAgainText}
          checked={dontShowAgain}
          onChange={event => setDontShowAgain(event.currentTarget.checked)}
        />
      )}
      <AdaptiveModal.Actions>
        {/* Enter answers at once, but nothing is destroyed by a single key. */}
        <AdaptiveModal.CloseButton onClick={cancel} data-autofocus={question.danger || undefined}>
          {question.cancelText ?? t('Cancel')}
        </AdaptiveModal.CloseButton>
        <Button
          color={question.danger ? 'parlane-error' : undefined}
          onClick={confirm}
          data-autofocus={!question.danger || undefined}
        >
          {question.confirmText ?? t('Confirm')}
        </Button>
      </AdaptiveModal.Actions>
    </AdaptiveModal>
  )
})
