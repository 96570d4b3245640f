/*
 * Draws the foot of the sidebar: a button for a new chat and below it the links to other pages.
 * Each link hands its own `open` to one shared button component, which runs it and then leaves the
 * sidebar, so a new entry needs no closing of its own. The About entry adds the version, and a dot
 * once an update has been downloaded. Screen size matters twice: classes turn the column of links
 * into a row, and the links themselves shrink to bare icons.
 */
import {
  IconCode,
  IconHelpCircle,
  IconInfoCircle,
  IconPhoto,
  IconPlus,
  IconSettings,
  IconSparkles,
} from '@tabler/icons-react'
import type { ComponentType } from 'react'
import { areDevPagesEnabled } from '../../../dev/dev-tools-config'
import { useTranslate } from '../../../locales/translate'
import { trackingEvent } from '../../../platform/analytics/tracking-event'
import { focusMessageInput } from '../../../platform/ui-state/message-input'
import { navigate } from '../../../platform/ui-state/navigation'
import { settingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { AppTooltip } from '../../render/components/app-tooltip'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { TestId } from '../../test-ids'
import { useVersion } from '../shortcuts/use-version'
import { useUpdateStore } from '../updates/update-store'
import { useLeaveSidebar } from './use-leave-sidebar'

/** The ways to everything that is no chat yet, or none at all. */
export function SidebarFooter() {
  const t = useTranslate()
  const isSmall = useIsSmallScreen()
  const leave = useLeaveSidebar()
  const startChat = () => {
    navigate('/')
    if (!isSmall) focusMessageInput() // Where the page for a new chat is open already, nothing else does that.
    // Does nothing on a wide screen, where the sidebar stays beside the page.
    leave()
    trackingEvent('create_new_conversation')
  }
  return (
    <div className="flex shrink-0 flex-col gap-1 border-t border-line p-2">
      <button type="button" data-testid={TestId.sidebar.newChat} className="sidebar-new" onClick={startChat}>
        <IconPlus size={16} aria-hidden />
        <span className="truncate">{t('New Chat')}</span>
      </button>
      <div className="flex flex-col max-sm:flex-row max-sm:justify-around">
        <FooterLink
          label={t('Image Creator')}
          icon={IconPhoto}
          testId={TestId.sidebar.newImage}
          open={() => navigate('/image-creator')}
        />
        <FooterLink label={t('My Copilots')} icon={IconSparkles} open={() => navigate('/copilots')} />
        <FooterLink
          label={t('Settings')}
          icon={IconSettings}
          testId={TestId.sidebar.settingsTrigger}
          open={() => settingsNavigation.navigateToSettings()}
        />
        <FooterLink label={t('Help')} icon={IconHelpCircle} open={() => navigate('/guide')} />
        {areDevPagesEnabled && <FooterLink label="Dev Tools" icon={IconCode} open={() => navigate('/dev')} />}
        <AboutNavLink />
      </div>
    </div>
  )
}

/**
 * Follows the update store, so the dot appears as soon as the status turns to "downloaded". The
 * version counts only once it holds a digit: "1.2.3" becomes "(1.2.3)", while a text without one
 * gives an empty detail, which draws nothing.
 */
function AboutNavLink() {
  const t = useTranslate()
  const isUpdateReady = useUpdateStore(update => update.status === 'downloaded')
  const { version } = useVersion()
  return (
    <FooterLink
      label={t('About')}
      detail={/\d/.test(version) ? `(${version})` : ''}
      icon={IconInfoCircle}
      news={isUpdateReady ? t('Update ready to install') : undefined}
      open={() => navigate('/about')}
    />
  )
}

interface FooterLinkProps {
  label: string
  /**
   * Shown beside the label on a wide screen only; the icon form leaves it out.
   */
  detail?: string
  icon: ComponentType<{ size: number; 'aria-hidden': boolean }>
  /** What waits there: a dot marks it. */
  news?: string
  testId?: string
  /**
   * Only goes there; closing the sidebar is left to the link.
   */
  open: () => void
}

/** Icon and label, on a small screen the icon alone. */
function FooterLink({ label, detail, icon: Icon, news, testId, open }: FooterLinkProps) {
  const t = useTranslate()
  const isSmall = useIsSmallScreen()
  const leave = useLeaveSidebar()
  const openAndLeave = () => {
    open()
    leave()
  }
  // Without news this is undefined, which React draws as nothing. On a wide screen its label also
  // becomes part of the button's name.
  const dot = news && (
    <span role="img" aria-label={news} title={news} className="size-2 shrink-0 rounded-full bg-tint-brand" />
  )
  if (isSmall) {
    // An aria-label replaces what the button contains, the dot's label included, so the news has
    // to be part of the name: "About: Update ready to install".
    const name = news ? t('{{label}}: {{value}}', { label, value: news }) : label
    return (
      <AppTooltip label={name}>
        <button type="button" aria-label={name} data-testid={testId} className="sidebar-link" onClick={openAndLeave}>
          <Icon size={20} aria-hidden />
          {dot}
        </button>
      </AppTooltip>
    )
  }
  return (
    <button type="button" data-testid={testId} className="sidebar-link" onClick={openAndLeave}>
      <Icon size={16} aria-hidden />
      {/* A detail that has no room beside the label falls out of sight whole. */}
      <span className="flex h-5 min-w-0 flex-wrap items-center gap-x-2 overflow-hidden">
        <span className="max-w-full truncate">{label}</span>
        {detail && <span className="text-xs/5 text-tint-tertiary">{detail}</span>}
      </span>
      {dot}
    </button>
  )
}
