import { ActionIcon, Button } from '@mantine/core'
import {
  IconClearAll,
  IconInfoCircle,
  IconLayoutSidebarLeftCollapse,
  IconPlus,
  IconSettings,
} from '@tabler/icons-react'
import icon from '../../../../../assets/icon.svg'
import { useTranslate } from '../../../locales/translate'
import { trackingEvent } from '../../../platform/analytics/tracking-event'
import { navigate } from '../../../platform/ui-state/navigation'
import { settingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { useUIStore } from '../../../platform/ui-state/ui-store'
import { AppTooltip } from '../../render/components/app-tooltip'
import { openDialog } from '../../render/components/dialogs/dialogs'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { TestId } from '../../test-ids'
import { SessionList } from './session-list'
import './sidebar.css'

/** The column beside the page: what the program is, all chats, and the ways to everything else. */
export function Sidebar() {
  const t = useTranslate()
  const isSmall = useIsSmallScreen()
  const isShown = useUIStore(ui => ui.showSidebar)
  const setShowSidebar = useUIStore(ui => ui.setShowSidebar)
  const leave = (open: () => void) => () => {
    open()
    if (isSmall) setShowSidebar(false)
  }
  const startChat = leave(() => {
    navigate('/')
    trackingEvent('create_new_conversation', { event_category: 'user' })
  })
  return (
    <nav className="sidebar" data-testid={TestId.sidebar.root} data-open={isShown} inert={!isShown}>
      <div data-titlebar className="flex h-12 shrink-0 items-center gap-1 ps-4 pe-2">
        <button type="button" className="flex min-w-0 items-center gap-2" onClick={leave(() => navigate('/about'))}>
          <img src={icon} alt="" width={20} height={20} />
          <span className="truncate font-semibold">Orvenna</span>
        </button>
        <div data-controls className="ms-auto flex">
          <AppTooltip label={t('Clear Conversation List')} openDelay={1000}>
            <ActionIcon aria-label={t('Clear Conversation List')} onClick={() => openDialog('clear-session-list')}>
              <IconClearAll size={18} />
            </ActionIcon>
          </AppTooltip>
          <AppTooltip label={t('Collapse')} openDelay={1000}>
            <ActionIcon
              aria-label={t('Collapse')}
              data-testid={TestId.sidebar.collapse}
              onClick={() => setShowSidebar(false)}
            >
              <IconLayoutSidebarLeftCollapse size={18} className="rtl:-scale-x-100" />
            </ActionIcon>
          </AppTooltip>
        </div>
      </div>
      <SessionList />
      <div className="flex flex-col gap-1 border-t border-line p-2">
        <Button leftSection={<IconPlus size={16} />} data-testid={TestId.sidebar.newChat} onClick={startChat}>
          {t('New Chat')}
        </Button>
        <Button
          variant="subtle"
          color="parlane-secondary"
          leftSection={<IconSettings size={16} />}
          data-testid={TestId.sidebar.settingsTrigger}
          onClick={leave(() => settingsNavigation.navigateToSettings())}
        >
          {t('Settings')}
        </Button>
        <Button
          variant="subtle"
          color="parlane-secondary"
          leftSection={<IconInfoCircle size={16} />}
          onClick={leave(() => navigate('/about'))}
        >
          {t('About')}
        </Button>
      </div>
    </nav>
  )
}
