import type { MinimapAnchor } from '../minimap/anchors'
import type { ScrollBehavior } from './follow-output'
import type { ListView } from './list-view'
import { findNextStop, findPreviousStop, type RenderedRow } from './user-stops'

export type ListNavigation = ReturnType<typeof createListNavigation>

/** The ways through a chat that its buttons offer. These functions never change, so a growing reply redraws no button. */
export function createListNavigation(view: ListView) {
  /** How many pixels at the top of the list lie under something else. */
  const getCovered = () => (view.scroller ? Number.parseFloat(getComputedStyle(view.scroller).scrollPaddingTop) : 0)
  const scrollToStop = (index: number) => {
    const messageId = view.items[index]?.messages[0]?.id
    if (messageId !== undefined) scrollToAnchor({ messageId })
  }
  const scrollToAnchor = ({ messageId }: Pick<MinimapAnchor, 'messageId'>) => {
    view.jump({ messageId, offset: getCovered(), behavior: 'smooth' })
  }
  const readRows = (): RenderedRow[] => {
    const covered = getCovered()
    return view.readPlace().map(({ index, top, bottom }) => ({ index, top: top - covered, bottom: bottom - covered }))
  }
  return {
    scrollToAnchor,
    scrollToTop(behavior: ScrollBehavior = 'smooth') {
      const messageId = view.items[0]?.messages[0]?.id
      if (messageId !== undefined) view.jump({ messageId, behavior })
    },
    scrollToBottom: (behavior: ScrollBehavior = 'smooth') => view.jumpToEnd(behavior),
    scrollToMessage: (messageId: string, behavior: ScrollBehavior) =>
      view.jump({ messageId, align: 'center', behavior }),
    /** To what the user said before. */
    scrollToPrevious() {
      const index = findPreviousStop(view.items, readRows())
      if (index !== null) scrollToStop(index)
    },
    /** To what the user said next, or to the end. */
    scrollToNext() {
      const index = findNextStop(view.items, readRows())
      if (index === null) view.jumpToEnd('smooth')
      else scrollToStop(index)
    },
  }
}
