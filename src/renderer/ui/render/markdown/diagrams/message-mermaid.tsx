import { useComputedColorScheme } from '@mantine/core'
import { IconCode, IconMaximize } from '@tabler/icons-react'
import { type MouseEvent, memo, useLayoutEffect, useMemo, useRef } from 'react'
import { useTranslate } from '../../../../locales/translate'
import { platform } from '../../../../platform/desktop/platform'
import { toastActions } from '../../../../platform/ui-state/toasts'
import { useIsOnPage } from '../use-is-on-page'
import { useMade } from '../use-made'
import { DrawingPlaceholder } from './drawing-placeholder'
import { DIAGRAM_TAKES_TOO_LONG, diagrams, showDrawing } from './drawings'
import './diagrams.css'

interface MessageMermaidProps {
  source: string
  /** The code is still being written. */
  generating: boolean
}

/** A diagram in place of its code. */
export const MessageMermaid = memo(({ source, generating }: MessageMermaidProps) =>
  generating ? <DrawingPlaceholder /> : <Diagram source={source} />,
)
MessageMermaid.displayName = 'MessageMermaid'

function Diagram({ source }: { source: string }) {
  const theme = useComputedColorScheme()
  const isOnPage = useIsOnPage()
  const made = useMade(
    diagrams,
    useMemo(() => ({ source, theme }), [source, theme]),
  )
  // A file gets nothing later.
  const drawing = made ?? (isOnPage ? undefined : DIAGRAM_TAKES_TOO_LONG)
  if (!drawing) return <DrawingPlaceholder />
  if ('error' in drawing) return <MermaidRenderError source={source} reason={drawing.error} />
  return <DrawnDiagram {...drawing} source={source} />
}

function DrawnDiagram({ svg, width, source }: { svg: string; width?: number; source: string }) {
  const t = useTranslate()
  const isOnPage = useIsOnPage()
  const copySource = async () => {
    await navigator.clipboard.writeText(source)
    toastActions.add(t('copied to clipboard'))
  }
  const copyButton = { icon: <IconCode aria-label={t('copy')} />, onClick: copySource }
  const show = () => void showDrawing(svg, { extraButtons: [copyButton] })
  const handleClick = (event: MouseEvent) => {
    const link = event.nativeEvent.composedPath().find(element => element instanceof SVGAElement)
    if (!link) return show()
    event.preventDefault()
    void platform.openLink(link.getAttribute('href') ?? '')
  }
  return (
    // Widens a narrow bubble, where its letters would be too small to read.
    <figure className="diagram" dir="ltr" style={{ width }}>
      {isOnPage ? (
        <DrawingApart svg={svg} onClick={handleClick} />
      ) : (
        // biome-ignore lint/security/noDangerouslySetInnerHtml: made by the diagram renderer, which escapes all labels
        <div dangerouslySetInnerHTML={{ __html: svg }} />
      )}
      {isOnPage && (
        <button type="button" className="diagram-button" aria-label={t('View Image')} onClick={show}>
          <IconMaximize size={16} />
        </button>
      )}
    </figure>
  )
}

/** In a tree of its own: the styles that a diagram brings along would have the whole page styled anew. */
function DrawingApart({ svg, onClick }: { svg: string; onClick(event: MouseEvent): void }) {
  const host = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const root = host.current?.shadowRoot ?? host.current?.attachShadow({ mode: 'open' })
    if (root) root.innerHTML = `<style>svg { display: block }</style>${svg}`
  }, [svg])
  // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the button does the same
  return <div ref={host} className="diagram-drawing" onClick={onClick} />
}

function MermaidRenderError({ source, reason }: { source: string; reason: string }) {
  return (
    <div className="diagram-error" dir="ltr">
      <p>{reason}</p>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: long lines are scrolled with the keyboard, too */}
      <pre tabIndex={0}>{source}</pre>
    </div>
  )
}
