/*
 * Shows a stored picture by its key, with a placeholder that fills the box until `useBlob` has the
 * data, or for good when there is none to show.
 */
import { Loader } from '@mantine/core'
import { IconPhotoOff } from '@tabler/icons-react'
import { memo, type Ref } from 'react'
import { blobToDataUrl } from '../../../core/images/image-sources'
import { useBlob } from './use-blob'

interface ImageInStorageProps {
  storageKey: string
  alt?: string
  className?: string
  onClick?(): void
  ref?: Ref<HTMLImageElement>
}

/** A picture that the program keeps, no larger than the box around it. */
export const ImageInStorage = memo(({ storageKey, alt = '', className = '', ...others }: ImageInStorageProps) => {
  const blob = useBlob(storageKey)
  // Undefined means that the blob is still being read and shows the loader; null, or an empty
  // text, shows the crossed-out picture.
  if (!blob) {
    return (
      <span
        className={`flex size-full items-center justify-center bg-background-hover text-tint-tertiary ${className}`.trim()}
      >
        {blob === undefined ? (
          <Loader size={20} color="parlane-tertiary" />
        ) : (
          <IconPhotoOff size={24} aria-label={alt} />
        )}
      </span>
    )
  }
  // `onClick` and `ref` are passed on here alone, so the placeholder takes no clicks and leaves
  // the ref unset.
  return <img {...others} src={blobToDataUrl(blob)} alt={alt} className={`max-h-full max-w-full ${className}`.trim()} />
})
ImageInStorage.displayName = 'ImageInStorage'
