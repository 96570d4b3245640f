import { AppTooltip } from '../../render/components/app-tooltip'
import { TooltipInfoTrigger } from '../../render/components/tooltip-info-trigger'

/** Names a setting, with a button that explains it where there is something to explain. */
export function SettingLabel({ label, help }: { label: string; help?: string }) {
  return (
    <span className="flex items-center gap-2 font-medium">
      {label}
      {help && (
        <AppTooltip label={help} multiline maw={320} openOnTouch withArrow>
          <TooltipInfoTrigger label={label} />
        </AppTooltip>
      )}
    </span>
  )
}
