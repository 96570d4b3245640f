import { ActionIcon } from '@mantine/core'
import { IconArchive, IconArrowsMoveVertical, IconGripVertical, IconPin, IconPinFilled } from '@tabler/icons-react'
import { memo, useState } from 'react'
import type { SessionMetaRecord } from '../../../../shared/session/session'
import { switchCurrentSession } from '../../../engine/actions/current-session'
import { useTranslate } from '../../../locales/translate'
import { useUIStore } from '../../../platform/ui-state/ui-store'
import { ActionMenu } from '../../render/components/action-menu/action-menu'
import { AppTooltip } from '../../render/components/app-tooltip'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { TestId } from '../../test-ids'
import { archiveSession, renameSession, togglePin } from './session-actions'
import { SessionLink } from './session-link'
import { SessionNameField } from './session-name-field'
import { useLongPress } from './use-long-press'

export interface SessionItemProps {
  session: SessionMetaRecord
  selected: boolean
  isReordering?: boolean
  onStartReordering?: () => void
}

/** One chat of the list. */
export const SessionItem = memo(function SessionItem(props: SessionItemProps) {
  const { session, selected } = props
  const isSmall = useIsSmallScreen()
  return (
    <div
      data-testid={TestId.sidebar.sessionItem}
      data-session-id={session.id}
      data-selected={selected || undefined}
      className="session-item"
    >
      {isSmall ? <TouchRow {...props} /> : <PointerRow {...props} />}
    </div>
  )
})

/** Shows its buttons under the pointer and with the keyboard's focus. */
function PointerRow({ session, selected }: SessionItemProps) {
  const t = useTranslate()
  const [isActive, setActive] = useState(false)
  const [isRenaming, setRenaming] = useState(false)
  const [isArchiving, archive] = useArchiving(session.id, selected)
  if (isRenaming) {
    return (
      <SessionNameField
        name={session.name}
        onCommit={name => {
          setRenaming(false)
          void renameSession(session, name)
        }}
        onCancel={() => setRenaming(false)}
      />
    )
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: being there is no action
    <div className="contents" onMouseEnter={() => setActive(true)} onMouseLeave={() => setActive(false)}>
      <SessionLink
        session={session}
        selected={selected}
        isTimeShown={!isActive}
        onOpen={() => switchCurrentSession(session.id)}
        onRename={() => setRenaming(true)}
      />
      {isActive && (
        <div className="session-buttons">
          <AppTooltip label={session.starred ? t('Unpin') : t('Pin')} openDelay={1000}>
            <ActionIcon
              size="sm"
              aria-label={session.starred ? t('Unpin') : t('Pin')}
              data-testid={TestId.sidebar.sessionPin}
              onClick={() => togglePin(session)}
            >
              {session.starred ? <IconPinFilled size={15} className="text-tint-brand" /> : <IconPin size={15} />}
            </ActionIcon>
          </AppTooltip>
          <AppTooltip label={t('Archive')} openDelay={1000}>
            <ActionIcon
              size="sm"
              aria-label={t('Archive')}
              loading={isArchiving}
              data-testid={TestId.sidebar.sessionArchive}
              onClick={archive}
            >
              <IconArchive size={15} />
            </ActionIcon>
          </AppTooltip>
        </div>
      )}
    </div>
  )
}

/** Holding it opens its menu. */
function TouchRow({ session, selected, isReordering = false, onStartReordering }: SessionItemProps) {
  const t = useTranslate()
  const setShowSidebar = useUIStore(ui => ui.setShowSidebar)
  const [isMenuOpen, openMenu] = useState(false)
  const [isArchiving, archive] = useArchiving(session.id, selected)
  const press = useLongPress(() => openMenu(true))
  const open = () => {
    if (isReordering) return
    if (press.wasLongPress()) return press.forgetLongPress()
    switchCurrentSession(session.id)
    setShowSidebar(false)
  }
  return (
    <>
      <ActionMenu
        type="contextual"
        position="bottom-end"
        opened={isMenuOpen}
        onChange={opened => {
          openMenu(opened)
          if (!opened) press.forgetLongPress()
        }}
        items={[
          { text: session.starred ? t('Unpin') : t('Pin'), icon: IconPin, onClick: () => togglePin(session) },
          {
            text: t('Adjust order'),
            icon: IconArrowsMoveVertical,
            disabled: !onStartReordering,
            onClick: () => onStartReordering?.(),
          },
          { text: t('Archive'), icon: IconArchive, disabled: isArchiving, onClick: archive },
        ]}
      >
        {/* biome-ignore lint/a11y/noStaticElementInteractions: only around the link */}
        <div
          className="contents"
          {...(!isReordering && press.handlers)}
          onContextMenu={event => event.preventDefault()}
        >
          <SessionLink session={session} selected={selected} isPressed={press.isPressed} onOpen={open} />
        </div>
      </ActionMenu>
      {isReordering && <IconGripVertical size={16} className="text-tint-tertiary" aria-hidden />}
    </>
  )
}

function useArchiving(id: string, selected: boolean): [isArchiving: boolean, archive: () => Promise<void>] {
  const [isArchiving, setArchiving] = useState(false)
  const archive = async () => {
    if (isArchiving) return
    setArchiving(true)
    await archiveSession(id, selected)
    setArchiving(false)
  }
  return [isArchiving, archive]
}
