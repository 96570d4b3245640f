import { useDebouncedValue } from '@mantine/hooks'
import { useEffect, useRef, useState } from 'react'
import { addresses } from '../../../../shared/addresses'
import { useTranslate } from '../../../locales/translate'

interface ArtifactProps {
  htmlCode: string
  /** Where the page is served with its files. Without it the code alone is shown. */
  previewUrl?: string
  /** A new one loads the page anew. */
  reloadSign?: number
  /** The code reaches nothing of the web. */
  isCutOff?: boolean
  /** It has tried to. */
  onMissesWeb?(): void
  className?: string
}

const OWN_PAGE = new URL('./preview-frame.html', import.meta.url).href

/** A page that a model has written, at work in a frame that reaches nothing of the program. */
export function Artifact(props: ArtifactProps) {
  const { htmlCode, previewUrl, reloadSign = 0, isCutOff = false, onMissesWeb, className = 'h-100' } = props
  const t = useTranslate()
  const frame = useRef<HTMLIFrameElement>(null)
  const [loads, setLoads] = useState(0)
  // While a page is written it would begin anew with every letter.
  const [code] = useDebouncedValue(htmlCode, 300)
  const address = previewUrl ?? ((!isCutOff && addresses.previewPage) || OWN_PAGE)
  useEffect(() => {
    // A page without rights has no origin that could be named.
    if (loads && !previewUrl) frame.current?.contentWindow?.postMessage({ type: 'html', code, isCutOff }, '*')
  }, [loads, previewUrl, code, isCutOff])
  useEffect(() => {
    const hear = ({ source, data }: MessageEvent) => {
      if (data === 'misses-web' && source === frame.current?.contentWindow) onMissesWeb?.()
    }
    addEventListener('message', hear)
    return () => removeEventListener('message', hear)
  }, [onMissesWeb])
  return (
    <iframe
      key={`${address}:${reloadSign}:${isCutOff}`}
      ref={frame}
      title={t('Preview')}
      src={address}
      // The server of the page is an origin of its own, whose files the page may read.
      sandbox={previewUrl ? 'allow-scripts allow-forms allow-same-origin' : 'allow-scripts allow-forms'}
      className={`w-full border-0 bg-white ${className}`}
      onLoad={() => setLoads(count => count + 1)}
    />
  )
}
