import { memo, type ReactNode } from 'react'
import { MessageMermaid } from '../diagrams/message-mermaid'
import { SVGPreview } from '../diagrams/svg-preview'
import { BlockCode, type BlockCodeProps } from './block-code'

export interface CodeRendererProps extends Omit<BlockCodeProps, 'code' | 'language'> {
  className?: string
  children?: ReactNode
  /** Shows diagrams in place of their code. */
  enableMermaidRendering?: boolean
}

/** Code in a sentence and code blocks. */
export const CodeRenderer = memo(({ className, children, enableMermaidRendering, ...block }: CodeRendererProps) => {
  const code = String(children ?? '')
  // The parser ends every block with a line break.
  if (!code.includes('\n')) return <InlineCode className={className}>{children}</InlineCode>
  const language = /language-(\w+)/.exec(className ?? '')?.[1] ?? 'text'
  const generating = block.generating === true
  if (language === 'mermaid' && enableMermaidRendering) {
    return <MessageMermaid source={code} generating={generating} />
  }
  return (
    <>
      <BlockCode {...block} code={code} language={language} />
      {isDrawing(code, language) && <SVGPreview xmlCode={code} generating={generating} />}
    </>
  )
})
CodeRenderer.displayName = 'CodeRenderer'

const MARKUP_LANGUAGES = ['text', 'xml', 'html']

const isDrawing = (code: string, language: string) =>
  language === 'svg' || (MARKUP_LANGUAGES.includes(language) && code.startsWith('<svg'))

export function InlineCode({ className = '', children }: { className?: string; children?: ReactNode }) {
  return (
    // With a direction of its own it has no say in the paragraph's.
    <code dir="ltr" className={`inline-code ${className}`.trim()}>
      {children}
    </code>
  )
}
