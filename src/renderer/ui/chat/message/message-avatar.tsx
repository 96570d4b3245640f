import { IconRobot, IconSettings, IconUser } from '@tabler/icons-react'
import type { MessageRole } from '../../../../shared/session/message'
import './message-avatar.css'

interface MessageAvatarProps {
  role: MessageRole
  generating?: boolean
}

const icons = { user: IconUser, assistant: IconRobot, system: IconSettings, tool: null }

/** One picture for each role, until people can choose their own. The message says who speaks, so it has no name. */
export function MessageAvatar({ role, generating = false }: MessageAvatarProps) {
  const Icon = icons[role]
  return (
    <span aria-hidden className="message-avatar" data-role={role} data-generating={generating || undefined}>
      {Icon && <Icon size={17} stroke={1.75} />}
    </span>
  )
}
