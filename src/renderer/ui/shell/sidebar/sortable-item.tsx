import type { DraggableSyntheticListeners } from '@dnd-kit/core'
import { useSortable } from '@dnd-kit/sortable'
import { createContext, type ReactNode, useMemo } from 'react'

/** For the part of a row by which it is taken. The others, such as its buttons, start no drag. */
interface DragHandle {
  ref: (element: HTMLElement | null) => void
  listeners: DraggableSyntheticListeners
  /** Of the text that tells how to move the row with the keyboard. */
  descriptionId: string
}

export const DragHandleContext = createContext<DragHandle | undefined>(undefined)

/**
 * Moves a row while it or a neighbour is dragged. That redraws this box many times a second, so the row inside is
 * memoised and gets nothing that changes meanwhile.
 */
export function SortableItem({ id, disabled, children }: { id: string; disabled: boolean; children: ReactNode }) {
  const sortable = useSortable({ id, disabled })
  const { setNodeRef, setActivatorNodeRef: ref, listeners, transform, transition, isDragging } = sortable
  const descriptionId = sortable.attributes['aria-describedby']
  const handle = useMemo(
    () => (disabled ? undefined : { ref, listeners, descriptionId }),
    [disabled, ref, listeners, descriptionId],
  )
  return (
    <div
      ref={setNodeRef}
      style={{
        transform: transform ? `translate(${transform.x}px, ${transform.y}px)` : undefined,
        transition,
        visibility: isDragging ? 'hidden' : undefined,
      }}
    >
      <DragHandleContext value={handle}>{children}</DragHandleContext>
    </div>
  )
}
