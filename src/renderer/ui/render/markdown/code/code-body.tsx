import { type CSSProperties, Fragment, memo, useEffect, useMemo } from 'react'
import { useMade } from '../use-made'
import { type HighlightTheme, highlighter, loadLanguage } from './highlighter'

interface CodeBodyProps {
  code: string
  language: string
  theme: HighlightTheme
  generating: boolean
}

/** The lines of a code block with their numbers. */
export function CodeBody({ code, language, theme, generating }: CodeBodyProps) {
  const digits = String(useMemo(() => code.split('\n').length, [code])).length
  return (
    <pre
      className="code-lines"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: long lines are scrolled with the keyboard, too
      tabIndex={0}
      style={{ '--code-gutter': `${digits - 0.5}em` } as CSSProperties}
      data-streaming-plain={generating || undefined}
    >
      {generating ? (
        <StreamingPlainCodeBlock code={code} language={language} />
      ) : (
        <HighlightedCode code={code} language={language} theme={theme} />
      )}
    </pre>
  )
}

function HighlightedCode({ code, language, theme }: Omit<CodeBodyProps, 'generating'>) {
  const lines = withoutLastBreak(code)
  const markup = useMade(
    highlighter,
    useMemo(() => ({ code: lines, language, theme }), [lines, language, theme]),
  )
  return <Lines text={markup ?? lines} isMarkup={markup !== undefined} />
}

function StreamingPlainCodeBlock({ code, language }: { code: string; language: string }) {
  useEffect(() => loadLanguage(language), [language])
  return <Lines text={withoutLastBreak(code)} isMarkup={false} />
}

const withoutLastBreak = (code: string) => code.replace(/\n$/, '')

const LINES_IN_GROUP = 40

/** In groups, so that only the last lines are drawn and laid out again while code is being written. */
function Lines({ text, isMarkup }: { text: string; isMarkup: boolean }) {
  const groups = useMemo(() => {
    const lines = text.split('\n')
    return Array.from({ length: Math.ceil(lines.length / LINES_IN_GROUP) }, (_, index) =>
      lines.slice(index * LINES_IN_GROUP, (index + 1) * LINES_IN_GROUP).join('\n'),
    )
  }, [text])
  return (
    <code>
      {groups.map((group, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a group is known by its place
        <LineGroup key={index} text={group} isMarkup={isMarkup} firstNumber={index * LINES_IN_GROUP + 1} />
      ))}
    </code>
  )
}

const LineGroup = memo(({ text, isMarkup, firstNumber }: { text: string; isMarkup: boolean; firstNumber: number }) => {
  const lines = text.split('\n')
  return (
    <span className="line-group">
      <span className="line-numbers" aria-hidden>
        {lines.map((_, index) => firstNumber + index).join('\n')}
      </span>
      {isMarkup ? (
        // biome-ignore lint/security/noDangerouslySetInnerHtml: made by the highlighter, which escapes the code
        <span key="markup" dangerouslySetInnerHTML={{ __html: text }} />
      ) : (
        <span key="text">
          {lines.map((line, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its place
            <Fragment key={index}>
              {index > 0 && '\n'}
              <span className="line">{line}</span>
            </Fragment>
          ))}
        </span>
      )}
    </span>
  )
})
LineGroup.displayName = 'LineGroup'
