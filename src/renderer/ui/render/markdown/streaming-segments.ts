/** Which stretches of a growing text are new, so that they can fade in. */
import { useLayoutEffect, useRef } from 'react'
import './streaming-fade.css'

export interface StreamingSegment {
  /** When the stretch was first seen, in milliseconds. */
  createdAt: number
  /** In the text, end exclusive. */
  startOffset: number
  endOffset: number
  key: string
}

/** By then a stretch has faded in; with the next piece of text it becomes a part of the rest. */
export const STREAMING_TEXT_FADE_RETENTION_MS = 350

export const MAX_OBSERVED_STREAM_KEYS = 200

/** Texts that were seen growing, the latest last. A row that scrolls out of the list and back does not fade in again. */
const observedStreamKeys = new Set<string>()

export function markStreamObserved(streamKey: string): void {
  observedStreamKeys.delete(streamKey)
  observedStreamKeys.add(streamKey)
  const [oldest] = observedStreamKeys
  if (observedStreamKeys.size > MAX_OBSERVED_STREAM_KEYS && oldest !== undefined) observedStreamKeys.delete(oldest)
}

export function useStreamingTextSegments(
  text: string,
  generating: boolean,
  streamKey: string | undefined,
): readonly StreamingSegment[] {
  const memory = useRef<Seen>(undefined)
  memory.current ??= { segments: none, text: streamKey && observedStreamKeys.has(streamKey) ? text : undefined }

  const fades = generating && !prefersReducedMotion()
  const segments = fades ? findSegments(memory.current, text, Date.now()) : none
  useLayoutEffect(() => {
    memory.current = { segments, text }
    if (streamKey && generating) markStreamObserved(streamKey)
  }, [segments, text, streamKey, generating])
  return segments
}

let reducedMotion: MediaQueryList | undefined

function prefersReducedMotion(): boolean {
  reducedMotion ??= window.matchMedia('(prefers-reduced-motion: reduce)') // asking anew takes longer than the rest
  return reducedMotion.matches
}

/** What a text looked like when it was last drawn. */
export interface Seen {
  segments: readonly StreamingSegment[]
  text: string | undefined
}

const none: readonly StreamingSegment[] = []

export function findSegments(seen: Seen, text: string, now: number): readonly StreamingSegment[] {
  if (!text) return none
  if (text === seen.text) return seen.segments
  if (seen.text === undefined) return [createSegment(0, text.length, now)]
  if (!text.startsWith(seen.text)) return none
  const recent = seen.segments.filter(segment => now - segment.createdAt <= STREAMING_TEXT_FADE_RETENTION_MS)
  return [...recent, createSegment(seen.text.length, text.length, now)]
}

function createSegment(startOffset: number, endOffset: number, createdAt: number): StreamingSegment {
  return { startOffset, endOffset, createdAt, key: `${startOffset}-${endOffset}` }
}
