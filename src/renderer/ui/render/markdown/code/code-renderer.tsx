import { memo, type ReactNode } from 'react'
import { BlockCode, type BlockCodeProps } from './block-code'

export interface CodeRendererProps extends Omit<BlockCodeProps, 'code' | 'language'> {
  className?: string
  children?: ReactNode
  /** Shows diagrams in place of their code, once there are diagrams: until then it changes nothing. */
  enableMermaidRendering?: boolean
}

/** Code in a sentence and code blocks. */
export const CodeRenderer = memo(({ className, children, ...block }: CodeRendererProps) => {
  const code = String(children ?? '')
  // The parser ends every block with a line break.
  if (!code.includes('\n')) return <InlineCode className={className}>{children}</InlineCode>
  const language = /language-(\w+)/.exec(className ?? '')?.[1] ?? 'text'
  return <BlockCode {...block} code={code} language={language} />
})
CodeRenderer.displayName = 'CodeRenderer'

export function InlineCode({ className = '', children }: { className?: string; children?: ReactNode }) {
  return (
    // With a direction of its own it has no say in the paragraph's.
    <code dir="ltr" className={`inline-code ${className}`.trim()}>
      {children}
    </code>
  )
}
