/*
 * Draws one image of a Markdown text by the kind of its address and by whether it stands on the
 * page. Pictures of the web go to the web components, one without an address stays a plain `img`,
 * and `data:` or `blob:` addresses are drawn directly. On the page, other addresses are looked up
 * as files of the chat. There a picture also gets a frame that shows it in large, while elsewhere
 * the image stands bare.
 */
import type { ExtraProps } from 'hast-util-to-jsx-runtime'
import { type ComponentProps, use, useMemo } from 'react'
import { CodeOptionsContext } from '../code/code-options'
import { InlineDrawing } from '../diagrams/svg-preview'
import { namedPictures } from '../links/named-files'
import { SandboxFileLink } from '../links/sandbox-file-link'
import { parseSandboxLinkHref } from '../links/sandbox-link'
import { useIsOnPage } from '../use-is-on-page'
import { useMade } from '../use-made'
import { PictureFrame } from './picture-frame'
import { EmbeddedPicture, WebPicture } from './web-picture'
import { isOfWeb } from './web-pictures'

/** A picture that a text names. */
export function Picture({ node: _, alt = '', src = '', ...others }: ComponentProps<'img'> & ExtraProps) {
  const { sessionId } = use(CodeOptionsContext)
  const isOnPage = useIsOnPage()
  // Has to come before the test for files: a web address doesn't begin with `data:` or `blob:`
  // either, so it would be looked up as a file.
  if (isOfWeb(src)) {
    const Web = isOnPage ? WebPicture : EmbeddedPicture
    return <Web alt={alt} src={src} {...others} />
  }
  if (!src) return <img alt={alt} {...others} />
  // All others are files that the model has made, and the page may load none.
  if (isOnPage && !/^(data|blob):/i.test(src)) {
    return <NamedPicture alt={alt} src={src} sessionId={sessionId} {...others} />
  }
  const picture = <EmbeddedImage alt={alt} src={src} {...others} />
  return isOnPage ? <PictureFrame alt={alt}>{picture}</PictureFrame> : picture
}

const EmbeddedImage = ({ alt, src, ...others }: ComponentProps<'img'> & { alt: string; src: string }) =>
  /^data:image\/svg/i.test(src) ? (
    <InlineDrawing alt={alt} src={src} {...others} />
  ) : (
    <img alt={alt} src={src} {...others} />
  )

type NamedPictureProps = ComponentProps<'img'> & { alt: string; src: string; sessionId?: string }

/** One that lies in the chat's room or folders is shown; any other may still be found by a click. */
function NamedPicture({ src, sessionId = '', ...others }: NamedPictureProps) {
  const target = useMemo(() => parseSandboxLinkHref(toFileAddress(src)), [src])
  // Without a target the list is empty, as the hook below must run on every draw.
  const file = useMemo(() => ({ paths: target?.sandboxPathCandidates ?? [], sessionId }), [target, sessionId])
  const address = useMade(namedPictures, file)
  if (address) {
    return (
      <PictureFrame alt={others.alt}>
        <EmbeddedImage src={address} {...others} />
      </PictureFrame>
    )
  }
  // `undefined` draws nothing; another empty result leads to a link with the description as its
  // text.
  if (address === undefined || !target) return null
  return (
    <SandboxFileLink target={target} sessionId={sessionId}>
      {others.alt}
    </SandboxFileLink>
  )
}

/**
 * `plots/a.png` becomes `sandbox:plots/a.png`; `SANDBOX:/a.png` stays as it is.
 */
const toFileAddress = (src: string) => (/^sandbox:/i.test(src) ? src : `sandbox:${src}`)
