/*
 * Draws a dismissible strip with an icon, text and buttons in one row and optional details
 * beneath. It keeps no state: after a click on the cross, the parent has to stop drawing it.
 */
import { IconX } from '@tabler/icons-react'
import type { ReactNode } from 'react'
import { MessageActionIcon } from '../message-actions/message-action-icon'

interface InputNoticeProps {
  tone: 'neutral' | 'warning' | 'error'
  icon: ReactNode
  children: ReactNode
  /** Below, as wide as the notice. */
  details?: ReactNode
  /** Buttons. */
  actions: ReactNode
  /**
   * Becomes the tooltip of the cross.
   */
  dismissLabel: string
  onDismiss: () => void
}

/**
 * Looked up by the tone property, so a new tone needs its classes here as well.
 */
const TONES = {
  neutral: 'border-line bg-background-secondary',
  warning: 'border-tint-warning/30 bg-wash-warning',
  error: 'border-tint-error/30 bg-wash-error',
}

/** Tells something about the chat above the box to write in. */
export function InputNotice(props: InputNoticeProps) {
  // Without details the lower block is left out together with its padding.
  const { tone, icon, children, details, actions, dismissLabel, onDismiss } = props
  return (
    <div className={`mb-2 rounded-2xl border py-1.5 ps-3 pe-2 text-sm ${TONES[tone]}`}>
      <div className="flex items-center gap-2">
        <span className="shrink-0">{icon}</span>
        <div className="min-w-0 flex-1">{children}</div>
        {actions}
        <MessageActionIcon icon={IconX} tooltip={dismissLabel} onClick={onDismiss} />
      </div>
      {details && <div className="pe-1 pt-1 pb-1">{details}</div>}
    </div>
  )
}
