import { useModal } from '@ebay/nice-modal-react'
import type { ReactNode } from 'react'
import { AdaptiveModal } from '../adaptive-modal'
import { removeDialog } from './dialogs'

interface EditDialogProps {
  title: string
  onCancel: () => void
  /** Something was written that a slip of the hand must not take along. */
  onlyButtonsClose?: boolean
  /** On the button that leaves everything as it was. */
  cancelText?: string
  /** The buttons beside that one. */
  actions: ReactNode
  /** The space between the fields. */
  className: string
  children: ReactNode
}

/** The frame of a dialog with many fields. Gone for good once it has closed: the next one starts with what is there then. */
export function EditDialog(props: EditDialogProps) {
  const { title, onCancel, onlyButtonsClose, cancelText, actions, className, children } = props
  const modal = useModal()
  return (
    <AdaptiveModal
      opened={modal.visible}
      onClose={onCancel}
      onlyButtonsClose={onlyButtonsClose}
      onExitTransitionEnd={() => removeDialog(modal)}
      size="lg"
      title={title}
    >
      <div className={`-m-1 flex max-h-[60dvh] flex-col overflow-x-hidden overflow-y-auto p-1 ${className}`}>
        {children}
      </div>
      <AdaptiveModal.Actions>
        <AdaptiveModal.CloseButton onClick={onCancel}>{cancelText}</AdaptiveModal.CloseButton>
        {actions}
      </AdaptiveModal.Actions>
    </AdaptiveModal>
  )
}
