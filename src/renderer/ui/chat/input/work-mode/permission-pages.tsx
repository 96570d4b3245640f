/*
 * Connects the panel's rows and pages for command approval and working directories with the hooks
 * that hold these choices. Rows and pages go by the same session id, so what a row sums up is what
 * its page lets people change.
 */
import { useTranslate } from '../../../../locales/translate'
import { runAction } from '../../message/message-actions/run-action'
import { APPROVAL_MODE_LABELS, CommandApprovalModeList } from './command-approval-mode-list'
import type { PanelChat } from './panel-chat'
import { Count, Tag } from './panel-parts'
import { useCommandApprovalMode, useWorkingDirectories } from './permissions'
import { WorkingDirectoryList } from './working-directory-list'

export function ApprovalModeTag({ chat }: { chat: PanelChat }) {
  const t = useTranslate()
  const { commandApprovalMode: mode } = useCommandApprovalMode(chat.sessionId, chat.model)
  // Undefined lets Tag fall back to its own default colour; only full access stands out as an
  // error does.
  return <Tag color={mode === 'full_access' ? 'parlane-error' : undefined}>{t(APPROVAL_MODE_LABELS[mode])}</Tag>
}

export function ApprovalModePage({ chat }: { chat: PanelChat }) {
  const { commandApprovalMode, updateCommandApprovalMode } = useCommandApprovalMode(chat.sessionId, chat.model)
  // Selecting the mode that is already set leaves the chat as it is, but still makes that mode the
  // default for new chats.
  return (
    <CommandApprovalModeList
      mode={commandApprovalMode}
      disabled={chat.status.capabilitiesDisabled}
      onSelect={mode => runAction(() => updateCommandApprovalMode(mode))()}
    />
  )
}

/**
 * With no directories the length is 0, for which Count shows nothing.
 */
export const WorkingDirectorySummary = ({ chat }: { chat: PanelChat }) => (
  <Count value={useWorkingDirectories(chat.sessionId).workingDirectories.length} />
)

export const WorkingDirectoryPage = ({ chat }: { chat: PanelChat }) => (
  <WorkingDirectoryList sessionId={chat.sessionId} disabled={chat.status.capabilitiesDisabled} />
)
