import { useCallback, useEffect, useState } from 'react'

const SHOWN_MILLISECONDS = 2000

/** For copy buttons: `copy` puts the text on the clipboard, `copied` is true for a moment afterwards. */
export function useCopied(text: string | (() => string)): { copied: boolean; copy(): Promise<void> } {
  const [copied, setCopied] = useState(false)
  const copy = useCallback(async () => {
    await navigator.clipboard.writeText(typeof text === 'string' ? text : text())
    setCopied(true)
  }, [text])
  useEffect(() => {
    if (!copied) return undefined
    const timer = setTimeout(() => setCopied(false), SHOWN_MILLISECONDS)
    return () => clearTimeout(timer)
  }, [copied])
  return { copied, copy }
}
