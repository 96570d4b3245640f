/*
 * Draws one chat of the list for touch, in one of two forms. Usually it is a link: a tap opens the
 * chat and closes the sidebar, while a long press or a context menu event opens a menu to pin,
 * reorder or archive. While the list is being reordered it is a drag handle instead. The two are
 * separate components, so the switch discards the menu and press state of the first.
 */
import { IconArchive, IconArrowsSort, IconGripVertical, IconPin, IconPinnedOff } from '@tabler/icons-react'
import { type MouseEvent, use, useRef, useState } from 'react'
import { switchCurrentSession } from '../../../engine/actions/switch-session'
import { useTranslate } from '../../../locales/translate'
import { useUIStore } from '../../../platform/ui-state/ui-store'
import { ActionMenu } from '../../render/components/action-menu/action-menu'
import { TestId } from '../../test-ids'
import type { SessionItemProps } from './session-item'
import { SessionLink, SessionSummary } from './session-link'
import { DragHandleContext } from './sortable-item'
import { useLongPress } from './use-long-press'
import { useRowActions } from './use-row-actions'

/** A chat on a small screen: holding it opens its menu. */
export function TouchRow(props: SessionItemProps) {
  const { session, selected, isReordering } = props
  return (
    <div
      data-testid={TestId.sidebar.sessionItem}
      data-session-id={session.id}
      data-selected={selected || undefined}
      className="session-row"
    >
      {isReordering ? <MovableSession {...props} /> : <OpenableSession {...props} />}
    </div>
  )
}

function OpenableSession({ session, selected, onStartReordering }: SessionItemProps) {
  const t = useTranslate()
  // The store's plain setter in spite of its name: it closes only because it is called with false.
  const closeSidebar = useUIStore(ui => ui.setShowSidebar)
  /** Most rows never get a menu. */
  const [menu, setMenu] = useState<'none' | 'open' | 'closed'>('none')
  // The menu is mounted at the first opening and then stays, going between 'open' and 'closed'.
  const press = useLongPress(() => setMenu('open'))
  const link = useRef<HTMLButtonElement>(null)
  const { isArchiving, archive, pin } = useRowActions(session, link)
  const open = () => {
    // A click that still follows a long press must not open the chat; it only clears the flag, so
    // the next one works.
    if (press.wasLong()) return press.cancel()
    switchCurrentSession(session.id)
    closeSidebar(false)
  }
  const openMenu = (event: MouseEvent) => {
    event.preventDefault()
    // A finger gets it from the long press, which comes a moment later.
    const isTouch = event.nativeEvent instanceof PointerEvent && event.nativeEvent.pointerType === 'touch'
    // Other ways to ask for it, such as the right mouse button, open it at once.
    if (!isTouch) setMenu('open')
  }
  const items = [
    {
      text: session.starred ? t('Unpin') : t('Pin'),
      icon: session.starred ? IconPinnedOff : IconPin,
      testId: TestId.sidebar.sessionPin,
      onClick: pin,
    },
    { text: t('Adjust order'), icon: IconArrowsSort, onClick: onStartReordering },
    {
      text: t('Archive'),
      icon: IconArchive,
      disabled: isArchiving,
      testId: TestId.sidebar.sessionArchive,
      onClick: archive,
    },
  ]
  const changeMenu = (isOpen: boolean) => {
    setMenu(isOpen ? 'open' : 'closed')
    if (isOpen) return
    // `wasLong` outlasts the menu. A key brings no pointerdown to reset it, so without this the
    // next press by keyboard would open nothing.
    press.cancel()
    link.current?.focus({ preventScroll: true })
  }
  return (
    <>
      <SessionLink
        {...press.handlers}
        ref={link}
        session={session}
        selected={selected}
        data-pressed={press.isPressed || undefined}
        onContextMenu={openMenu}
        onOpen={open}
      />
      {menu !== 'none' && (
        <ActionMenu
          type="contextual"
          position="bottom-end"
          opened={menu === 'open'}
          onChange={changeMenu}
          items={items}
        >
          <span className="absolute end-2 bottom-0" />
        </ActionMenu>
      )}
    </>
  )
}

function MovableSession({ session }: SessionItemProps) {
  const t = useTranslate()
  // Undefined where dragging is disabled; the optional accesses below then leave a button that
  // moves nothing.
  const handle = use(DragHandleContext)
  return (
    <button
      {...handle?.listeners}
      ref={handle?.ref}
      type="button"
      tabIndex={-1}
      aria-label={t('{{label}}: {{value}}', { label: t('Adjust order'), value: session.name })}
      aria-describedby={handle?.descriptionId}
      className="session-body cursor-grab"
    >
      <SessionSummary session={session} hidesStatus />
      <IconGripVertical size={16} className="shrink-0 text-tint-tertiary" aria-hidden />
    </button>
  )
}
