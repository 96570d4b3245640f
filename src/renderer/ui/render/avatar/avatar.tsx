import { IconPhoto, IconRobot, IconSettings, IconUser } from '@tabler/icons-react'
import type { ReactNode } from 'react'
import type { MessageRole } from '../../../../shared/session/message'
import type { Session } from '../../../../shared/session/session'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { ImageInStorage } from '../stored-images/image-in-storage'
import { Img } from '../stored-images/img'
import './avatar.css'

/** The picture that people have chosen for an assistant, and what stands in its place. */
export interface AssistantFace {
  avatarKey?: string
  picUrl?: string
  sessionType?: Session['type']
}

interface AvatarProps {
  role: MessageRole
  /** A ring turns around it. */
  generating?: boolean
  assistant?: AssistantFace
  /** For the mouse alone: the same must be within reach of the keyboard elsewhere. */
  onClick?(): void
  className?: string
}

/** Stands for whoever speaks. What is beside it says so in words, so it has no name. */
export function Avatar({ role, generating = false, assistant, onClick, className = '' }: AvatarProps) {
  return (
    <span
      aria-hidden
      className={`avatar ${onClick ? 'cursor-pointer' : ''} ${className}`}
      data-role={role}
      data-generating={generating || undefined}
      onClick={onClick}
    >
      {role === 'user' && <UserPicture />}
      {role === 'assistant' && <AssistantPicture {...assistant} />}
      {role === 'system' && <IconSettings {...ICON} />}
    </span>
  )
}

const ICON = { size: 17, stroke: 1.75 }

function UserPicture() {
  const key = useSettingsStore(settings => settings.userAvatarKey)
  return key ? <StoredPicture storageKey={key} /> : <IconUser {...ICON} />
}

function AssistantPicture({ avatarKey, picUrl, sessionType }: AssistantFace): ReactNode {
  const defaultKey = useSettingsStore(settings => settings.defaultAssistantAvatarKey)
  if (avatarKey) return <StoredPicture storageKey={avatarKey} />
  if (picUrl) return <Img src={picUrl} className="avatar-picture" />
  if (defaultKey) return <StoredPicture storageKey={defaultKey} />
  return sessionType === 'picture' ? <IconPhoto {...ICON} /> : <IconRobot {...ICON} />
}

const StoredPicture = ({ storageKey }: { storageKey: string }) => (
  <ImageInStorage storageKey={storageKey} className="avatar-picture" />
)
