import { type ComponentProps, use, useMemo, useReducer } from 'react'
import { CodeOptionsContext } from '../code/code-options'
import { useMade } from '../use-made'
import { PictureFrame } from './picture-frame'
import { WaitingPicture } from './waiting-picture'
import { embeddedPictures, isWanted, pictureVerdicts, want } from './web-pictures'

type WebPictureProps = ComponentProps<'img'> & { alt: string; src: string }

/** There by itself where its address can tell nobody anything, else once people want it. */
export function WebPicture({ alt, src, ...others }: WebPictureProps) {
  const verdict = useMade(pictureVerdicts, useWebPicture(src))
  const [, drawAgain] = useReducer(count => count + 1, 0)
  if (verdict === 'shown' || isWanted(src)) {
    return (
      <PictureFrame alt={alt}>
        <img alt={alt} src={src} referrerPolicy="no-referrer" {...others} />
      </PictureFrame>
    )
  }
  if (!verdict) return null
  const handleWant = () => {
    want(src)
    drawAgain()
  }
  return <WaitingPicture address={src} alt={alt} onWant={handleWant} />
}

/** As a part of the text, which then asks nobody for it. One that can't be had leaves its description. */
export function EmbeddedPicture({ alt, src, ...others }: WebPictureProps) {
  return <img alt={alt} {...others} src={useMade(embeddedPictures, useWebPicture(src))} />
}

function useWebPicture(address: string) {
  const { sessionId } = use(CodeOptionsContext)
  return useMemo(() => ({ address, sessionId }), [address, sessionId])
}
