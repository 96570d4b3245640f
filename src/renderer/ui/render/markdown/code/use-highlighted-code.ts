import { useEffect, useMemo, useState } from 'react'
import { getHighlighted, type HighlightTheme, highlight } from './highlighter'

/** The lines of the code as markup; nothing until they are there, and nothing for code that stays plain. */
export function useHighlightedCode(code: string, language: string, theme: HighlightTheme): string | undefined {
  const known = useMemo(() => getHighlighted(code, language, theme), [code, language, theme])
  const [arrived, setArrived] = useState<{ code: string; language: string; theme: string; markup?: string }>()
  const isKnown = known !== undefined
  useEffect(() => {
    if (isKnown) return undefined
    let wanted = true
    void highlight(code, language, theme).then(markup => {
      if (wanted) setArrived({ code, language, theme, markup })
    })
    return () => {
      wanted = false
    }
  }, [isKnown, code, language, theme])
  const isCurrent = arrived?.code === code && arrived.language === language && arrived.theme === theme
  return known ?? (isCurrent ? arrived.markup : undefined)
}
