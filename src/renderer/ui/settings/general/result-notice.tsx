/*
 * Shows an alert with a title, optional details and the colour and icon that belong to its kind.
 */
import { Alert, type AlertProps } from '@mantine/core'
import { IconAlertCircle, IconCircleCheck } from '@tabler/icons-react'
import type { ReactNode } from 'react'

/**
 * The satisfies check keeps the literal keys, from which the allowed kinds are derived. Annotated
 * as a Record<string, AlertProps> instead, it would let any string pass as a kind.
 */
const LOOKS = {
  success: { color: 'parlane-success', icon: <IconCircleCheck /> },
  warning: { color: 'parlane-warning', icon: <IconAlertCircle /> },
  error: { color: 'parlane-error', icon: <IconAlertCircle /> },
} satisfies Record<string, AlertProps>

interface ResultNoticeProps {
  kind: keyof typeof LOOKS
  title: string
  children?: ReactNode
}

/** How something ended that people have started on this page. Several lines stand as such. */
export function ResultNotice({ kind, title, children }: ResultNoticeProps) {
  return (
    <Alert
      variant="light"
      radius="md"
      title={title}
      {...LOOKS[kind]}
      classNames={{ message: 'whitespace-pre-line wrap-anywhere' }}
    >
      {children}
    </Alert>
  )
}
