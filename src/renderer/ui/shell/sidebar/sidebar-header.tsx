/*
 * Draws the top of the sidebar: the program's icon and name, which lead to the About page, and
 * icon buttons for searching, clearing the list and collapsing. Only the way to About goes through
 * `leave`, as it changes the page; the buttons work through the UI store or a dialog. The version
 * stands beside the name on a small screen only.
 */
import { ActionIcon } from '@mantine/core'
import { IconClearAll, IconLayoutSidebarLeftCollapse, IconSearch } from '@tabler/icons-react'
import type { ReactNode } from 'react'
import icon from '../../../../../assets/icon.svg'
import { useTranslate } from '../../../locales/translate'
import { navigate } from '../../../platform/ui-state/navigation'
import { useUIStore } from '../../../platform/ui-state/ui-store'
import { AppTooltip } from '../../render/components/app-tooltip'
import { openDialog } from '../../render/components/dialogs/dialogs'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { TestId } from '../../test-ids'
import { useVersion } from '../shortcuts/use-version'
import { useLeaveSidebar } from './use-leave-sidebar'

/** What the program is called, and what can be done with the list as a whole. */
export function SidebarHeader() {
  const t = useTranslate()
  const isSmall = useIsSmallScreen()
  const leave = useLeaveSidebar()
  const setShowSidebar = useUIStore(ui => ui.setShowSidebar)
  const setOpenSearchDialog = useUIStore(ui => ui.setOpenSearchDialog)
  // Navigates first, then closes the sidebar, which happens on a small screen only. The collapse
  // button below sets the store directly and so does not depend on the screen size.
  const openAbout = () => {
    navigate('/about')
    leave()
  }
  return (
    <div data-titlebar className="flex h-12 shrink-0 items-center justify-between gap-2 ps-3 pe-2">
      <button type="button" className="flex min-w-0 items-center gap-2 rounded-md px-1 py-0.5" onClick={openAbout}>
        <img src={icon} alt="" width={20} height={20} draggable={false} />
        {/* Where both don't fit, the version wraps out of sight. */}
        <span className="flex h-5 flex-wrap gap-x-2 overflow-hidden">
          <span className="font-semibold">Orvenna</span>
          {isSmall && <Version />}
        </span>
      </button>
      <div data-controls className="flex shrink-0">
        <HeaderButton label={t('Search')} onClick={() => setOpenSearchDialog(true, true)}>
          <IconSearch size={18} />
        </HeaderButton>
        <HeaderButton label={t('Clear Conversation List')} onClick={() => openDialog('clear-session-list')}>
          <IconClearAll size={18} />
        </HeaderButton>
        <HeaderButton label={t('Collapse')} testId={TestId.sidebar.collapse} onClick={() => setShowSidebar(false)}>
          <IconLayoutSidebarLeftCollapse size={18} className="rtl:-scale-x-100" />
        </HeaderButton>
      </div>
    </div>
  )
}

/**
 * Draws nothing until the version holds a digit, since the test then gives false, which React
 * leaves out.
 */
function Version() {
  const { version } = useVersion()
  return /\d/.test(version) && <span className="text-xs leading-5 text-tint-tertiary">{version}</span>
}

interface HeaderButtonProps {
  label: string
  testId?: string
  onClick: () => void
  children: ReactNode
}

/**
 * The button shows an icon without text, so one label serves as both tooltip and accessible name.
 * The tooltip waits a second (1000 ms), so a pointer that merely passes opens none.
 */
function HeaderButton({ label, testId, onClick, children }: HeaderButtonProps) {
  return (
    <AppTooltip label={label} openDelay={1000} position="bottom">
      <ActionIcon aria-label={label} data-testid={testId} onClick={onClick}>
        {children}
      </ActionIcon>
    </AppTooltip>
  )
}
