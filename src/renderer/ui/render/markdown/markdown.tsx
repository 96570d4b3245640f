import type { ElementContent } from 'hast'
import { LRUCache } from 'lru-cache'
import { memo, useMemo, useRef } from 'react'
import { Block } from './block'
import { CodeOptionsContext } from './code/code-options'
import { type ParsedText, parseGrowingText } from './growing-markdown'
import './markdown.css'
import type { MarkdownOptions } from './parse-markdown'
import { type ProcessedText, processGrowingLaTeX } from './process-latex'
import { useStreamingTextSegments } from './streaming-segments'
import { wrapStreamingSegments } from './wrap-streaming-segments'

export interface MarkdownProps {
  /** The Markdown source. */
  children: string
  /** Names the text: what is new in it fades in only once, and its code blocks stay folded or unfolded. */
  uniqueId?: string
  sessionId?: string
  enableLaTeXRendering?: boolean
  enableMermaidRendering?: boolean
  hiddenCodeActions?: boolean
  hiddenCodeCopyButton?: boolean
  className?: string
  /** The text is still being written. */
  generating?: boolean
  /** For the colours of code, in place of the page's own. */
  forceColorScheme?: 'light' | 'dark'
  onCodeCopy?(): void
  onPreviewWebpage?(): void
}

/**
 * Text with headings, lists, tables, formulas and code. One with a `uniqueId` needs a
 * `BlockCodeCollapsedStateProvider` around it. While a text grows, only its last block is read and drawn again.
 */
export const Markdown = memo((props: MarkdownProps) => {
  const { children, uniqueId, enableLaTeXRendering = true, generating = false, className = '' } = props
  const source = useSource(children, enableLaTeXRendering)
  const blocks = useBlocks(source, { math: enableLaTeXRendering, generating }, uniqueId)
  const segments = useStreamingTextSegments(source, generating, uniqueId)

  const { sessionId, hiddenCodeActions, hiddenCodeCopyButton, enableMermaidRendering = true } = props
  const { forceColorScheme, onCodeCopy, onPreviewWebpage } = props
  const codeOptions = useMemo(
    () => ({
      textId: uniqueId,
      sessionId,
      hiddenCodeActions,
      hiddenCodeCopyButton,
      enableMermaidRendering,
      forceColorScheme,
      onCodeCopy,
      onPreviewWebpage,
    }),
    [
      uniqueId,
      sessionId,
      hiddenCodeActions,
      hiddenCodeCopyButton,
      enableMermaidRendering,
      forceColorScheme,
      onCodeCopy,
      onPreviewWebpage,
    ],
  )
  return (
    <CodeOptionsContext value={codeOptions}>
      <div className={`markdown break-words [overflow-wrap:anywhere] ${className}`.trim()}>
        {blocks
          .flatMap(block => (segments.length ? wrapStreamingSegments(block, segments) : block))
          .map((block, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a block is known by its place
            <Block key={index} node={block} />
          ))}
      </div>
    </CodeOptionsContext>
  )
})
Markdown.displayName = 'Markdown'

function useSource(text: string, math: boolean): string {
  const last = useRef<ProcessedText>(undefined)
  return useMemo(() => {
    if (!math) return text
    last.current = processGrowingLaTeX(text, last.current)
    return last.current.source
  }, [text, math])
}

/** Texts are drawn again as people scroll, and to read one takes longer than to draw it. */
const recentTexts = new LRUCache<string, ParsedText>({
  maxSize: 500_000,
  sizeCalculation: text => text.source.length + 1,
})

function useBlocks(source: string, options: MarkdownOptions, uniqueId: string | undefined): ElementContent[] {
  const last = useRef<ParsedText>(undefined)
  const known = last.current ?? (uniqueId ? recentTexts.get(uniqueId) : undefined)
  const parsed = parseGrowingText(source, options, known)
  last.current = parsed
  if (uniqueId && parsed !== known) recentTexts.set(uniqueId, parsed)
  return parsed.blocks
}
