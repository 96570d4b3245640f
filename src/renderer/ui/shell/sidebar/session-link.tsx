import { Loader } from '@mantine/core'
import { IconMessageCircle, IconPhoto } from '@tabler/icons-react'
import { use, useRef } from 'react'
import type { SessionMetaRecord } from '../../../../shared/session/session'
import { useSessionActivity } from '../../../engine/actions/session-activity'
import { useTranslate } from '../../../locales/translate'
import { TestId } from '../../test-ids'
import { formatSessionTime } from './session-time'
import { DragHandleContext } from './sortable-item'

interface SessionLinkProps {
  session: SessionMetaRecord
  selected: boolean
  isTimeShown?: boolean
  isPressed?: boolean
  onOpen: () => void
  onRename?: () => void
}

/** The name of a chat and what goes on in it. */
export function SessionLink({ session, selected, isTimeShown, isPressed, onOpen, onRename }: SessionLinkProps) {
  const handle = use(DragHandleContext)
  const activity = useSessionActivity(session.id)
  /** A double click renames only what was open before it; else its first half has just opened the chat. */
  const wasSelected = useRef(selected)
  const Icon = session.type === 'picture' ? IconPhoto : IconMessageCircle
  return (
    <a
      ref={handle?.ref}
      {...handle?.listeners}
      href={`#/session/${encodeURIComponent(session.id)}`}
      draggable={false}
      aria-current={selected ? 'page' : undefined}
      data-pressed={isPressed || undefined}
      className="session-link"
      onClick={event => {
        event.preventDefault()
        if (event.detail <= 1) wasSelected.current = selected
        onOpen()
      }}
    >
      <Icon size={16} className="shrink-0" aria-hidden />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a shortcut for the mouse */}
      <span
        dir="auto"
        data-testid={TestId.sidebar.sessionTitle}
        className={`min-w-0 flex-1 truncate ${activity === 'completed' ? 'font-bold' : ''}`}
        onDoubleClick={() => wasSelected.current && onRename?.()}
      >
        {session.name}
      </span>
      {isTimeShown && activity === 'idle' ? (
        <span className="shrink-0 text-xs text-tint-tertiary">{formatSessionTime(session.createdAt)}</span>
      ) : (
        <ActivityMark activity={activity} />
      )}
    </a>
  )
}

function ActivityMark({ activity }: { activity: ReturnType<typeof useSessionActivity> }) {
  const t = useTranslate()
  if (activity === 'idle') return null
  const label = activity === 'generating' ? t('Generating...') : t('Completed')
  return (
    <span role="img" aria-label={label} title={label} className="grid size-4 shrink-0 place-items-center">
      {activity === 'generating' ? <Loader size={12} /> : <span className="size-2 rounded-full bg-fill-brand" />}
    </span>
  )
}
