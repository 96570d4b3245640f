/*
 * Shows a copilot as a round picture from the first source that it has: an image in storage, the
 * avatar's address, or else `picUrl`. Without one, the first letter of the name stands in, and for
 * a blank name an icon.
 */
import { IconMessageCircle } from '@tabler/icons-react'
import { type ReactNode, useState } from 'react'
import type { Copilot } from '../../../agent/copilots/copilot'
import { ImageInStorage } from '../../render/stored-images/image-in-storage'
import { Img } from '../../render/stored-images/img'

interface CopilotFaceProps extends Pick<Copilot, 'name' | 'avatar' | 'picUrl'> {
  /** The size, and that of the letter. */
  className: string
}

/** The picture of a copilot; while that can't be shown, the first letter of its name. */
export function CopilotFace({ name, avatar, picUrl, className }: CopilotFaceProps) {
  const address = avatar?.type === 'url' ? avatar.url : picUrl
  return (
    <span
      aria-hidden
      className={`grid shrink-0 place-items-center overflow-hidden rounded-full bg-background-hover text-tint-secondary ${className}`}
    >
      {avatar?.type === 'storage-key' ? (
        <ImageInStorage storageKey={avatar.storageKey} className="size-full object-cover" />
      ) : address ? (
        <FaceFromAddress key={address} address={address} letter={getFirstLetter(name)} />
      ) : (
        (getFirstLetter(name) ?? <IconMessageCircle className="size-3/5" />)
      )}
    </span>
  )
}

/**
 * Once broken, it stays so for the life of this instance. The caller's `key` makes a new instance
 * for another address, which thus gets its own try.
 */
function FaceFromAddress({ address, letter }: { address: string; letter: ReactNode }) {
  const [isBroken, setBroken] = useState(false)
  if (isBroken) return letter
  return <Img src={address} className="size-full object-cover" onError={() => setBroken(true)} />
}

/**
 * Spreading splits by code points, so an emoji isn't cut in half. ' anna' gives 'A'; a blank name
 * gives undefined, which lets `??` choose the icon.
 */
const getFirstLetter = (name: string) => [...name.trim()][0]?.toUpperCase()
