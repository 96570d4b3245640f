import { Loader } from '@mantine/core'
import { useMergedRef } from '@mantine/hooks'
import { IconAlertTriangle } from '@tabler/icons-react'
import { type ComponentProps, type ReactNode, use } from 'react'
import type { SessionMetaRecord } from '../../../../shared/session/session'
import { type SessionActivity, useSessionActivity } from '../../../engine/actions/session-activity'
import type { PlainTextKey } from '../../../locales/text-keys'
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

const MARKS: Record<Exclude<SessionActivity, 'idle'>, { label: PlainTextKey; mark: ReactNode }> = {
  generating: { label: 'Generating...', mark: <Loader size={12} /> },
  waiting: { label: 'Waiting for approval', mark: <IconAlertTriangle size={14} className="text-tint-warning" /> },
  completed: { label: 'Completed', mark: <span className="size-2 rounded-full bg-fill-brand" /> },
}

function ActivityMark({ activity, isSpokenOnly }: { activity: keyof typeof MARKS; isSpokenOnly?: boolean }) {
  const t = useTranslate()
  const { mark, label } = MARKS[activity]
  return (
    <span role="img" aria-label={t(label)} title={t(label)} className={isSpokenOnly ? 'sr-only' : 'session-activity'}>
      {mark}
    </span>
  )
}
