import type { ExtraProps } from 'hast-util-to-jsx-runtime'
import type { ComponentProps } from 'react'
import { InlineDrawing } from '../diagrams/svg-preview'
import { useIsOnPage } from '../use-is-on-page'
import { PictureFrame } from './picture-frame'
import { EmbeddedPicture, WebPicture } from './web-picture'
import { isOfWeb } from './web-pictures'

/** A picture that a text names. */
export function Picture({ node: _, alt = '', src = '', ...others }: ComponentProps<'img'> & ExtraProps) {
  const isOnPage = useIsOnPage()
  if (isOfWeb(src)) {
    const Web = isOnPage ? WebPicture : EmbeddedPicture
    return <Web alt={alt} src={src} {...others} />
  }
  if (!src) return <img alt={alt} {...others} />
  const picture = /^data:image\/svg/i.test(src) ? (
    <InlineDrawing alt={alt} src={src} {...others} />
  ) : (
    <img alt={alt} src={src} {...others} />
  )
  return isOnPage ? <PictureFrame alt={alt}>{picture}</PictureFrame> : picture
}
