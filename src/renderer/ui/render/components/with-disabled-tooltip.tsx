import { AppTooltip, type AppTooltipProps } from './app-tooltip'

interface WithDisabledTooltipProps {
  /** Why the child can't be used; without one there is no tooltip. */
  reason: string | undefined
  children: AppTooltipProps['children']
}

export function WithDisabledTooltip({ reason, children }: WithDisabledTooltipProps) {
  if (!reason) return children
  return (
    <AppTooltip label={reason} position="right" withArrow>
      {children}
    </AppTooltip>
  )
}
