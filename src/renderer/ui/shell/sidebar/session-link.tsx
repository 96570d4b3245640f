import { Loader } from '@mantine/core'
import { useMergedRef } from '@mantine/hooks'
import { type ComponentProps, use } from 'react'
import type { SessionMetaRecord } from '../../../../shared/session/session'
import { type SessionActivity, useSessionActivity } from '../../../engine/actions/session-activity'
import { useTranslate } from '../../../locales/translate'
import { TestId } from '../../test-ids'
import { SessionIcon } from './session-icon'
import { formatSessionTime } from './session-time'
import { DragHandleContext } from './sortable-item'

interface SessionLinkProps extends SessionSummaryProps, Omit<ComponentProps<'button'>, 'type' | 'onClick'> {
  selected: boolean
  onOpen: () => void
}

/**
 * The part of a row that opens its chat, and by which the row is dragged. A button, since the browser would show the
 * address of a link wherever the pointer rests.
 */
export function SessionLink(props: SessionLinkProps) {
  const { session, selected, hidesStatus, onRename, onOpen, ref: ownRef, ...properties } = props
  const handle = use(DragHandleContext)
  const ref = useMergedRef(ownRef, handle?.ref)
  return (
    <button
      {...properties}
      {...handle?.listeners}
      ref={ref}
      type="button"
      aria-describedby={handle?.descriptionId}
      aria-current={selected ? 'page' : undefined}
      // The list is the one tab stop; the arrow keys lead from row to row.
      tabIndex={-1}
      className="session-body"
      onClick={onOpen}
    >
      <SessionSummary session={session} hidesStatus={hidesStatus} onRename={onRename} />
    </button>
  )
}

interface SessionSummaryProps {
  session: SessionMetaRecord
  /** Leaves the end of the row to its buttons. */
  hidesStatus?: boolean
  onRename?: () => void
}

/** What a chat is called, and what goes on in it or when it was created. */
export function SessionSummary({ session, hidesStatus, onRename }: SessionSummaryProps) {
  const activity = useSessionActivity(session.id)
  return (
    <>
      <SessionIcon type={session.type} />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: F2 does the same */}
      <span
        dir="auto"
        data-testid={TestId.sidebar.sessionTitle}
        className={`session-name ${activity === 'completed' ? 'font-bold' : ''}`}
        onDoubleClick={onRename}
      >
        {session.name}
      </span>
      {activity !== 'idle' && <ActivityMark activity={activity} isSpokenOnly={hidesStatus} />}
      {activity === 'idle' && !hidesStatus && (
        <span className="session-time max-sm:hidden">{formatSessionTime(session.createdAt)}</span>
      )}
    </>
  )
}

function ActivityMark({ activity, isSpokenOnly }: { activity: SessionActivity; isSpokenOnly?: boolean }) {
  const t = useTranslate()
  const label = activity === 'generating' ? t('Generating...') : t('Completed')
  return (
    <span role="img" aria-label={label} title={label} className={isSpokenOnly ? 'sr-only' : 'session-activity'}>
      {activity === 'generating' ? <Loader size={12} /> : <span className="size-2 rounded-full bg-fill-brand" />}
    </span>
  )
}
