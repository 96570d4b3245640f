import { useState } from 'react'
import type { Message } from '../../../../shared/session/message'
import type { SessionType } from '../../../../shared/session/session'
import { getMessageText } from '../../../core/session/message-text'
import { useOpenForFoundWords } from '../../render/components/found-words'

/** A text that is hardly longer than the threshold is not worth a click. */
const SMALLEST_GAIN = 50

/** Whether a long message is folded to one line; it starts so. */
export function useLongMessageCollapse(msg: Message, sessionType: SessionType, threshold = Number.POSITIVE_INFINITY) {
  const isCollapsible =
    sessionType !== 'picture' && Number.isFinite(threshold) && getMessageText(msg).length > threshold + SMALLEST_GAIN
  const [isCollapsed, setCollapsed] = useState(isCollapsible)
  useOpenForFoundWords(
    () => isCollapsed,
    () => setCollapsed(false),
  )
  return { isCollapsible, isCollapsed: isCollapsible && isCollapsed, setCollapsed }
}
