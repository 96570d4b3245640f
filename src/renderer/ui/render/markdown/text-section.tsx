import type { ElementContent } from 'hast'
import { LRUCache } from 'lru-cache'
import { type CSSProperties, memo, type RefObject, use, useEffect, useMemo, useRef, useState } from 'react'
import { Block } from './block'
import { CodeOptionsContext } from './code/code-options'
import { type ParsedText, parseGrowingText } from './growing-markdown'
import type { MarkdownOptions } from './parse-markdown'
import { type ProcessedText, processGrowingLaTeX } from './process-latex'
import { completeCode, type OpenCode } from './sections'
import { useStreamingTextSegments } from './streaming-segments'
import { useIsOnPage } from './use-is-on-page'
import { wrapStreamingSegments } from './wrap-streaming-segments'

interface TextSectionProps extends MarkdownOptions {
  text: string
  /** What links and footnotes in it name. */
  definitions: string
  isPlain: boolean
  /** The many sections of a very long text wait until people come near. */
  canWait: boolean
  uniqueId?: string
  openCode?: OpenCode
  /** All sections, as far as they have come. */
  getWholeText(): string
}

/** A part of a text that is read and drawn for itself. Until people come near it may stand there as it was written. */
export const TextSection = memo(({ text, definitions, isPlain, canWait, ...options }: TextSectionProps) => {
  const element = useRef<HTMLDivElement>(null)
  const isNear = useIsNear(element, canWait && !isPlain)
  const lines = useMemo(() => (canWait ? text.split('\n').length + text.length / LINE_LENGTH : 0), [text, canWait])
  return (
    <div
      ref={element}
      className="markdown-section"
      data-can-wait={canWait || undefined}
      style={canWait ? ({ '--section-height': `${Math.ceil(lines)}lh` } as CSSProperties) : undefined}
    >
      {isPlain || !isNear ? (
        <p className="markdown-plain">{text}</p>
      ) : (
        <Blocks text={text + definitions} {...options} />
      )}
    </div>
  )
})
TextSection.displayName = 'TextSection'

/** For a guess at the height, in characters. */
const LINE_LENGTH = 100

/** Stays true once it was, and is always true where a page is written to a file. */
function useIsNear(element: RefObject<Element | null>, canWait: boolean): boolean {
  const [wasNear, setWasNear] = useState(!canWait)
  const isOnPage = useIsOnPage()
  useEffect(() => {
    if (wasNear || !element.current) return undefined
    const observer = new IntersectionObserver(
      entries => {
        if (entries.some(entry => entry.isIntersecting)) setWasNear(true)
      },
      { scrollMargin: '1500px' },
    )
    observer.observe(element.current)
    return () => observer.disconnect()
  }, [wasNear, element])
  return wasNear || !canWait || !isOnPage
}

type BlocksProps = MarkdownOptions & Pick<TextSectionProps, 'text' | 'uniqueId' | 'openCode' | 'getWholeText'>

function Blocks({ text, math, generating, uniqueId, openCode, getWholeText }: BlocksProps) {
  const source = useSource(text, math)
  const blocks = useBlocks(source, { math, generating }, uniqueId)
  const segments = useStreamingTextSegments(source, generating, uniqueId)
  // Code blocks are counted within their section.
  const codeOptions = use(CodeOptionsContext)
  const ownCodeOptions = useMemo(
    () => ({
      ...codeOptions,
      textId: uniqueId,
      completeCode: openCode && ((beginning: string) => completeCode(beginning, getWholeText(), openCode)),
    }),
    [codeOptions, uniqueId, openCode, getWholeText],
  )
  return (
    <CodeOptionsContext value={ownCodeOptions}>
      {blocks
        .flatMap(block => (segments.length ? wrapStreamingSegments(block, segments) : block))
        .map((block, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a block is known by its place
          <Block key={index} node={block} />
        ))}
    </CodeOptionsContext>
  )
}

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
