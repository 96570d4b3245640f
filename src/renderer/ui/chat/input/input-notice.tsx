/*
 * Draws a rounded strip with an icon, the caller's content and buttons, and a closing button at
 * the end. It keeps no state: closing only calls onDismiss, so the strip stays until the caller
 * stops rendering it.
 */
import { IconX } from '@tabler/icons-react'
import type { ReactNode } from 'react'
import { MessageActionIcon } from '../message-actions/message-action-icon'

interface InputNoticeProps {
  tone: 'neutral' | 'warning' | 'error'
  icon: ReactNode
  children: ReactNode
  /** Buttons. */
  actions: ReactNode
  dismissLabel: string
  onDismiss: () => void
}

/**
 * The index by tone below lets strict type checks reject a new tone that has no classes here.
 */
const TONES = {
  neutral: 'border-line bg-background-secondary',
  warning: 'border-tint-warning/30 bg-wash-warning',
  error: 'border-tint-error/30 bg-wash-error',
}

/** Tells something about the chat above the box to write in. */
export function InputNotice({ tone, icon, children, actions, dismissLabel, onDismiss }: InputNoticeProps) {
  return (
    <div className={`mb-2 flex items-start gap-2 rounded-2xl border py-1.5 ps-3 pe-2 text-sm ${TONES[tone]}`}>
      <span className="flex h-6 shrink-0 items-center">{icon}</span>
      <div className="min-w-0 flex-1 leading-6">{children}</div>
      {actions}
      <MessageActionIcon icon={IconX} tooltip={dismissLabel} onClick={onDismiss} />
    </div>
  )
}
