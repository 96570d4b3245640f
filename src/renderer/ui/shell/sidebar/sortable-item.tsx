import type { DraggableSyntheticListeners } from '@dnd-kit/core'
import { useSortable } from '@dnd-kit/sortable'
import { CSS } from '@dnd-kit/utilities'
import { createContext, type ReactNode, useMemo } from 'react'

interface SortableItemProps {
  id: string
  disabled?: boolean
  children: ReactNode
}

/** For the part of a row by which it is taken. The rest, such as its buttons, starts no drag. */
export interface DragHandle {
  ref: (element: HTMLElement | null) => void
  listeners: DraggableSyntheticListeners
}

export const DragHandleContext = createContext<DragHandle | undefined>(undefined)

/**
 * Moves a row while it or a neighbour is dragged. That redraws this box many times a second, so the row inside is
 * memoised and gets nothing that changes meanwhile.
 */
export function SortableItem({ id, disabled = false, children }: SortableItemProps) {
  const { setNodeRef, setActivatorNodeRef, listeners, transform, transition, isDragging } = useSortable({
    id,
    disabled,
  })
  const handle = useMemo(
    () => (disabled ? undefined : { ref: setActivatorNodeRef, listeners }),
    [disabled, setActivatorNodeRef, listeners],
  )
  return (
    <div
      ref={setNodeRef}
      style={{
        transform: CSS.Translate.toString(transform),
        transition,
        visibility: isDragging ? 'hidden' : undefined,
      }}
    >
      <DragHandleContext value={handle}>{children}</DragHandleContext>
    </div>
  )
}
