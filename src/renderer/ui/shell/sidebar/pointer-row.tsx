import { ActionIcon, Loader } from '@mantine/core'
import { IconArchive, IconPin, IconPinFilled } from '@tabler/icons-react'
import { type KeyboardEvent, type ReactNode, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { SessionMetaRecord } from '../../../../shared/session/session'
import { switchCurrentSession } from '../../../engine/actions/switch-session'
import { useTranslate } from '../../../locales/translate'
import { focusMessageInput } from '../../../platform/ui-state/message-input'
import { AppTooltip } from '../../render/components/app-tooltip'
import { TestId } from '../../test-ids'
import { renameSession } from './session-actions'
import { SessionLink } from './session-link'
import { SessionNameField } from './session-name-field'
import { useHover } from './use-hover'
import { useRowActions } from './use-row-actions'

interface PointerRowProps {
  session: SessionMetaRecord
  selected: boolean
}

/** A chat on a large screen: its buttons show under the pointer and while the keyboard is in the row. */
export function PointerRow({ session, selected }: PointerRowProps) {
  const link = useRef<HTMLButtonElement>(null)
  const row = useRef<HTMLDivElement>(null)
  const actions = useRowActions(session, row)
  const { isHovered, ...hover } = useHover(row)
  const [isFocused, setFocused] = useState(false)
  const [isRenaming, setRenaming] = useState(false)
  /** A double click renames only the chat that was open before it. */
  const wasSelected = useRef(selected)
  const isActive = (isHovered || isFocused) && !isRenaming

  const rename = (name: string) => {
    setRenaming(false)
    void renameSession(session, name)
  }
  const endRenaming = (name?: string) => {
    flushSync(() => (name === undefined ? setRenaming(false) : rename(name)))
    link.current?.focus()
  }
  const pressKey = (event: KeyboardEvent) => {
    if (event.key === 'F2') setRenaming(true)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the controls are inside
    <div
      data-testid={TestId.sidebar.sessionItem}
      data-session-id={session.id}
      data-selected={selected || undefined}
      data-active={isActive || undefined}
      className="session-row"
      {...hover}
      ref={row}
      onFocus={event => {
        // Never taken back here: a button would go away under the mouse that presses it.
        if (event.target.matches(':focus-visible')) setFocused(true)
      }}
      onBlur={event => setFocused(event.currentTarget.contains(event.relatedTarget))}
      onMouseDown={event => {
        if (event.detail === 1) wasSelected.current = selected
      }}
      onKeyDown={pressKey}
    >
      <SessionLink
        ref={link}
        session={session}
        selected={selected}
        hidesStatus={isActive}
        onOpen={() => {
          switchCurrentSession(session.id)
          if (selected) focusMessageInput() // A chat that opens does that itself.
        }}
        onRename={() => wasSelected.current && setRenaming(true)}
      />
      {isRenaming && <SessionNameField name={session.name} onLeave={rename} onKey={endRenaming} />}
      {isActive && <SessionButtons isPinned={session.starred} {...actions} />}
    </div>
  )
}

type SessionButtonsProps = ReturnType<typeof useRowActions> & { isPinned?: boolean }

function SessionButtons({ isPinned, pin, isArchiving, archive }: SessionButtonsProps) {
  const t = useTranslate()
  /** Whoever has just used a button knows what it does. */
  const [isExplained, setExplained] = useState(true)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the buttons are inside
    // biome-ignore lint/a11y/useKeyWithClickEvents: a key clicks too
    <div className="session-buttons" onClick={() => setExplained(false)}>
      <SessionButton
        label={isPinned ? t('Unpin') : t('Pin')}
        isExplained={isExplained}
        testId={TestId.sidebar.sessionPin}
        onClick={pin}
      >
        {isPinned ? <IconPinFilled size={15} className="text-tint-brand" /> : <IconPin size={15} />}
      </SessionButton>
      <SessionButton
        label={t('Archive')}
        isExplained={isExplained}
        testId={TestId.sidebar.sessionArchive}
        onClick={archive}
      >
        {/* Not the kit's own state, which would take the focus from the button. */}
        {isArchiving ? <Loader size={15} color="parlane-tertiary" /> : <IconArchive size={15} />}
      </SessionButton>
    </div>
  )
}

interface SessionButtonProps {
  label: string
  isExplained: boolean
  testId: string
  onClick: () => void
  children: ReactNode
}

function SessionButton({ label, isExplained, testId, onClick, children }: SessionButtonProps) {
  return (
    <AppTooltip label={label} openDelay={1000} opened={isExplained ? undefined : false}>
      <ActionIcon size={24} aria-label={label} data-testid={testId} onClick={onClick}>
        {children}
      </ActionIcon>
    </AppTooltip>
  )
}
