/*
 * Draws the sidebar's chats as a virtual list, so that only the rows in and near the visible part
 * are in the page. toListRows adds the headings; Virtuoso then passes each row and a shared
 * context to drawRow, which picks a heading or a chat. The selected chat is read from the address,
 * not kept in state. Reaching the end fetches the next page, and the footer shows a loader as long
 * as there is one.
 */
import { Button, Loader } from '@mantine/core'
import { IconArrowsSort } from '@tabler/icons-react'
import { useLocation } from '@tanstack/react-router'
import { useCallback, useMemo, useRef, useState } from 'react'
import { type Components, Virtuoso, type VirtuosoHandle } from 'react-virtuoso'
import { useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { type ListRow, toListRows } from './list-rows'
import { SessionItem } from './session-item'
import { getSessionIdFromPathname } from './session-path'
import { SortableSessions } from './sortable-sessions'
import { useRowKeys } from './use-row-keys'

/** In pixels, as in the style sheet. All rows are equally high, so none has to be measured. */
const ROW_HEIGHT = { large: 34, small: 44 }

/** All chats, the pinned ones first. */
export function SessionList() {
  const isSmall = useIsSmallScreen()
  const { sessionMetaList, hasNextPage, isFetchingNextPage, fetchNextPage } =
    rendererApplication.sessionHooks.useSessionList()
  const rows = useMemo(() => toListRows(sessionMetaList), [sessionMetaList])
  const selectedId = useLocation({ select: ({ pathname }) => getSessionIdFromPathname(pathname) })
  const [isReorderingChosen, setReordering] = useState(false)
  // The choice outlives a change to a large screen but has no effect there; back on a small one it
  // applies again.
  const isReordering = isSmall && isReorderingChosen
  // Stays the same function, since a new one per render would defeat both the memo below and the
  // one around SessionItem.
  const startReordering = useCallback(() => setReordering(true), [])
  const list = useRef<VirtuosoHandle>(null)
  const keys = useRowKeys(list, rows, selectedId)

  // A new object only when one of its values changes; otherwise each render would hand Virtuoso a
  // new context and its rows would be drawn again.
  const context = useMemo(
    () => ({ selectedId, isReordering, startReordering, hasNextPage }),
    [selectedId, isReordering, startReordering, hasNextPage],
  )
  const loadMore = () => {
    // The end can be reached again while a page is still on its way, which must not start a second
    // fetch.
    if (hasNextPage && !isFetchingNextPage) void fetchNextPage()
  }
  return (
    <>
      {isReordering && <ReorderBar onDone={() => setReordering(false)} />}
      <div className="min-h-0 flex-1" {...keys}>
        <SortableSessions sessions={sessionMetaList}>
          <Virtuoso
            key={isSmall ? 'small' : 'large'}
            ref={list}
            className="session-scroller"
            data={rows}
            context={context}
            components={components}
            fixedItemHeight={isSmall ? ROW_HEIGHT.small : ROW_HEIGHT.large}
            increaseViewportBy={120}
            computeItemKey={keyOf}
            itemContent={drawRow}
            endReached={loadMore}
          />
        </SortableSessions>
      </div>
    </>
  )
}

interface ListContext {
  selectedId: string | undefined
  isReordering: boolean
  startReordering: () => void
  hasNextPage: boolean
}

const keyOf = (_: number, row: ListRow) => row.id

function drawRow(_: number, row: ListRow, context: ListContext) {
  if (row.kind === 'section') return <SectionLabel row={row} />
  return (
    <SessionItem
      session={row.session}
      selected={row.id === context.selectedId}
      isReordering={context.isReordering}
      onStartReordering={context.startReordering}
    />
  )
}

function SectionLabel({ row }: { row: ListRow & { kind: 'section' } }) {
  const t = useTranslate()
  return <h2 className="session-section">{t(row.label)}</h2>
}

/**
 * Kept outside SessionList: components created in each render would be new types to React, which
 * would then mount the whole list anew.
 */
const components: Components<ListRow, ListContext, HTMLUListElement> = {
  // `context` and `item` are Virtuoso's own properties and must not end up as attributes in the
  // page.
  List: ({ context: _, ...properties }) => <ul {...properties} />,
  Item: ({ context: _, item: __, ...properties }) => <li {...properties} />,
  Footer: ({ context }) => (context.hasNextPage ? <SessionListLoadingFooter /> : null),
}

function SessionListLoadingFooter() {
  return (
    <div className="flex justify-center py-2">
      <Loader size={16} color="parlane-tertiary" />
    </div>
  )
}

function ReorderBar({ onDone }: { onDone: () => void }) {
  const t = useTranslate()
  return (
    <div className="flex items-center gap-2 border-b border-line px-4 py-1.5">
      <IconArrowsSort size={16} aria-hidden />
      <span className="flex-1 truncate">{t('Adjust order')}</span>
      <Button size="compact-sm" variant="light" onClick={onDone}>
        {t('Done')}
      </Button>
    </div>
  )
}
