import type { MouseEvent, ReactNode } from 'react'
import { useTranslate } from '../../../../locales/translate'
import { uiStore } from '../../../../platform/ui-state/ui-store'

/** A click shows the picture in large. */
export function PictureFrame({ alt, children }: { alt: string; children: ReactNode }) {
  const t = useTranslate()
  return (
    <button type="button" className="picture-button" aria-label={alt || t('View Image')} onClick={showPicture}>
      {children}
    </button>
  )
}

/** With the other pictures of the same text. */
function showPicture(event: MouseEvent<HTMLElement>) {
  event.preventDefault() // It may stand in a link.
  event.stopPropagation()
  const text = event.currentTarget.closest('.markdown')
  const images = [...(text?.querySelectorAll<HTMLImageElement>('.picture-button img') ?? [])]
  const gallery = images.map(({ src: url, dataset: { source } }) => ({ url, source }))
  const picture = gallery[images.findIndex(image => event.currentTarget.contains(image))]
  if (picture?.url) uiStore.getState().setPictureShow({ picture, gallery })
}
