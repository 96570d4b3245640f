/*
 * Gives a component the token count of a draft: an estimate in the same render, then the exact
 * count from the worker. A finished count is kept with the text and tokenizer type it was made
 * for, and a render uses it only if both still match. A late result is therefore not shown for
 * another text.
 */
import { useEffect, useMemo, useState } from 'react'
import { reportError } from '../../platform/crash-reports/report-error'
import { estimateDraftTokensImmediately } from './estimate-tokens'
import { type ExactDraftTokens, rememberExactDraftTokens } from './exact-draft'
import { tokenizeDraftOffMainThread } from './tokenize-draft'
import type { TokenizerType } from './tokenizer-type'

interface DraftTokens {
  tokens: number
  isCalculating: boolean
  isApproximate: boolean
}

const NOTHING: DraftTokens = { tokens: 0, isCalculating: false, isApproximate: false }

/** An estimate at once, and the exact count as soon as it is there. For a text that has rested. */
export function useDraftTextTokens(text: string, tokenizerType: TokenizerType): DraftTokens {
  // Without tokens it records a failed count: the estimate then stays, marked approximate but no
  // longer calculating.
  const [counted, setCounted] = useState<Omit<ExactDraftTokens, 'tokens'> & { tokens?: number }>()
  const estimate = useMemo(() => estimateDraftTokensImmediately(text, tokenizerType), [text, tokenizerType])
  useEffect(() => {
    if (!text) return undefined
    const leaving = new AbortController()
    tokenizeDraftOffMainThread(text, tokenizerType, leaving.signal).then(
      tokens => {
        const count = { text, tokenizerType, tokens }
        rememberExactDraftTokens(count)
        setCounted(count)
      },
      error => {
        // Aborting rejects the promise too. Without this return, each change of text during a
        // count would be reported as an error.
        if (leaving.signal.aborted) return
        reportError(error, { domain: 'token-estimation', operation: 'draft-tokenizer-worker' })
        setCounted({ text, tokenizerType })
      },
    )
    // Takes a count that still waits out of the queue. One that the worker already has runs on,
    // but its result is dropped.
    return () => leaving.abort()
  }, [text, tokenizerType])

  if (!text) return NOTHING
  if (counted?.text !== text || counted.tokenizerType !== tokenizerType) {
    return { tokens: estimate, isCalculating: true, isApproximate: true }
  }
  return { tokens: counted.tokens ?? estimate, isCalculating: false, isApproximate: counted.tokens === undefined }
}
