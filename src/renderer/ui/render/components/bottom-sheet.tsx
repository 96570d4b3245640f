import { Drawer } from '@mantine/core'
import { type PointerEvent, type ReactNode, useRef } from 'react'
import { ignoreSecondClick, useIsTopDialog } from './open-dialogs'

interface BottomSheetProps {
  opened: boolean
  onClose: () => void
  onExitTransitionEnd?: () => void
  /** A text is centred, any other title stands as it is. */
  title?: ReactNode
  /** The name of a sheet without a title. */
  label?: string
  /** Does not slide in: the next letter already finds its field. */
  isThereAtOnce?: boolean
  /** In percent of the window. */
  maxHeight?: number
  testId?: string
  children: ReactNode
}

/** Drags the sheet at least this far, or this fast, to close it. */
const CLOSING_DISTANCE = 96
const CLOSING_SPEED = 0.5

/** What a small screen shows in place of dialogs, lists and menus. Dragging the handle down closes it. */
export function BottomSheet(props: BottomSheetProps) {
  const { opened, onClose, onExitTransitionEnd, title, label, isThereAtOnce, maxHeight = 85, testId, children } = props
  const isTop = useIsTopDialog(opened)
  const sheet = useRef<HTMLDivElement>(null)
  const drag = useDragDown(sheet, onClose)
  return (
    <Drawer
      opened={opened}
      onClose={onClose}
      onExitTransitionEnd={onExitTransitionEnd}
      closeOnEscape={isTop}
      position="bottom"
      transitionProps={isThereAtOnce ? { duration: 0 } : undefined}
      padding={0}
      withCloseButton={false}
      // React hands clicks on to where the sheet stands in the code: often a row that would open something.
      onClick={event => event.stopPropagation()}
      attributes={{
        content: { ref: sheet, inert: !opened, 'aria-label': title ? undefined : label, 'data-testid': testId },
        overlay: { onClickCapture: ignoreSecondClick },
      }}
      classNames={{ content: 'flex h-auto rounded-t-lg', body: 'flex min-h-0 min-w-0 flex-1 flex-col' }}
      styles={{ content: { maxHeight: `${maxHeight}dvh` } }}
    >
      <div
        {...drag}
        data-testid="sheet-handle"
        className="grid shrink-0 cursor-grab touch-none place-items-center pt-2 pb-3"
      >
        <span className="h-1 w-9 rounded-full bg-tint-tertiary/50" />
      </div>
      {title && (
        <Drawer.Title className={typeof title === 'string' ? 'shrink-0 px-4 pb-3 text-center' : 'shrink-0 px-4 pb-3'}>
          {title}
        </Drawer.Title>
      )}
      <div className="flex min-h-0 flex-col overflow-y-auto px-4">
        {children}
        <div className="h-[max(env(safe-area-inset-bottom),1rem)] shrink-0" />
      </div>
    </Drawer>
  )
}

function useDragDown(sheet: { readonly current: HTMLElement | null }, onClose: () => void) {
  const start = useRef<{ y: number; time: number } | null>(null)
  const move = (distance: number) => {
    if (sheet.current) sheet.current.style.translate = distance > 0 ? `0 ${distance}px` : ''
  }
  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      event.currentTarget.setPointerCapture(event.pointerId)
      start.current = { y: event.clientY, time: event.timeStamp }
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      if (start.current) move(event.clientY - start.current.y)
    },
    onPointerUp(event: PointerEvent<HTMLElement>) {
      if (!start.current) return
      const distance = event.clientY - start.current.y
      const speed = distance / Math.max(1, event.timeStamp - start.current.time)
      start.current = null
      move(0) // Also when it closes: whoever is asked first may want to stay.
      if (distance > CLOSING_DISTANCE || (distance > 8 && speed > CLOSING_SPEED)) onClose()
    },
    onPointerCancel() {
      start.current = null
      move(0)
    },
  }
}
