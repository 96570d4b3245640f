/*
 * Draws a frame of fixed size with the picture cropped to fill it, or an icon when there is no
 * source, so what stands beside it doesn't shift.
 */
import { IconPhoto } from '@tabler/icons-react'
import type { ImageSource } from '../../../../shared/session/session'
import { PictureFromSource } from '../../render/stored-images/picture-from-source'

/** How the picture behind a chat looks, in small. */
export function BackgroundPreview({ source }: { source: ImageSource | undefined }) {
  return (
    <span className="grid h-14 w-24 shrink-0 place-items-center overflow-hidden rounded-md bg-background-hover text-tint-tertiary">
      {source ? (
        <PictureFromSource source={source} className="size-full object-cover" />
      ) : (
        <IconPhoto size={24} aria-hidden />
      )}
    </span>
  )
}
