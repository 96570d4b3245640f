import { SINGLE_COLOR_ICONS } from './icon-pictures'

interface IconPictureProps {
  src: string
  size: number
  className?: string
}

/**
 * A picture beside the name of what it stands for. Shown as a picture and not drawn into the page, where the ids inside
 * two of them could clash; one without colours of its own takes that of the text.
 */
export function IconPicture({ src, size, className = '' }: IconPictureProps) {
  const square = { width: size, height: size }
  if (!SINGLE_COLOR_ICONS.has(src)) {
    return <img src={src} alt="" {...square} draggable={false} className={`shrink-0 ${className}`} />
  }
  const mask = `url("${src}") center / contain no-repeat`
  return <span aria-hidden className={`block shrink-0 bg-current ${className}`} style={{ ...square, mask }} />
}
