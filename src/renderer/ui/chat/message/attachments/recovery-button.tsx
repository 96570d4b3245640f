/*
 * A small button that lets the caller resume or repeat a failed indexing. The action picks label
 * and icon, while the work and the busy flag stay with the caller.
 */
import { ActionIcon } from '@mantine/core'
import { IconPlayerPlay, IconRefresh } from '@tabler/icons-react'
import { useTranslate } from '../../../../locales/translate'
import { AppTooltip } from '../../../render/components/app-tooltip'
import { type RecoveryAction, recoveryLabels } from '../../../render/error-notices/attachment-failures'

export interface Recovery {
  /** How a failed indexing can go on. */
  recoveryAction?: RecoveryAction
  onRecover?: () => void
  recovering?: boolean
}

/** Lets a failed indexing go on; nothing where that can't be done. */
export function RecoveryButton({ recoveryAction, onRecover, recovering }: Recovery) {
  const t = useTranslate()
  // Both are needed: the action gives the label, the handler gives the click something to do.
  if (!recoveryAction || !onRecover) return null
  const label = t(recoveryLabels[recoveryAction])
  const Icon = recoveryAction === 'continue' ? IconPlayerPlay : IconRefresh
  return (
    <AppTooltip label={label}>
      <ActionIcon
        size={20}
        aria-label={label}
        loading={recovering}
        onClick={event => {
          // Keeps the click from also reaching a clickable element around the button.
          event.stopPropagation()
          onRecover()
        }}
      >
        <Icon size={14} />
      </ActionIcon>
    </AppTooltip>
  )
}
