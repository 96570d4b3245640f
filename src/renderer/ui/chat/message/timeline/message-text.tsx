/*
 * Draws one text of a message in either of two ways, as the Markdown setting says: through the
 * Markdown renderer, or as plain text that fades in while it is written. Both get the same
 * uniqueId to know the text by.
 */
import { useShallow } from 'zustand/shallow'
import { trackingEvent } from '../../../../platform/analytics/tracking-event'
import { useSettingsStore } from '../../../../platform/settings/current-settings'
import { Markdown } from '../../../render/markdown/markdown'
import { StreamingTextFade } from './streaming-text-fade'

interface MessageTextProps {
  text: string
  /** Names the text, so that its code blocks stay folded and nothing fades in twice. */
  uniqueId: string
  sessionId: string
  generating?: boolean
}

/** One text of a message, as Markdown or as it was written. */
export function MessageText({ text, uniqueId, sessionId, generating = false }: MessageTextProps) {
  // The selector returns a new array each time. useShallow compares its three entries instead, so
  // other settings can change without this text being drawn again.
  const [asMarkdown, enableLaTeXRendering, enableMermaidRendering] = useSettingsStore(
    useShallow(settings => [
      settings.enableMarkdownRendering,
      settings.enableLaTeXRendering,
      settings.enableMermaidRendering,
    ]),
  )
  if (!asMarkdown) {
    return <StreamingTextFade className="message-plain-text" text={text} streamKey={uniqueId} generating={generating} />
  }
  return (
    <Markdown
      uniqueId={uniqueId}
      sessionId={sessionId}
      generating={generating}
      enableLaTeXRendering={enableLaTeXRendering}
      enableMermaidRendering={enableMermaidRendering}
      onCodeCopy={countCopy}
      onPreviewWebpage={countPreview}
    >
      {text}
    </Markdown>
  )
}

/**
 * These stand outside the component, so that Markdown gets the same two functions at every draw.
 */
const countCopy = () => trackingEvent('copy_code_click')
const countPreview = () => trackingEvent('preview_webpage_click')
