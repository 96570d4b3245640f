/*
 * The icon button for an action on a message, with a tooltip that opens after a second. The
 * tooltip's text also names the button, and the icon is larger on small screens, where it is
 * pressed with a finger.
 */
import type { ComponentProps, ComponentType } from 'react'
import { AppTooltip } from '../../../render/components/app-tooltip'
import { useIsSmallScreen } from '../../../render/theme/screen-size'

/**
 * Other button props are spread after the name, type and test id, so a caller's own aria-label
 * wins. Only className is joined to the built-in classes.
 */
interface MessageActionIconProps extends ComponentProps<'button'> {
  /** Also the button's name for screen readers. */
  tooltip: string
  icon: ComponentType<{ size?: number; className?: string }>
  iconClassName?: string
  testId?: string
}

/** A plain button: every message has several, and long chats are drawn at once. */
export function MessageActionIcon({
  tooltip,
  icon: Icon,
  iconClassName,
  testId,
  className = '',
  ...button
}: MessageActionIconProps) {
  const isSmall = useIsSmallScreen()
  return (
    <AppTooltip label={tooltip} openDelay={1000} withArrow>
      <button
        type="button"
        aria-label={tooltip}
        data-testid={testId}
        {...button}
        className={`rounded-md p-1 text-tint-tertiary transition-colors hover:bg-background-hover hover:text-tint-primary disabled:pointer-events-none disabled:opacity-40 ${className}`.trim()}
      >
        <Icon size={isSmall ? 20 : 16} className={iconClassName} />
      </button>
    </AppTooltip>
  )
}
