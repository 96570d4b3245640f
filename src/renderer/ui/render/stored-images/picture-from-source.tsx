import type { ImageSource } from '../../../../shared/session/session'
import { ImageInStorage } from './image-in-storage'
import { Img } from './img'

interface PictureFromSourceProps {
  source: ImageSource
  alt?: string
  className?: string
}

/** A picture that the program keeps, or one from an address. */
export function PictureFromSource({ source, ...others }: PictureFromSourceProps) {
  return source.type === 'storage-key' ? (
    <ImageInStorage storageKey={source.storageKey} {...others} />
  ) : (
    <Img src={source.url} {...others} />
  )
}
