import {
  closestCenter,
  DndContext,
  type DragEndEvent,
  DragOverlay,
  KeyboardSensor,
  MouseSensor,
  TouchSensor,
  useSensor,
  useSensors,
} from '@dnd-kit/core'
import { restrictToVerticalAxis } from '@dnd-kit/modifiers'
import { SortableContext, sortableKeyboardCoordinates, verticalListSortingStrategy } from '@dnd-kit/sortable'
import { Button, Loader } from '@mantine/core'
import { useLocation } from '@tanstack/react-router'
import { type Ref, useMemo, useState } from 'react'
import { Virtuoso } from 'react-virtuoso'
import { reorderSessions } from '../../../engine/actions/session-list'
import { useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { getLogger } from '../../../platform/logging/logger'
import { areSessionsInSamePinGroup } from '../../../platform/session-cache/session-records'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { toListRows } from './list-rows'
import { SessionItem } from './session-item'
import { getSessionIdFromPathname } from './session-path'
import { SortableItem } from './sortable-item'

const log = getLogger('session-list')
const mouse = { activationConstraint: { distance: 10 } }
const touch = { activationConstraint: { delay: 150, tolerance: 8 } }
const keyboard = {
  coordinateGetter: sortableKeyboardCoordinates,
  keyboardCodes: { start: ['Space'], cancel: ['Escape'], end: ['Space', 'Enter', 'Tab'] },
}
const modifiers = [restrictToVerticalAxis]

/** All chats, the pinned ones first. */
export function SessionList({ sessionListViewportRef }: { sessionListViewportRef?: Ref<HTMLElement> }) {
  const t = useTranslate()
  const isSmall = useIsSmallScreen()
  const { sessionMetaList, hasNextPage, isFetchingNextPage, fetchNextPage } =
    rendererApplication.sessionHooks.useSessionList()
  const rows = useMemo(() => toListRows(sessionMetaList), [sessionMetaList])
  const ids = useMemo(() => sessionMetaList.map(({ id }) => id), [sessionMetaList])
  const selectedId = useLocation({ select: ({ pathname }) => getSessionIdFromPathname(pathname) })
  const [draggedId, setDraggedId] = useState<string>()
  const [isReordering, setReordering] = useState(false)
  const isSorted = !isSmall || isReordering
  const sensors = useSensors(
    useSensor(MouseSensor, mouse),
    useSensor(TouchSensor, touch),
    useSensor(KeyboardSensor, keyboard),
  )
  const dragged = sessionMetaList.find(({ id }) => id === draggedId)
  return (
    <>
      {isReordering && (
        <div className="flex items-center gap-2 px-4 py-1">
          <span className="flex-1">{t('Adjust order')}</span>
          <Button size="compact-sm" variant="subtle" onClick={() => setReordering(false)}>
            {t('Done')}
          </Button>
        </div>
      )}
      <DndContext
        sensors={sensors}
        modifiers={modifiers}
        collisionDetection={closestCenter}
        onDragStart={({ active }) => setDraggedId(String(active.id))}
        onDragCancel={() => setDraggedId(undefined)}
        onDragEnd={event => {
          setDraggedId(undefined)
          void moveSession(event)
        }}
      >
        <SortableContext items={ids} strategy={verticalListSortingStrategy}>
          <Virtuoso
            className="min-h-0 flex-1"
            data={rows}
            scrollerRef={element => {
              if (typeof sessionListViewportRef === 'function') sessionListViewportRef(element as HTMLElement)
              else if (sessionListViewportRef) sessionListViewportRef.current = element as HTMLElement
            }}
            computeItemKey={(_, row) => row.id}
            increaseViewportBy={400}
            endReached={() => {
              if (hasNextPage && !isFetchingNextPage) void fetchNextPage()
            }}
            components={{ Footer: hasNextPage ? SessionListLoadingFooter : undefined }}
            itemContent={(_, row) =>
              row.kind === 'section' ? (
                <h2 className="session-section">{t(row.label)}</h2>
              ) : (
                <SortableItem id={row.id} disabled={!isSorted}>
                  <SessionItem
                    session={row.session}
                    selected={row.id === selectedId}
                    isReordering={isSmall && isReordering}
                    onStartReordering={isSmall ? () => setReordering(true) : undefined}
                  />
                </SortableItem>
              )
            }
          />
        </SortableContext>
        <DragOverlay dropAnimation={null}>
          {dragged && (
            <div className="session-overlay">
              <SessionItem session={dragged} selected={dragged.id === selectedId} />
            </div>
          )}
        </DragOverlay>
      </DndContext>
    </>
  )
}

/** The list may have changed during the drag, so the places are looked up at its end. */
async function moveSession({ active, over }: DragEndEvent): Promise<void> {
  if (!over || over.id === active.id) return
  const sessions = rendererApplication.sessionQueryBridge.getCachedSessionsMeta()
  const [from, to] = [active.id, over.id].map(id => sessions.findIndex(session => session.id === id))
  if (from === undefined || to === undefined || !areSessionsInSamePinGroup(sessions[from], sessions[to])) return
  try {
    await reorderSessions(from, to)
  } catch (error) {
    log.error('Failed to move session:', error)
  }
}

function SessionListLoadingFooter() {
  return (
    <div className="flex justify-center py-2">
      <Loader size={16} color="parlane-tertiary" />
    </div>
  )
}
