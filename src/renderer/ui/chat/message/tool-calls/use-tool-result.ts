import { useMemo } from 'react'
import type { MessageToolCallPart } from '../../../../../shared/session/message'
import { useBlob } from '../../../render/stored-images/use-blob'

/** All that a call gave back. A long result is kept apart from its message, which then holds only its beginning. */
export function useToolResult({ result, resultStorageKey }: MessageToolCallPart): {
  result: unknown
  isLoading: boolean
} {
  const stored = useBlob(resultStorageKey)
  return useMemo(
    () => ({
      result: typeof stored === 'string' ? readStoredResult(stored) : result,
      isLoading: Boolean(resultStorageKey) && stored === undefined,
    }),
    [stored, result, resultStorageKey],
  )
}

/** Results that were no text are stored as JSON. */
function readStoredResult(text: string): unknown {
  if (!/^[[{]/.test(text)) return text
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}
