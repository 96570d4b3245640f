import { memo } from 'react'
import type { SessionMetaRecord } from '../../../../shared/session/session'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { PointerRow } from './pointer-row'
import { TouchRow } from './touch-row'

export interface SessionItemProps {
  session: SessionMetaRecord
  /** Its chat is on screen. */
  selected: boolean
  /** On a small screen rows are either opened or moved. */
  isReordering: boolean
  onStartReordering: () => void
}

/** One chat of the list. */
export const SessionItem = memo(({ session, selected, isReordering, onStartReordering }: SessionItemProps) => {
  if (!useIsSmallScreen()) return <PointerRow session={session} selected={selected} />
  return (
    <TouchRow session={session} selected={selected} isReordering={isReordering} onStartReordering={onStartReordering} />
  )
})
SessionItem.displayName = 'SessionItem'
