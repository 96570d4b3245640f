import { Button, type ButtonProps, Popover, type PopoverProps } from '@mantine/core'
import {
  cloneElement,
  isValidElement,
  type MouseEvent,
  type ReactElement,
  type ReactNode,
  useId,
  useRef,
  useState,
} from 'react'
import { useTranslate } from '../../../locales/translate'
import { getLogger } from '../../../platform/logging/logger'

interface PopoverConfirmProps extends Omit<PopoverProps, 'children' | 'opened' | 'onChange'> {
  /** The control that asks for it: one element that can be clicked. */
  children: ReactNode
  title: ReactNode
  onConfirm?: () => void
  confirmButtonText?: string
  confirmButtonColor?: ButtonProps['color']
  /** Offers a button to leave it, where a click beside the bubble is not enough. */
  withCancel?: boolean
}

const log = getLogger('popover-confirm')

/** In milliseconds. The second press of two quick ones means what the first one did. */
const DOUBLE_PRESS = 500

/** Asks at the control itself before something is destroyed. Only the button in the bubble does it. */
export function PopoverConfirm(props: PopoverConfirmProps) {
  const { children: trigger, title, onConfirm, confirmButtonText, confirmButtonColor, withCancel, ...popover } = props
  const t = useTranslate()
  const titleId = useId()
  const [opened, setOpened] = useState(false)
  const confirmedAt = useRef(Number.NEGATIVE_INFINITY)
  if (!isTrigger(trigger)) {
    log.warn('PopoverConfirm: the child must be a single element')
    return trigger
  }
  const confirm = ({ timeStamp }: MouseEvent) => {
    if (!opened) return // It fades away.
    confirmedAt.current = timeStamp
    setOpened(false)
    onConfirm?.()
  }
  return (
    // Without the trap Tab would reach the button only after all else on the page.
    <Popover
      position="bottom"
      withArrow
      withinPortal
      trapFocus
      returnFocus
      {...popover}
      opened={opened}
      onChange={setOpened}
    >
      <Popover.Target>
        {cloneElement(trigger, {
          onClick(event: MouseEvent) {
            if (event.timeStamp - confirmedAt.current < DOUBLE_PRESS) return // The focus is back here already.
            trigger.props.onClick?.(event)
            setOpened(true)
          },
        })}
      </Popover.Target>
      <Popover.Dropdown aria-labelledby={titleId} className="flex max-w-80 flex-col gap-3" inert={!opened}>
        <div id={titleId} className="wrap-anywhere">
          {title}
        </div>
        <div className="flex flex-wrap justify-end gap-2">
          {withCancel && (
            <Button size="compact-sm" variant="default" onClick={() => setOpened(false)}>
              {t('Cancel')}
            </Button>
          )}
          <Button size="compact-sm" color={confirmButtonColor} onClick={confirm}>
            {confirmButtonText ?? t('Confirm')}
          </Button>
        </div>
      </Popover.Dropdown>
    </Popover>
  )
}

const isTrigger = (child: ReactNode): child is ReactElement<{ onClick?: (event: MouseEvent) => void }> =>
  isValidElement(child)
