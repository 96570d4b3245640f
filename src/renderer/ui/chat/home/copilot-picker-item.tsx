/*
 * Shows a copilot's face and name as one entry, which is a button when `onClick` is given and a
 * plain span otherwise.
 */
import type { Copilot } from '../../../agent/copilots/copilot'
import { CopilotFace } from './copilot-face'

interface CopilotPickerItemProps extends Pick<Copilot, 'name' | 'avatar' | 'picUrl'> {
  selected?: boolean
  /** For an entry that is no copilot. */
  noAvatar?: boolean
  /** Without it there is nothing to press. */
  onClick?: () => void
}

/** A copilot's face and name. */
export function CopilotPickerItem(props: CopilotPickerItemProps) {
  const { name, avatar, picUrl, selected = false, noAvatar = false, onClick } = props
  // A span keeps an entry with nothing to press out of the tab order. `type` is then undefined,
  // and React leaves the attribute out.
  const Box = onClick ? 'button' : 'span'
  return (
    <Box
      type={onClick && 'button'}
      className={`flex max-w-full min-w-0 items-center gap-2 rounded-md px-3 py-1.5 max-sm:rounded-full ${selected ? 'bg-wash-brand text-tint-brand' : 'border border-line-button'} ${onClick ? 'hover:bg-background-hover' : ''}`}
      onClick={onClick}
    >
      {!noAvatar && (
        <CopilotFace name={name} avatar={avatar} picUrl={picUrl} className="size-6 text-xs max-sm:size-5" />
      )}
      <span dir="auto" className="truncate">
        {name}
      </span>
    </Box>
  )
}
