/*
 * Shows a bar with two chips, one for how commands are approved and one for the folders an agent
 * works in, each of which opens a popover to change its setting. Both are built on one menu
 * component, which gets its open state and the functions to open and close it from useInputMenu.
 * The bar passes the session id down, and the chips read the current values through hooks. A
 * chosen approval mode goes back through the hook that gave the current one, while the list of
 * folders does its own work with the session id.
 */
import { Divider, Popover } from '@mantine/core'
import { IconAlertTriangle, IconFolder, IconInfoCircle, IconTerminal2 } from '@tabler/icons-react'
import type { ComponentProps, ReactNode } from 'react'
import type { ChosenModel } from '../../../../engine/sessions/new-chat-model'
import { useTranslate } from '../../../../locales/translate'
import { NEW_SESSION, useUIStore } from '../../../../platform/ui-state/ui-store'
import { ExactText } from '../../../render/components/exact-text'
import { TestId } from '../../../test-ids'
import { runAction } from '../../message/message-actions/run-action'
import { useInputMenu } from './active-menu'
import { APPROVAL_MODE_LABELS, CommandApprovalModeList } from './command-approval-mode-list'
import { getFolderName, useClosedDirectories, useCommandApprovalMode, useWorkingDirectories } from './permissions'
import { WorkingDirectoryList } from './working-directory-list'

interface AgentStatusBarProps {
  /** "new" for a chat that does not exist yet. */
  sessionId: string
  /**
   * Only the approval chip needs it, to read and update the mode.
   */
  model: ChosenModel | undefined
}

/** What the agent of a chat may do unasked, at the top of the message box. */
export function AgentStatusBar({ sessionId, model }: AgentStatusBarProps) {
  const t = useTranslate()
  // True while the new chat has neither an approval mode nor folders of its own, but a default
  // exists for at least one of them. An empty list of default folders has length 0 and does not
  // count. An empty list in newSessionState does count as the chat's own, since an array is
  // truthy, and it hides the hint.
  const isCarriedOver = useUIStore(ui => {
    const { commandApprovalMode, workingDirectories } = ui.newSessionState
    const hasDefaults = ui.newSessionCommandApprovalModeDefault || ui.newSessionWorkingDirectoriesDefault?.length
    return !commandApprovalMode && !workingDirectories && Boolean(hasDefaults)
  })
  // The hint is worked out from the state of the new chat, which says nothing about an existing
  // one, so the id is checked as well.
  return (
    <div className="flex items-center gap-1 border-b border-line px-2 py-1 text-xs">
      <ApprovalModeChip sessionId={sessionId} model={model} />
      <span className="h-3 w-px bg-line" />
      <WorkingDirectoryChip sessionId={sessionId} />
      {sessionId === NEW_SESSION && isCarriedOver && (
        <span className="ms-auto truncate ps-2 text-tint-tertiary">{t('Same as last time')}</span>
      )}
    </div>
  )
}

function ApprovalModeChip({ sessionId, model }: AgentStatusBarProps) {
  const t = useTranslate()
  const menu = useInputMenu('approval-status')
  const { commandApprovalMode: mode, updateCommandApprovalMode } = useCommandApprovalMode(sessionId, model)
  return (
    <ChipMenu
      {...menu}
      name={t('Code Execution')}
      triggerTestId={TestId.agent.approvalStatusTrigger}
      menuTestId={TestId.agent.approvalStatusMenu}
      isDangerous={mode === 'full_access'}
      chip={
        <>
          <IconTerminal2 size={14} className="shrink-0 max-[360px]:hidden" aria-hidden />
          <span className="truncate">{t(APPROVAL_MODE_LABELS[mode])}</span>
        </>
      }
    >
      <CommandApprovalModeList
        mode={mode}
        onSelect={chosen => {
          // The menu closes before the update starts and does not wait for it. runAction only
          // returns a function, hence the second pair of parentheses.
          menu.close()
          runAction(() => updateCommandApprovalMode(chosen))()
        }}
      />
      <Divider my={4} />
      <p className="flex items-center gap-1.5 p-2 text-xs text-tint-tertiary">
        <IconInfoCircle size={14} className="shrink-0" aria-hidden />
        {t('New chats will keep this choice')}
      </p>
    </ChipMenu>
  )
}

function WorkingDirectoryChip({ sessionId }: { sessionId: string }) {
  const t = useTranslate()
  const menu = useInputMenu('working-dir-status')
  // The first folder gives the chip its text and the others only a number: three folders show as
  // the name of the first and +2. Without folders, first is undefined and the general title stands
  // in.
  const [first, ...others] = useWorkingDirectories(sessionId).workingDirectories
  // One entry is enough for the warning icon, even if the chip shows the name of another folder.
  const hasClosed = useClosedDirectories(sessionId, { looks: false }).length > 0
  return (
    <ChipMenu
      {...menu}
      name={t('Working Directory')}
      triggerTestId={TestId.agent.workingDirStatusTrigger}
      menuTestId={TestId.agent.workingDirStatusMenu}
      chip={
        <>
          {hasClosed ? (
            <IconAlertTriangle size={14} className="shrink-0 text-tint-warning" aria-hidden />
          ) : (
            <IconFolder size={14} className="shrink-0" aria-hidden />
          )}
          <span className="truncate">{first ? <ExactText text={getFolderName(first)} /> : t('Working Directory')}</span>
          {others.length > 0 && <span>+{others.length}</span>}
        </>
      }
    >
      <WorkingDirectoryList sessionId={sessionId} />
    </ChipMenu>
  )
}

/**
 * Extends what useInputMenu returns, so that a chip can spread its menu straight into the
 * component.
 */
interface ChipMenuProps extends ReturnType<typeof useInputMenu> {
  name: string
  triggerTestId: string
  menuTestId: string
  isDangerous?: boolean
  chip: ReactNode
  children: ReactNode
}

/**
 * The popover is controlled: it shows what opened says and keeps no state of its own. Its onChange
 * passes on closing only, because opening is left to the click on the chip.
 */
function ChipMenu(props: ChipMenuProps) {
  const { opened, open, close, name, triggerTestId, menuTestId, isDangerous = false, chip, children } = props
  return (
    <Popover
      opened={opened}
      onChange={opens => !opens && close()}
      width="min(300px, calc(100vw - 24px))"
      position="top-start"
      transitionProps={{ transition: 'pop', duration: 200 }}
      trapFocus
      returnFocus
    >
      <Popover.Target>
        <StatusChip
          opened={opened}
          danger={isDangerous}
          aria-label={name}
          data-testid={triggerTestId}
          onClick={opened ? close : open}
        >
          {chip}
        </StatusChip>
      </Popover.Target>
      <Popover.Dropdown p={4} aria-label={name} data-testid={menuTestId} className="max-h-90 overflow-y-auto">
        <h2 className="px-2 py-1 text-sm font-semibold">{name}</h2>
        <Divider my={4} />
        {children}
      </Popover.Dropdown>
    </Popover>
  )
}

/**
 * Accepts the props of a button because Popover.Target adds some of its own to its child, and they
 * have to reach the element.
 */
interface StatusChipProps extends ComponentProps<'button'> {
  opened: boolean
  danger: boolean
}

function StatusChip({ opened, danger, ...button }: StatusChipProps) {
  // Danger outranks the open state here, while the background follows the open state alone. A
  // dangerous chip with an open menu therefore keeps its error colour on the highlighted
  // background.
  const color = danger ? 'text-tint-error' : opened ? 'text-tint-primary' : 'text-tint-secondary'
  return (
    <button
      {...button}
      type="button"
      className={`flex h-6 min-w-0 items-center gap-1 rounded-md px-1.5 hover:bg-background-hover ${color} ${opened ? 'bg-background-hover' : ''}`}
    />
  )
}
