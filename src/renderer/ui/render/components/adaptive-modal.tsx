import { Button, type ButtonProps, Group, type GroupProps, Modal, type ModalProps } from '@mantine/core'
import { Fragment, type ReactNode, useState } from 'react'
import { useTranslate } from '../../../locales/translate'
import { useIsSmallScreen } from '../theme/screen-size'
import { BottomSheet } from './bottom-sheet'
import { ignoreSecondClick, useIsTopDialog } from './open-dialogs'
import { useOpeningCount } from './use-opening-count'

interface AdaptiveModalProps extends Omit<ModalProps, 'closeOnEscape' | 'closeOnClickOutside'> {
  /** For one that holds what people have written: a click beside it, Escape or a swipe must not take that along. */
  onlyButtonsClose?: boolean
  /** The name of a dialog without a title. */
  label?: string
  /** Neither grows nor fades in, so that the next letter already finds its field. */
  isThereAtOnce?: boolean
}

/**
 * A dialog in the middle of the window, on a small screen a sheet from below. Its buttons stand in
 * `<AdaptiveModal.Actions>`, the one that leaves without doing anything is `<AdaptiveModal.CloseButton>`.
 */
export function AdaptiveModal({ children, ...props }: AdaptiveModalProps) {
  const isSmall = useIsSmallScreen()
  const opening = useOpeningCount(props.opened)
  // One that is open keeps its form, and with it what people have written, also when the window gets another width.
  const [begun, setBegun] = useState({ opening, isSmall })
  if (begun.opening !== opening) setBegun({ opening, isSmall })
  const Form = begun.isSmall ? SheetForm : ModalForm
  return (
    <Form {...props}>
      <Fragment key={opening}>{children}</Fragment>
    </Form>
  )
}

AdaptiveModal.Actions = function Actions(props: GroupProps & { children: ReactNode }) {
  return <Group justify="flex-end" gap="xs" mt="lg" {...props} />
}

AdaptiveModal.CloseButton = function CloseButton({
  children,
  ...props
}: ButtonProps & { onClick: () => void; children?: ReactNode }) {
  const t = useTranslate()
  return (
    <Button variant="default" {...props}>
      {children ?? t('Close')}
    </Button>
  )
}

function ModalForm({ onlyButtonsClose = false, label, isThereAtOnce, ...props }: AdaptiveModalProps) {
  const { opened } = props
  const isTop = useIsTopDialog(opened)
  return (
    <Modal
      {...props}
      transitionProps={isThereAtOnce ? { duration: 0 } : undefined}
      closeOnEscape={isTop && !onlyButtonsClose}
      closeOnClickOutside={!onlyButtonsClose}
      attributes={{ content: { inert: !opened, 'aria-label': label }, overlay: { onClickCapture: ignoreSecondClick } }}
    />
  )
}

function SheetForm(props: AdaptiveModalProps) {
  const { opened, onClose, onExitTransitionEnd, title, label, isThereAtOnce, onlyButtonsClose, children } = props
  // Its buttons stand among the children.
  const close = onlyButtonsClose ? () => {} : onClose
  return (
    <BottomSheet {...{ opened, onExitTransitionEnd, title, label, isThereAtOnce }} onClose={close}>
      {children}
    </BottomSheet>
  )
}
