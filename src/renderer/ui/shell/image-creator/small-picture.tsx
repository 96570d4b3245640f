import { IconPhoto, IconPhotoOff } from '@tabler/icons-react'
import { useQuery } from '@tanstack/react-query'
import { limitAsync } from 'es-toolkit'
import { useState } from 'react'
import { BLOBS } from '../../../../shared/channels/store-channels'
import { isDirectImageSource } from '../../../core/images/image-sources'
import { platform } from '../../../platform/desktop/platform'
import { TaskWorker } from '../../render/markdown/task-worker'
import type { SmallCopy, SmallCopyRequest } from './small-copy-worker'

/** Enough for the largest card, also on a fine screen. */
const SIZE = 320

interface SmallPictureProps {
  /** The address of a picture, or the key of a stored one. */
  source: string | undefined
  className?: string
}

/** Fills its box, as a copy that costs nothing to show: a stored picture takes megabytes of text. */
export function SmallPicture({ source, className = '' }: SmallPictureProps) {
  const isDirect = source !== undefined && isDirectImageSource(source)
  const copy = useSmallCopy(isDirect ? undefined : source)
  const [broken, setBroken] = useState<string>()
  const address = isDirect ? source : copy
  if (address && address !== broken) {
    return (
      <img
        src={address}
        alt=""
        decoding="async"
        draggable={false}
        className={`size-full object-cover ${className}`}
        onError={() => setBroken(address)}
      />
    )
  }
  const isLoading = source !== undefined && !isDirect && copy === undefined
  const Icon = source === undefined ? IconPhoto : IconPhotoOff
  return (
    // Still, also while it loads: a dozen that pulse would slow down typing.
    <span className={`grid size-full place-items-center bg-background-hover text-tint-tertiary ${className}`}>
      {!isLoading && <Icon size={24} stroke={1.5} aria-hidden />}
    </span>
  )
}

/** Null when there is none, nothing while it is being made. */
function useSmallCopy(storageKey: string | undefined): string | null | undefined {
  return useQuery({
    queryKey: ['small-picture', storageKey],
    enabled: storageKey !== undefined,
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 30 * 60_000,
    retry: false,
    // Who scrolls on gives the signal, and the picture isn't even read.
    queryFn: ({ signal }) => copyInTurn(storageKey ?? '', signal),
  }).data
}

const copyInTurn = limitAsync(async (storageKey: string, signal: AbortSignal): Promise<string | null> => {
  signal.throwIfAborted()
  if (platform.isDesktopLike) return copyFrom(BLOBS + encodeURIComponent(storageKey))
  const stored = await platform.getStoreBlob(storageKey)
  if (stored === null) return null
  const address = URL.createObjectURL(new Blob([stored]))
  return copyFrom(address).finally(() => URL.revokeObjectURL(address))
}, 1)

const copyFrom = async (address: string) => (await worker.ask({ address, size: SIZE })) ?? null

const worker = new TaskWorker<SmallCopyRequest, SmallCopy>(
  () => new Worker(new URL('./small-copy-worker.ts', import.meta.url), { type: 'module', name: 'small-copies' }),
)
