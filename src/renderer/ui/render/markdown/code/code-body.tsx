import { type CSSProperties, Fragment, memo, useEffect, useMemo } from 'react'
import { type HighlightTheme, loadLanguage } from './highlighter'
import { useHighlightedCode } from './use-highlighted-code'

interface CodeBodyProps {
  code: string
  language: string
  theme: HighlightTheme
  generating: boolean
}

/** The lines of a code block with their numbers. */
export function CodeBody({ code, language, theme, generating }: CodeBodyProps) {
  const pieces = code.split('\n').length
  const lines = Math.max(1, pieces - 1)
  const numbers = useMemo(() => Array.from({ length: lines }, (_, index) => index + 1).join('\n'), [lines])
  const gutter = { '--code-gutter': `${String(pieces).length - 0.5}em` } as CSSProperties
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: long lines are scrolled with the keyboard, too
    <pre className="code-lines" tabIndex={0} data-streaming-plain={generating || undefined}>
      <span className="code-numbers" style={gutter} aria-hidden>
        {numbers}
      </span>
      {generating ? (
        <StreamingPlainCodeBlock code={code} language={language} />
      ) : (
        <HighlightedCode code={code} language={language} theme={theme} />
      )}
    </pre>
  )
}

function HighlightedCode({ code, language, theme }: Omit<CodeBodyProps, 'generating'>) {
  const markup = useHighlightedCode(code.replace(/\n$/, ''), language, theme)
  if (markup === undefined) return <PlainLines code={code} />
  // biome-ignore lint/security/noDangerouslySetInnerHtml: made by the highlighter, which escapes the code
  return <code dangerouslySetInnerHTML={{ __html: markup }} />
}

function StreamingPlainCodeBlock({ code, language }: { code: string; language: string }) {
  useEffect(() => loadLanguage(language), [language])
  return <PlainLines code={code} />
}

const LINES_IN_GROUP = 40

/** In groups, so that only the last lines are drawn again while code is being written. */
function PlainLines({ code }: { code: string }) {
  const groups = useMemo(() => {
    const lines = code.replace(/\n$/, '').split('\n')
    return Array.from({ length: Math.ceil(lines.length / LINES_IN_GROUP) }, (_, index) =>
      lines.slice(index * LINES_IN_GROUP, (index + 1) * LINES_IN_GROUP).join('\n'),
    )
  }, [code])
  return (
    <code>
      {groups.map((text, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a group is known by its place
        <LineGroup key={index} text={text} isFirst={index === 0} />
      ))}
    </code>
  )
}

const LineGroup = memo(({ text, isFirst }: { text: string; isFirst: boolean }) =>
  text.split('\n').map((line, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its place
    <Fragment key={index}>
      {index > 0 || !isFirst ? '\n' : ''}
      <span className="line">{line}</span>
    </Fragment>
  )),
)
LineGroup.displayName = 'LineGroup'
