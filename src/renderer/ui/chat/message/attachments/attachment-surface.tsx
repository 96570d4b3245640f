import type { MouseEvent, ReactNode } from 'react'
import { AppTooltip } from '../../../render/components/app-tooltip'

interface AttachmentSurfaceProps {
  /** For screen readers, where it can be pressed. */
  label: string
  tooltip: string
  /** Without it there is nothing to press. */
  onClick?: () => void
  className: string
  children: ReactNode
}

/** The part of an attachment's card that a click opens. Buttons stand beside it, as none may lie within another. */
export function AttachmentSurface({ label, tooltip, onClick, className, children }: AttachmentSurfaceProps) {
  const press = (event: MouseEvent) => {
    event.stopPropagation()
    onClick?.()
  }
  return (
    <AppTooltip
      key={onClick ? 'button' : 'text'}
      label={tooltip}
      openDelay={500}
      multiline
      maw="min(24rem, 90vw)"
      className="whitespace-pre-line wrap-anywhere"
    >
      {onClick ? (
        <button type="button" aria-label={label} className={className} onClick={press}>
          {children}
        </button>
      ) : (
        <div className={className}>{children}</div>
      )}
    </AppTooltip>
  )
}
