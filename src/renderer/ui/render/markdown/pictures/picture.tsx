import type { ExtraProps } from 'hast-util-to-jsx-runtime'
import { type ComponentProps, use } from 'react'
import { CodeOptionsContext } from '../code/code-options'
import { InlineDrawing } from '../diagrams/svg-preview'
import { SandboxFileLink } from '../links/sandbox-file-link'
import { parseSandboxLinkHref } from '../links/sandbox-link'
import { useIsOnPage } from '../use-is-on-page'
import { PictureFrame } from './picture-frame'
import { EmbeddedPicture, WebPicture } from './web-picture'
import { isOfWeb } from './web-pictures'

/** A picture that a text names. */
export function Picture({ node: _, alt = '', src = '', ...others }: ComponentProps<'img'> & ExtraProps) {
  const { sessionId } = use(CodeOptionsContext)
  const isOnPage = useIsOnPage()
  if (isOfWeb(src)) {
    const Web = isOnPage ? WebPicture : EmbeddedPicture
    return <Web alt={alt} src={src} {...others} />
  }
  if (!src) return <img alt={alt} {...others} />
  // All others are files that the model has made, and the page may load none.
  const file = isOnPage && !/^(data|blob):/i.test(src) ? parseSandboxLinkHref(toFileAddress(src)) : undefined
  if (file) {
    return (
      <SandboxFileLink target={file} sessionId={sessionId}>
        {alt}
      </SandboxFileLink>
    )
  }
  const picture = /^data:image\/svg/i.test(src) ? (
    <InlineDrawing alt={alt} src={src} {...others} />
  ) : (
    <img alt={alt} src={src} {...others} />
  )
  return isOnPage ? <PictureFrame alt={alt}>{picture}</PictureFrame> : picture
}

const toFileAddress = (src: string) => (/^sandbox:/i.test(src) ? src : `sandbox:${src}`)
