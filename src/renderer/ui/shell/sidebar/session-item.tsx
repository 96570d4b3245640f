import { memo } from 'react'
import type { SessionMetaRecord } from '../../../../shared/session/session'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { PointerRow } from './pointer-row'
import { SortableItem } from './sortable-item'
import { TouchRow } from './touch-row'

export interface SessionItemProps {
  session: SessionMetaRecord
  /** Its chat is on screen. */
  selected: boolean
  /** On a small screen rows are either opened or moved. */
  isReordering: boolean
  onStartReordering: () => void
}

/** One chat of the list. The list hands the same properties to all rows whenever it scrolls: only new ones are drawn. */
export const SessionItem = memo((props: SessionItemProps) => {
  const isSmall = useIsSmallScreen()
  return (
    <SortableItem id={props.session.id} disabled={isSmall && !props.isReordering}>
      {isSmall ? <TouchRow {...props} /> : <PointerRow session={props.session} selected={props.selected} />}
    </SortableItem>
  )
})
SessionItem.displayName = 'SessionItem'
