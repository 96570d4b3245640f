import {
  type Active,
  type Announcements,
  closestCenter,
  DndContext,
  type DragEndEvent,
  DragOverlay,
  KeyboardSensor,
  type Modifier,
  MouseSensor,
  type Over,
  TouchSensor,
  useSensor,
  useSensors,
} from '@dnd-kit/core'
import {
  SortableContext,
  type SortingStrategy,
  sortableKeyboardCoordinates,
  verticalListSortingStrategy,
} from '@dnd-kit/sortable'
import { type ReactNode, useMemo, useState } from 'react'
import type { SessionMetaRecord } from '../../../../shared/session/session'
import { reorderSessions } from '../../../engine/actions/session-list'
import { type Translate, useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { getLogger } from '../../../platform/logging/logger'
import { areSessionsInSamePinGroup } from '../../../platform/session-cache/session-records'
import { SessionSummary } from './session-link'

const log = getLogger('session-list')

const mouse = { activationConstraint: { distance: 10 } }
const touch = { activationConstraint: { delay: 150, tolerance: 8 } }
const keyboard = {
  coordinateGetter: sortableKeyboardCoordinates,
  // Enter opens the chat, so it only ends a move.
  keyboardCodes: { start: ['Space'], cancel: ['Escape'], end: ['Space', 'Enter', 'Tab'] },
}
/** Rows move up and down only. */
const modifiers: Modifier[] = [({ transform }) => ({ ...transform, x: 0 })]

interface SortableSessionsProps {
  sessions: readonly SessionMetaRecord[]
  children: ReactNode
}

/** Lets the rows inside be moved by mouse, touch and keyboard, each among the pinned chats or among the others. */
export function SortableSessions({ sessions, children }: SortableSessionsProps) {
  const t = useTranslate()
  const [draggedId, setDraggedId] = useState<string>()
  const sensors = useSensors(
    useSensor(MouseSensor, mouse),
    useSensor(TouchSensor, touch),
    useSensor(KeyboardSensor, keyboard),
  )
  const ids = useMemo(() => sessions.map(({ id }) => id), [sessions])
  const strategy = useMemo(() => sortWithinGroup(sessions), [sessions])
  const accessibility = useMemo(
    () => ({
      announcements: announce(t),
      screenReaderInstructions: { draggable: t('Space moves this chat, F2 renames it.') },
    }),
    [t],
  )
  // From the list: its row leaves the page when the list scrolls on under it.
  const dragged = draggedId === undefined ? undefined : sessions.find(({ id }) => id === draggedId)
  return (
    <DndContext
      sensors={sensors}
      modifiers={modifiers}
      collisionDetection={closestCenter}
      accessibility={accessibility}
      onDragStart={({ active }) => setDraggedId(String(active.id))}
      onDragCancel={() => setDraggedId(undefined)}
      onDragEnd={event => {
        setDraggedId(undefined)
        void dropSession(event)
      }}
    >
      <SortableContext items={ids} strategy={strategy}>
        {children}
      </SortableContext>
      <DragOverlay dropAnimation={null}>
        {dragged && (
          <div className="session-row session-overlay">
            <div className="session-body">
              <SessionSummary session={dragged} />
            </div>
          </div>
        )}
      </DragOverlay>
    </DndContext>
  )
}

/** The list may have changed since the drag began, so the places are looked up now. */
async function dropSession({ active, over }: DragEndEvent): Promise<void> {
  if (!over || over.id === active.id) return
  const [from, to] = [findPlace(active), findPlace(over)]
  if (!areSessionsInSamePinGroup(from.session, to.session)) return
  try {
    await reorderSessions(from.index, to.index)
  } catch (error) {
    log.error('Failed to move session:', error)
  }
}

/** Rows make room only where the dragged one may be dropped. */
function sortWithinGroup(sessions: readonly SessionMetaRecord[]): SortingStrategy {
  return places =>
    areSessionsInSamePinGroup(sessions[places.activeIndex], sessions[places.overIndex])
      ? verticalListSortingStrategy(places)
      : null
}

/** The name and the place where it would land, as soon as the chat is taken. */
function announce(t: Translate): Announcements {
  const tell = (active: Active, over: Over | null) => {
    if (!over) return ''
    const { index, count } = findPlace(over)
    return `${findPlace(active).session?.name ?? ''}: ${index + 1} / ${count}`
  }
  return {
    onDragStart: () => undefined,
    onDragOver: ({ active, over }) => tell(active, over),
    onDragEnd: () => t('Done'),
    onDragCancel: () => t('Cancel'),
  }
}

function findPlace({ id }: Active | Over) {
  const sessions = rendererApplication.sessionQueryBridge.getCachedSessionsMeta()
  const index = sessions.findIndex(session => session.id === id)
  return { index, session: sessions[index], count: sessions.length }
}
