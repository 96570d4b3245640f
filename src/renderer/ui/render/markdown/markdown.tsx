import { memo, useCallback, useMemo, useRef } from 'react'
import { CodeOptionsContext } from './code/code-options'
import './markdown.css'
import { findDefinitions, type SplitText, splitGrowingText } from './sections'
import { TextSection } from './text-section'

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
  const { sections, getWholeText } = useSections(children)
  // Links and footnotes can name what is defined in another section.
  const definitions = useMemo(
    () => (generating || sections.length < 2 ? '' : findDefinitions(children)),
    [children, generating, sections],
  )

  const { sessionId, hiddenCodeActions, hiddenCodeCopyButton, enableMermaidRendering = true } = props
  const { forceColorScheme, onCodeCopy, onPreviewWebpage } = props
  const codeOptions = useMemo(
    () => ({
      sessionId,
      hiddenCodeActions,
      hiddenCodeCopyButton,
      enableMermaidRendering,
      forceColorScheme,
      onCodeCopy,
      onPreviewWebpage,
    }),
    [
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
        {sections.map(({ text, isPlain, openCode }, index) => {
          const next = sections[index + 1]
          return (
            <TextSection
              // biome-ignore lint/suspicious/noArrayIndexKey: a section is known by its place
              key={index}
              text={text}
              // Behind a block without an end they would be a part of it.
              definitions={next && !next.isPlain ? definitions : ''}
              isPlain={isPlain}
              canWait={sections.length > SECTIONS_DRAWN_AT_ONCE && index > 0 && next !== undefined}
              uniqueId={uniqueId && (index ? `${uniqueId}/${index}` : uniqueId)}
              math={enableLaTeXRendering}
              generating={generating && !next}
              openCode={openCode}
              getWholeText={getWholeText}
            />
          )
        })}
      </div>
    </CodeOptionsContext>
  )
})
Markdown.displayName = 'Markdown'

/** Together as much as the longest replies. */
const SECTIONS_DRAWN_AT_ONCE = 4

function useSections(text: string) {
  const last = useRef<SplitText>(undefined)
  const sections = useMemo(() => {
    last.current = splitGrowingText(text, last.current)
    return last.current.sections
  }, [text])
  const getWholeText = useCallback(() => last.current?.text ?? '', [])
  return { sections, getWholeText }
}
