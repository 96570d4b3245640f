import { type ComponentProps, memo } from 'react'
import { toSvgAddress } from '../../../../agent/image/rasterise-svg'
import { useTranslate } from '../../../../locales/translate'
import { useIsOnPage } from '../use-is-on-page'
import { useMade } from '../use-made'
import { DrawingPlaceholder } from './drawing-placeholder'
import { inlinePictures, previews, showDrawing } from './drawings'

interface SVGPreviewProps {
  xmlCode: string
  /** The code is still being written. */
  generating: boolean
}

/** The picture that the code of a drawing makes; nothing where it can't be drawn. */
export const SVGPreview = memo(({ xmlCode, generating }: SVGPreviewProps) =>
  generating && !xmlCode.includes('</svg') ? <DrawingPlaceholder /> : <Preview svg={withNamespace(xmlCode)} />,
)
SVGPreview.displayName = 'SVGPreview'

function Preview({ svg }: { svg: string }) {
  const t = useTranslate()
  const address = useMade(previews, svg)
  const isOnPage = useIsOnPage()
  if (address === undefined && isOnPage) return <DrawingPlaceholder />
  if (!address) return null
  // Drawn at twice its size, so that it is sharp on every screen.
  const picture = <img src={address} srcSet={`${address} 2x`} alt="svg preview" />
  if (!isOnPage) return picture
  const show = () => void showDrawing(svg, { source: toSvgAddress(svg) })
  return (
    <button type="button" className="svg-preview" aria-label={t('View Image')} onClick={show}>
      {picture}
    </button>
  )
}

/** For a picture whose address holds a drawing. */
export function InlineDrawing({ src = '', ...others }: ComponentProps<'img'>) {
  const address = useMade(inlinePictures, src)
  const source = useIsOnPage() ? src : undefined
  return <img alt="" {...others} src={address} srcSet={address && `${address} 2x`} data-source={source} />
}

const NAMESPACE = 'xmlns="http://www.w3.org/2000/svg"'

/** Code for web pages leaves it out, and without it no image is drawn. */
const withNamespace = (code: string) => (code.includes(NAMESPACE) ? code : code.replace('<svg', `<svg ${NAMESPACE}`))
