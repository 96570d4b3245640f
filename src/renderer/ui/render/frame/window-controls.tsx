/*
 * Draws minimize, maximize or restore, and close buttons where the window needs its own, and
 * passes clicks on to the platform. Which middle button appears depends on an atom that follows
 * the window's state while a component reads it.
 */
import { ActionIcon } from '@mantine/core'
import { IconMinus, IconSquare, IconSquares, IconX } from '@tabler/icons-react'
import { atom, useAtomValue } from 'jotai'
import type { ReactNode } from 'react'
import { useTranslate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'
import { getLogger } from '../../../platform/logging/logger'
import { useNeedRoomForWinControls } from '../../../platform/ui-state/window-state'
import { AppTooltip } from '../components/app-tooltip'

/** The buttons of a window that the system draws no frame around. They stand at the end of the title bar. */
export function WindowControls() {
  const t = useTranslate()
  // Read before the early return, as hooks must be, so the atom is followed even where no buttons
  // are drawn.
  const isMaximized = useWindowMaximized()
  if (!useNeedRoomForWinControls().needRoomForWindowsWindowControls) return null
  return (
    <div data-controls className="flex shrink-0 gap-0.5">
      <WindowButton label={t('Minimize')} onClick={() => platform.minimize()}>
        <IconMinus size={16} />
      </WindowButton>
      {isMaximized ? (
        <WindowButton label={t('Restore')} onClick={() => platform.unmaximize()}>
          <IconSquares size={15} className="-scale-x-100" />
        </WindowButton>
      ) : (
        <WindowButton label={t('Maximize')} onClick={() => platform.maximize()}>
          <IconSquare size={13} />
        </WindowButton>
      )}
      <WindowButton label={t('Close')} onClick={() => platform.closeWindow()}>
        <IconX size={16} />
      </WindowButton>
    </div>
  )
}

interface WindowButtonProps {
  label: string
  onClick: () => void
  children: ReactNode
}

/**
 * The icon has no text, so the label serves as both tooltip and accessible name.
 */
function WindowButton({ label, onClick, children }: WindowButtonProps) {
  return (
    <AppTooltip label={label} position="bottom">
      <ActionIcon aria-label={label} onClick={onClick}>
        {children}
      </ActionIcon>
    </AppTooltip>
  )
}

const windowMaximizedAtom = atom(false)
// Runs when the first reader arrives; the function returned at the end unsubscribes after the last
// one leaves.
windowMaximizedAtom.onMount = set => {
  // Guards against a late first answer. If the window is maximized while the question is under
  // way, the event sets true, and an older false arriving afterwards is dropped. If the question
  // fails, the atom keeps its value until an event comes.
  let isTold = false
  platform.isMaximized().then(
    maximized => !isTold && set(maximized),
    error => getLogger('window-controls').warn('The window does not say whether it is maximized:', error),
  )
  return platform.onMaximizedChange(maximized => {
    isTold = true
    set(maximized)
  })
}

const useWindowMaximized = () => useAtomValue(windowMaximizedAtom)
