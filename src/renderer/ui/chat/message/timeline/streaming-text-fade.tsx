import { PlainText } from '../../../render/components/plain-text'
import { useStreamingTextSegments } from '../../../render/markdown/streaming-segments'

interface StreamingTextFadeProps {
  text: string
  /** Names the text, so that it does not fade in again when its row is drawn anew. */
  streamKey: string
  generating: boolean
  className?: string
}

/** Plain text whose newest stretches fade in while it is being written. */
export function StreamingTextFade({ text, streamKey, generating, className }: StreamingTextFadeProps) {
  const segments = useStreamingTextSegments(text, generating, streamKey)
  // They follow each other without a gap, up to the end of the text.
  return (
    <span className={className}>
      <PlainText text={text.slice(0, segments[0]?.startOffset)} />
      {segments.map(({ startOffset, endOffset, key }) => (
        <span key={key} className="parlane-streaming-text-fade" data-streaming-fade-key={key}>
          {text.slice(startOffset, endOffset)}
        </span>
      ))}
    </span>
  )
}
