import { ActionIcon, Button, Popover } from '@mantine/core'
import { IconBriefcase, IconCircleCheckFilled, IconCircleMinus, IconWorld } from '@tabler/icons-react'
import { type ComponentProps, type MouseEvent, useEffect, useState } from 'react'
import { useTranslate } from '../../../../locales/translate'
import { blurMessageInput, focusMessageInput } from '../../../../platform/ui-state/message-input'
import { uiStore } from '../../../../platform/ui-state/ui-store'
import { BottomSheet } from '../../../render/components/bottom-sheet'
import { useOpeningCount } from '../../../render/components/use-opening-count'
import { useIsSmallScreen } from '../../../render/theme/screen-size'
import { TestId } from '../../../test-ids'
import { activeMenuStore, useInputMenu } from './active-menu'
import type { PanelChat } from './panel-chat'
import { useDelayed } from './use-delayed'
import { useWebSearch } from './web-search'
import { WorkModePanel } from './work-mode-panel'

/** In milliseconds: a pointer that passes by opens nothing, and one that misses the edge of the panel closes nothing. */
const OPEN_DELAY = 100
const CLOSE_DELAY = 250

/** Tells whether a chat answers or works, and opens the panel in which people choose that and all that goes with it. */
export function WorkModeSwitch(props: Omit<PanelChat, 'close'>) {
  const { sessionId, status } = props
  const t = useTranslate()
  const isSmall = useIsSmallScreen()
  const menu = useInputMenu('work-mode-panel')
  const opening = useOpeningCount(menu.opened)
  const { delay, cancel } = useDelayed()
  /** What opened it; under a pointer that only rests there, people write on. */
  const [openedBy, setOpenedBy] = useState<'pointer' | 'click' | 'key'>('pointer')

  const open = (by: typeof openedBy) => {
    cancel()
    setOpenedBy(by)
    menu.open()
  }
  const close = () => {
    cancel()
    // A delay may end when another menu or a dialog has taken its place, and has the focus.
    const isOpen = activeMenuStore.getState().activeMenu === 'work-mode-panel'
    if (isOpen && openedBy === 'click' && !isSmall) focusMessageInput()
    menu.close()
  }

  const { isOn: isSearching, issue } = useWebSearch(props)
  useEffect(() => {
    // The key that switches it has to know what people see.
    uiStore.getState().updateCurrentWebBrowsingDisplay(sessionId, isSearching)
  }, [sessionId, isSearching])

  const label = status.isActive ? t('Work Mode') : t('Chat Mode')
  const panel = <WorkModePanel key={opening} chat={{ ...props, close }} isSheet={isSmall} />
  const trigger = { label, isActive: status.isActive, isSearching, hasProblem: issue !== undefined }
  if (isSmall) {
    const toggle = () => {
      if (menu.opened) return close()
      blurMessageInput() // Its keyboard would lie over the panel.
      open('click')
    }
    return (
      <>
        <Trigger {...trigger} isCompact aria-haspopup="dialog" aria-expanded={menu.opened} onClick={toggle} />
        <BottomSheet opened={menu.opened} onClose={close} label={label}>
          {panel}
        </BottomSheet>
      </>
    )
  }
  return (
    <Popover
      opened={menu.opened}
      onChange={opens => !opens && close()}
      width={320}
      position="top-start"
      transitionProps={{ transition: 'pop', duration: 200 }}
      // Escape leads back from a feature's page first.
      closeOnEscape={false}
      trapFocus={openedBy !== 'pointer'}
      returnFocus={openedBy === 'key'}
    >
      <Popover.Target>
        <Trigger
          {...trigger}
          onMouseEnter={() => (menu.opened ? cancel() : delay(() => open('pointer'), OPEN_DELAY))}
          onMouseLeave={() => delay(close, CLOSE_DELAY)}
          onClick={({ detail }: MouseEvent) => open(detail === 0 ? 'key' : 'click')}
        />
      </Popover.Target>
      <Popover.Dropdown
        p={0}
        aria-label={label}
        onMouseEnter={cancel}
        onMouseLeave={() => delay(close, CLOSE_DELAY)}
        onMouseDown={event => openedBy === 'pointer' && event.preventDefault()}
      >
        {panel}
      </Popover.Dropdown>
    </Popover>
  )
}

interface TriggerProps extends ComponentProps<'button'> {
  label: string
  isActive: boolean
  isSearching: boolean
  /** Web search is on and can't run. */
  hasProblem: boolean
  isCompact?: boolean
}

function Trigger({ label, isActive, isSearching, hasProblem, isCompact = false, ...button }: TriggerProps) {
  const t = useTranslate()
  const common = {
    ...button,
    'aria-label': label,
    'aria-description': isSearching ? t('Web Search') : undefined,
    'data-testid': TestId.agent.modeTrigger,
    radius: 'xl',
    color: isActive ? 'parlane-brand' : 'parlane-secondary',
  }
  const dot = hasProblem && (
    <span className="absolute end-0 top-0 size-2 rounded-full bg-fill-error" data-testid="web-search-problem" />
  )
  if (isCompact) {
    return (
      <ActionIcon {...common} size={32} className="relative overflow-visible">
        <AgentModeBadgeIcon isActive={isActive} size={22} />
        {dot}
      </ActionIcon>
    )
  }
  return (
    <Button
      {...common}
      size="compact-md"
      variant="subtle"
      className="relative overflow-visible text-sm font-normal @max-md:px-1.5"
      classNames={{ section: '@max-md:m-0' }}
      leftSection={<AgentModeBadgeIcon isActive={isActive} size={18} badgeClassName="@md:hidden" />}
      rightSection={isSearching && <IconWorld size={14} aria-hidden />}
    >
      {/* In a narrow box the model's name needs the room. */}
      <span className="@max-md:hidden">{label}</span>
      {dot}
    </Button>
  )
}

interface AgentModeBadgeIconProps {
  isActive: boolean
  size: number
  badgeClassName?: string
}

function AgentModeBadgeIcon({ isActive, size, badgeClassName = '' }: AgentModeBadgeIconProps) {
  const Badge = isActive ? IconCircleCheckFilled : IconCircleMinus
  return (
    <span className="relative inline-flex">
      <IconBriefcase size={size} stroke={1.75} aria-hidden />
      <span className={`absolute -end-1 -bottom-1 rounded-full bg-background-raised ${badgeClassName}`}>
        <Badge size={Math.max(10, Math.round(size * 0.55))} aria-hidden />
      </span>
    </span>
  )
}
