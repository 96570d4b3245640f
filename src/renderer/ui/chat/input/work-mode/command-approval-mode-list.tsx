/*
 * Lists the approval modes as choices and reports a click through onSelect, storing nothing
 * itself. COMMAND_APPROVAL_MODES sets the order, and two records supply the words for each mode.
 */
import { COMMAND_APPROVAL_MODES, type CommandApprovalMode } from '../../../../../shared/settings/session-settings'
import type { PlainTextKey } from '../../../../locales/text-keys'
import { useTranslate } from '../../../../locales/translate'
import { Choice } from './choice'

/**
 * Holds keys for the translator, not text to show. The Record type makes the compiler demand an
 * entry for each mode.
 */
export const APPROVAL_MODE_LABELS: Record<CommandApprovalMode, PlainTextKey> = {
  always_ask: 'Always Ask',
  smart: 'Smart Approval',
  full_access: 'Full Access',
}

const EXPLANATIONS: Record<CommandApprovalMode, PlainTextKey> = {
  always_ask: 'Ask before every command that needs host access.',
  smart: 'Automatically approve safe commands and ask when uncertain.',
  full_access: 'Skip approval prompts for commands and file changes, and run without periodic step confirmations.',
}

interface CommandApprovalModeListProps {
  mode: CommandApprovalMode
  disabled?: boolean
  onSelect: (mode: CommandApprovalMode) => void
}

/**
 * The mode in use stays clickable, so onSelect can be called with the value that is already set.
 */
export function CommandApprovalModeList({ mode, disabled = false, onSelect }: CommandApprovalModeListProps) {
  const t = useTranslate()
  return COMMAND_APPROVAL_MODES.map(offered => (
    <Choice
      key={offered}
      title={t(APPROVAL_MODE_LABELS[offered])}
      text={t(EXPLANATIONS[offered])}
      isChosen={offered === mode}
      isDangerous={offered === 'full_access'}
      disabled={disabled}
      onClick={() => onSelect(offered)}
    />
  ))
}
