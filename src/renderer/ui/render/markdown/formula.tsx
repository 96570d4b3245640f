import katex from 'katex'
import 'katex/contrib/mhchem'
import { LRUCache } from 'lru-cache'
import { memo, useEffect, useState } from 'react'
import './formula.css'
import { LONGEST_FORMULA } from './sections'
import { useIsOnPage } from './use-is-on-page'

/** Rows of a list are drawn again as people scroll, with the same formulas. */
const typesetFormulas = new LRUCache<string, string>({ max: 500 })

// Loaded before they are needed, or the first formula would show nothing for a moment.
if (globalThis.document)
  setTimeout(() => {
    for (const font of ['1em KaTeX_Main', 'italic 1em KaTeX_Math', '1em KaTeX_Size1', '1em KaTeX_Size2'])
      void document.fonts.load(font)
  })

/**
 * A formula written in TeX, within a line or by itself. What cannot be typeset is shown as it was written, and so are,
 * for a moment, those for which the page would have to stop.
 */
export const Formula = memo(({ source, display }: { source: string; display: boolean }) => {
  const key = `${display} ${source}`
  const isOnPage = useIsOnPage()
  const mustWait = isOnPage && timeSpent > LONGEST_TURN && !typesetFormulas.has(key)
  const [turn, setTurn] = useState(0)
  useEffect(() => {
    if (!mustWait) return undefined
    const timer = setTimeout(() => setTurn(turn + 1))
    return () => clearTimeout(timer)
  }, [mustWait, turn])

  const markup = mustWait ? undefined : (typesetFormulas.get(key) ?? typeset(source, display))
  if (markup === undefined) return <span className="math-source">{source}</span>
  typesetFormulas.set(key, markup)
  const className = display ? 'formula-display' : 'formula'
  // biome-ignore lint/security/noDangerouslySetInnerHtml: made by the typesetter, which escapes the source
  return <span dir="ltr" className={className} dangerouslySetInnerHTML={{ __html: markup }} />
})
Formula.displayName = 'Formula'

/** How long formulas may hold up the page before others get their turn, in milliseconds. */
const LONGEST_TURN = 100
let timeSpent = 0

function typeset(source: string, displayMode: boolean): string | undefined {
  if (source.length > LONGEST_FORMULA) return undefined
  if (!timeSpent)
    setTimeout(() => {
      timeSpent = 0
    })
  const start = performance.now()
  try {
    return katex.renderToString(source, {
      displayMode,
      strict: 'ignore',
      throwOnError: false,
      errorColor: 'var(--parlane-tint-error)',
    })
  } catch {
    return undefined // some faults in a formula are thrown all the same
  } finally {
    timeSpent += performance.now() - start
  }
}
