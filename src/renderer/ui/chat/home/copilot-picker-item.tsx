import { IconUserCircle } from '@tabler/icons-react'
import { type ReactNode, useState } from 'react'
import type { ImageSource } from '../../../../shared/session/session'
import { ImageInStorage } from '../../render/stored-images/image-in-storage'

interface CopilotPickerItemProps {
  name: string
  avatar?: ImageSource
  picUrl?: string
  selected?: boolean
}

/** A copilot's face and name. */
export function CopilotPickerItem({ name, avatar, picUrl, selected = false }: CopilotPickerItemProps) {
  return (
    <span
      className={`flex min-w-0 items-center gap-2 rounded-md px-3 py-1.5 max-sm:rounded-full ${selected ? 'bg-wash-brand text-tint-brand' : 'border border-line-button'}`}
    >
      <span className="grid size-6 shrink-0 place-items-center overflow-hidden rounded-full max-sm:size-5">
        <Face name={name} avatar={avatar} picUrl={picUrl} />
      </span>
      <span className="truncate">{name}</span>
    </span>
  )
}

function Face({ name, avatar, picUrl }: CopilotPickerItemProps): ReactNode {
  const [isBroken, setBroken] = useState(false)
  if (avatar?.type === 'storage-key') return <ImageInStorage storageKey={avatar.storageKey} className="size-full" />
  const address = avatar?.url ?? picUrl
  if (!address) return <IconUserCircle size={24} />
  if (isBroken) return name[0]?.toUpperCase()
  return <img src={address} alt="" className="size-full object-cover" onError={() => setBroken(true)} />
}
