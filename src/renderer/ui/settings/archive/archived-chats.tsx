/*
 * Lists the archived chats page by page, with a search over their names and buttons to restore or
 * delete them. The search sees only loaded pages, so while there is something to look for, the
 * remaining pages are fetched one after another. Each row does its own work and keeps its own
 * state; deleting all of them is done by the list, which locks every row meanwhile. Both deletions
 * ask first, and failures end in the log and a toast.
 */
import { ActionIcon, Button, Loader, TextInput } from '@mantine/core'
import { IconArchiveOff, IconSearch, IconTrash } from '@tabler/icons-react'
import { useEffect, useState } from 'react'
import type { SessionMetaRecord } from '../../../../shared/session/session'
import { deleteAllArchivedSessions, deleteSession } from '../../../engine/actions/session-list'
import { switchCurrentSession } from '../../../engine/actions/switch-session'
import { useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { getLogger } from '../../../platform/logging/logger'
import { toastActions } from '../../../platform/ui-state/toasts'
import { confirmSessionDeletion } from '../../chat/page/confirm-session-deletion'
import { Avatar } from '../../render/avatar/avatar'
import { AppTooltip } from '../../render/components/app-tooltip'
import { openDialog } from '../../render/components/dialogs/dialogs'
import { LoadFailure } from '../controls/load-failure'

const log = getLogger('archived-chats')

/** The chats that were taken out of the list: to be read, brought back or deleted for good. */
export function ArchivedChats() {
  const t = useTranslate()
  const { archivedSessionMetaList, isLoading, isError, refetch, hasNextPage, isFetchingNextPage, fetchNextPage } =
    rendererApplication.sessionHooks.useArchivedSessionList()
  const [isDeletingAll, setDeletingAll] = useState(false)
  const [search, setSearch] = useState('')
  // An empty search, or one of nothing but spaces, becomes '' here. Every name includes that, so
  // the whole list is shown.
  const searched = search.trim().toLocaleLowerCase()
  const found = archivedSessionMetaList.filter(({ name }) => name.toLocaleLowerCase().includes(searched))

  // What is looked for may stand on a later page.
  useEffect(() => {
    // Each page that arrives changes what the effect depends on and so starts the next fetch,
    // until no page is left, even if something was found already. The check for a running fetch
    // prevents a second one beside it, and the one for an error keeps a failing page from being
    // asked for again and again.
    if (searched && hasNextPage && !isFetchingNextPage && !isError) void fetchNextPage()
  }, [searched, hasNextPage, isFetchingNextPage, isError, fetchNextPage])

  const deleteAll = async () => {
    const isWanted = await openDialog('confirm', {
      title: t('Delete all archived chats?'),
      message: t('This will permanently delete every archived chat. This cannot be undone.'),
      confirmText: t('Delete All'),
      danger: true,
    })
    // Nothing is locked or deleted until the question has been answered with yes.
    if (!isWanted) return
    // Turns the button into a loader and, through `isLocked`, disables the actions of all rows, so
    // that no chat is restored or deleted on its own in the meantime.
    setDeletingAll(true)
    try {
      await deleteAllArchivedSessions()
    } catch (error) {
      log.error('Failed to delete all archived sessions:', error)
      toastActions.add(t('Failed to delete chat. Please try again.'))
    } finally {
      // Done after a failure as well, as chats may still be there and have to be usable again.
      setDeletingAll(false)
    }
  }
  // Looks at the list before the search, which tells an archive with nothing in it from a search
  // without a match. The search field depends on this too: if it went by the matches, it would
  // vanish under somebody who has typed a name that does not exist.
  const isEmpty = archivedSessionMetaList.length === 0
  return (
    <div className="flex flex-col gap-4">
      <div className="flex flex-wrap items-center justify-between gap-2">
        <h2 className="text-xl font-semibold">{t('Archived Chats')}</h2>
        {!isEmpty && (
          <Button size="sm" variant="light" color="parlane-error" loading={isDeletingAll} onClick={deleteAll}>
            {t('Delete All')}
          </Button>
        )}
      </div>
      <p className="text-tint-secondary">
        {t('Archived chats are hidden from the chat list. You can restore or permanently delete them here.')}
      </p>
      {!isEmpty && (
        <TextInput
          type="search"
          leftSection={<IconSearch size={16} />}
          aria-label={t('Search')}
          placeholder={t('Search')}
          value={search}
          onChange={event => setSearch(event.currentTarget.value)}
        />
      )}
      {isLoading && <Loader className="self-center" />}
      {isError && <LoadFailure onRetry={() => refetch()} />}
      {!isLoading && !isError && found.length === 0 && !isFetchingNextPage && (
        <p className="py-6 text-center text-tint-tertiary">
          {isEmpty ? t('No archived chats') : t('No results found')}
        </p>
      )}
      <ul>
        {found.map(session => (
          <ArchivedChat key={session.id} session={session} isLocked={isDeletingAll} />
        ))}
      </ul>
      {hasNextPage && (
        <Button variant="default" className="self-center" loading={isFetchingNextPage} onClick={() => fetchNextPage()}>
          {t('Load More')}
        </Button>
      )}
    </div>
  )
}

interface ArchivedChatProps {
  session: SessionMetaRecord
  /**
   * True while all archived chats are being deleted.
   */
  isLocked: boolean
}

function ArchivedChat({ session, isLocked }: ArchivedChatProps) {
  const t = useTranslate()
  // Undefined when the row is at rest. Otherwise it names the button that shows the loader, while
  // both are disabled.
  const [work, setWork] = useState<'restoring' | 'deleting'>()
  const { assistantAvatarKey: avatarKey, picUrl, type: sessionType } = session

  const restore = async () => {
    const { sessions } = rendererApplication
    // Set before the first wait, so that a second click finds the buttons disabled.
    setWork('restoring')
    try {
      // Such a chat was archived since it could not be read, and may still be so.
      if (session.recoveryArchived) await sessions.restoreSessionWithoutLoading(session.id)
      else await sessions.restoreSession(session.id)
    } catch (error) {
      log.error('Failed to restore archived session:', error)
      toastActions.add(t('Failed to restore chat. Please try again.'))
      // Only a failure frees the row. After a success it stays busy, so a chat that is restored
      // already cannot be worked on again while the list still shows it.
      setWork(undefined)
    }
  }
  const remove = async () => {
    // Asked before the row is marked as busy, so that backing out leaves nothing to reset.
    if (!(await confirmSessionDeletion(session.id))) return
    setWork('deleting')
    try {
      await deleteSession(session.id)
    } catch (error) {
      log.error('Failed to delete archived session:', error)
      toastActions.add(t('Failed to delete chat. Please try again.'))
      // As with restoring, the row is freed only so that people can try again.
      setWork(undefined)
    }
  }
  // Covers the two small buttons alone. The chat can still be opened by its name while the row is
  // busy, and other rows are not held up by this one's work.
  const isBusy = isLocked || work !== undefined
  return (
    <li className="flex items-center gap-1 border-b border-line py-1">
      <button
        type="button"
        className="flex min-h-9 min-w-0 flex-1 items-center gap-2.5 rounded-md px-2 text-start hover:bg-background-hover"
        onClick={() => switchCurrentSession(session.id)}
      >
        {/* biome-ignore lint/a11y/useValidAriaRole: whose picture it is */}
        <Avatar role="assistant" assistant={{ avatarKey, picUrl, sessionType }} className="size-6" />
        <span dir="auto" className="truncate">
          {session.name}
        </span>
      </button>
      <AppTooltip label={t('Restore')} openDelay={1000}>
        <ActionIcon aria-label={t('Restore')} loading={work === 'restoring'} disabled={isBusy} onClick={restore}>
          <IconArchiveOff size={18} />
        </ActionIcon>
      </AppTooltip>
      <AppTooltip label={t('Delete')} openDelay={1000}>
        <ActionIcon aria-label={t('Delete')} loading={work === 'deleting'} disabled={isBusy} onClick={remove}>
          <IconTrash size={18} />
        </ActionIcon>
      </AppTooltip>
    </li>
  )
}
