/*
 * Lists past image requests page by page, either in a panel beside the page or in a sheet. The
 * query's pages are joined into one array for Virtuoso, which draws the cards in view and asks for
 * the next page when its end is reached. What the cards and the footer need travels through
 * Virtuoso's context, as their renderers stand outside the component. Each card opens its record
 * or deletes it after a question, asked in a popover in the panel and in a dialog in the sheet.
 */
import { ActionIcon, Button } from '@mantine/core'
import { IconPhoto, IconPlus, IconTrash, IconX } from '@tabler/icons-react'
import { memo, useCallback, useMemo, useRef } from 'react'
import { type Components, Virtuoso } from 'react-virtuoso'
import type { ImageGeneration } from '../../../../shared/session/image-generation'
import { useCurrentRecordId } from '../../../engine/pictures/current-generation'
import { deleteRecord } from '../../../engine/pictures/delete-record'
import { useImageGenerationHistory } from '../../../engine/pictures/picture-records'
import { useTranslate } from '../../../locales/translate'
import { useLanguage } from '../../../platform/settings/current-settings'
import { runAction } from '../../chat/message/message-actions/run-action'
import { AppTooltip } from '../../render/components/app-tooltip'
import { openDialog } from '../../render/components/dialogs/dialogs'
import { keepFocusNear } from '../../render/components/keep-focus-near'
import { PopoverConfirm } from '../../render/components/popover-confirm'
import { SmallPicture } from './small-picture'

interface HistoryProps {
  /**
   * Should keep its identity between renders, like onOpen; a new function renews the list context
   * and redraws the cards in view.
   */
  nameModel: (model: ImageGeneration['model']) => string
  onOpen: (record: ImageGeneration) => void
  onNew: () => void
  /** In a panel beside the page; else it is a sheet, which has a head of its own. */
  onClose?: () => void
}

/** All requests for pictures, the newest first. */
export const History = memo(({ nameModel, onOpen, onNew, onClose }: HistoryProps) => {
  const t = useTranslate()
  const currentId = useCurrentRecordId()
  // isLoadingError concerns the first load. If a later page fails, the records already loaded stay
  // on screen.
  const { data, hasNextPage, isFetchingNextPage, isPending, isLoadingError, refetch, fetchNextPage } =
    useImageGenerationHistory()
  // Pages of 20 and 5 records become one array of 25. The memo keeps that array the same until the
  // data changes; before the first answer it is empty, and the list is not drawn.
  const records = useMemo(() => data?.pages.flatMap(({ items }) => items) ?? [], [data])
  // Called by both the end of the list and the footer's button, so the check keeps the two from
  // asking for a page twice or past the last one.
  const loadMore = useCallback(() => {
    if (hasNextPage && !isFetchingNextPage) void fetchNextPage()
  }, [hasNextPage, isFetchingNextPage, fetchNextPage])
  // The presence of onClose is the sole sign of a panel, and it also decides how a card asks
  // before deleting.
  const isPanel = onClose !== undefined
  // A new object here would redraw the items, so it is renewed only when one of its parts changes.
  const context = useMemo<ListContext>(
    () => ({ currentId, isPanel, nameModel, onOpen, hasNextPage, isFetchingNextPage, loadMore }),
    [currentId, isPanel, nameModel, onOpen, hasNextPage, isFetchingNextPage, loadMore],
  )
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <header className="flex items-center gap-1 py-1.5 ps-3 pe-2">
        <h2 className="min-w-0 flex-1 truncate font-semibold">{t('History')}</h2>
        <AppTooltip label={t('New Creation')} position="bottom">
          <ActionIcon aria-label={t('New Creation')} onClick={onNew}>
            <IconPlus size={18} />
          </ActionIcon>
        </AppTooltip>
        {onClose && (
          <AppTooltip label={t('Close')} position="bottom">
            <ActionIcon aria-label={t('Close')} onClick={onClose}>
              <IconX size={18} />
            </ActionIcon>
          </AppTooltip>
        )}
      </header>
      {isPending && <Placeholders />}
      {isLoadingError && (
        <div role="alert" className="m-auto flex flex-col items-center gap-2 p-4 text-center">
          {t('Failed to load')}
          <Button size="compact-sm" variant="default" onClick={() => void refetch()}>
            {t('Try Again')}
          </Button>
        </div>
      )}
      {data && records.length === 0 && (
        <div className="m-auto flex flex-col items-center gap-2 p-4 text-center text-tint-tertiary">
          <IconPhoto size={32} stroke={1.25} aria-hidden />
          {t('No history yet')}
        </div>
      )}
      {records.length > 0 && (
        <Virtuoso
          className="min-h-0 flex-1"
          data={records}
          context={context}
          components={components}
          computeItemKey={keyOf}
          itemContent={drawCard}
          endReached={loadMore}
          increaseViewportBy={200}
        />
      )}
    </div>
  )
})
// Gives the memoized arrow function a name for the developer tools.
History.displayName = 'History'

interface ListContext extends Pick<HistoryProps, 'nameModel' | 'onOpen'> {
  /**
   * Null while no record is open, in which case no card is marked as current.
   */
  currentId: string | null
  isPanel: boolean
  hasNextPage: boolean
  isFetchingNextPage: boolean
  loadMore: () => void
}

/**
 * The id, not the index, is the key, so a card keeps its element when a record above it is deleted
 * and the rest move up.
 */
const keyOf = (_: number, { id }: ImageGeneration) => id

/**
 * Virtuoso calls this with the index, the record and the context, so it needs nothing from the
 * component's scope.
 */
const drawCard = (_: number, record: ImageGeneration, { currentId, isPanel, nameModel, onOpen }: ListContext) => (
  <RecordCard
    record={record}
    modelName={nameModel(record.model)}
    isCurrent={record.id === currentId}
    isPanel={isPanel}
    onOpen={onOpen}
  />
)

/**
 * Kept at module level because component types created during a render would be new each time, and
 * React would remount the whole list.
 */
const components: Components<ImageGeneration, ListContext, HTMLUListElement> = {
  // The context is taken out so that it doesn't land on the DOM element as an attribute. The rest
  // has to be passed on, since Virtuoso lays out and measures the list through it.
  List: ({ context: _, ...properties }) => <ul {...properties} />,
  Item: ({ context: _, item: __, ...properties }) => <li {...properties} />,
  Footer: ({ context }) => <LoadMore {...context} />,
}

/**
 * Stays in view while there are more pages, so people can ask again by hand if fetching one has
 * failed.
 */
function LoadMore({ hasNextPage, isFetchingNextPage, loadMore }: ListContext) {
  const t = useTranslate()
  if (!hasNextPage) return null
  return (
    <div className="p-2">
      <Button fullWidth variant="subtle" size="compact-sm" loading={isFetchingNextPage} onClick={loadMore}>
        {t('Load More')}
      </Button>
    </div>
  )
}

/**
 * Stand in for cards during the first load, and are hidden from screen readers as they say
 * nothing.
 */
const Placeholders = () => (
  <div className="flex flex-col gap-3 px-2" aria-hidden>
    {[0, 1, 2].map(index => (
      <div key={index} className="aspect-square animate-pulse rounded-md bg-background-hover" />
    ))}
  </div>
)

interface RecordCardProps {
  record: ImageGeneration
  modelName: string
  isCurrent: boolean
  isPanel: boolean
  onOpen: (record: ImageGeneration) => void
}

const RecordCard = memo(({ record, modelName, isCurrent, isPanel, onOpen }: RecordCardProps) => {
  const t = useTranslate()
  const language = useLanguage()
  const { id, prompt, generatedImages, generatedImageThumbnails, createdAt } = record
  // Marks the card's place in the page for keepFocusNear.
  const card = useRef<HTMLDivElement>(null)
  // The card vanishes along with its focused button, so the deletion runs inside keepFocusNear,
  // which gets the selector of the delete buttons. That class must stay the same as the one on
  // deleteButton below. The ref is read at the click, when the card is mounted.
  const remove = runAction(() => keepFocusNear(card.current, '.history-delete', () => deleteRecord(id)))
  // A record with a source was asked for from a chat that shows its images, so the question warns
  // that they disappear there as well.
  const question = record.source
    ? t('Delete this record? Its images disappear from the chat, too.')
    : t('Delete this record?')
  // The way of the sheet: nothing is deleted unless the dialog is confirmed. In the panel
  // PopoverConfirm calls remove itself.
  const askAndRemove = async () => {
    const dialog = { title: question, confirmText: t('Delete'), danger: true }
    if (await openDialog('confirm', dialog)) remove()
  }
  // In the panel it has no onClick, as the PopoverConfirm around it handles the click. The label
  // includes the prompt, so that the delete buttons of different cards can be told apart.
  const deleteButton = (
    <ActionIcon
      size={28}
      className="history-delete"
      aria-label={t('{{label}}: {{value}}', { label: t('Delete'), value: prompt })}
      onClick={isPanel ? undefined : () => void askAndRemove()}
    >
      <IconTrash size={15} />
    </ActionIcon>
  )
  return (
    <div ref={card} className="history-card" data-panel={isPanel || undefined}>
      <button type="button" aria-current={isCurrent || undefined} title={prompt} onClick={() => onOpen(record)}>
        <span className="history-picture">
          <SmallPicture source={generatedImageThumbnails?.[0] ?? generatedImages[0]} />
        </span>
        <span className="history-words flex flex-col">
          <span dir="auto" className="truncate">
            {prompt}
          </span>
          <span className="truncate text-xs text-tint-tertiary">{modelName}</span>
          {!isPanel && (
            <span className="text-xs text-tint-tertiary">{new Date(createdAt).toLocaleDateString(language)}</span>
          )}
        </span>
      </button>
      {isPanel ? (
        <PopoverConfirm
          title={question}
          confirmButtonText={t('Delete')}
          confirmButtonColor="parlane-error"
          onConfirm={remove}
          withCancel
          position="bottom-end"
        >
          {deleteButton}
        </PopoverConfirm>
      ) : (
        deleteButton
      )}
    </div>
  )
})
// Names the memoized card for the developer tools.
RecordCard.displayName = 'RecordCard'
