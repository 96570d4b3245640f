import katex from 'katex'
import 'katex/contrib/mhchem'
import { LRUCache } from 'lru-cache'
import { memo } from 'react'

/** Rows of a list are drawn again as people scroll, with the same formulas. */
const typesetFormulas = new LRUCache<string, string>({ max: 500 })

// Loaded before they are needed, or the first formula would show nothing for a moment.
if (globalThis.document)
  setTimeout(() => {
    for (const font of ['1em KaTeX_Main', 'italic 1em KaTeX_Math', '1em KaTeX_Size1', '1em KaTeX_Size2'])
      void document.fonts.load(font)
  })

/** A formula written in TeX, within a line or by itself. What cannot be typeset is shown as it was written. */
export const Formula = memo(({ source, display }: { source: string; display: boolean }) => {
  const key = `${display} ${source}`
  const markup = typesetFormulas.get(key) ?? typeset(source, display)
  if (markup === undefined) return <span className="math-source">{source}</span>
  typesetFormulas.set(key, markup)
  const className = display ? 'formula-display' : 'formula'
  // biome-ignore lint/security/noDangerouslySetInnerHtml: made by the typesetter, which escapes the source
  return <span dir="ltr" className={className} dangerouslySetInnerHTML={{ __html: markup }} />
})
Formula.displayName = 'Formula'

function typeset(source: string, displayMode: boolean): string | undefined {
  try {
    return katex.renderToString(source, {
      displayMode,
      strict: 'ignore',
      throwOnError: false,
      errorColor: 'var(--parlane-tint-error)',
    })
  } catch {
    return undefined // some faults in a formula are thrown all the same
  }
}
