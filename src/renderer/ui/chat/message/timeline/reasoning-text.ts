import { cutText } from '../../../../../shared/cut-text'

/** No row is wider. */
const SUMMARY_LENGTH = 300
const PIECE_LENGTH = 2000

/** The newest line of a thought that still grows, the first one of a finished thought. */
export function getReasoningSummary(text: string, isThinking: boolean): string {
  const written = text.trimEnd()
  if (isThinking) return written.slice(written.lastIndexOf('\n') + 1).slice(-SUMMARY_LENGTH)
  const end = written.indexOf('\n')
  return cutText(end < 0 ? written : written.slice(0, end), SUMMARY_LENGTH)
}

/**
 * Pieces of whole lines that stay the same while the text grows, but for the last one. The browser then lays out only
 * that one anew: as a single text, each new word of a long thought would take longer than a frame.
 */
export function splitGrowingText(text: string): string[] {
  const pieces: string[] = []
  for (let start = 0, end = 0; start < text.length; start = end) {
    const lineEnd = text.indexOf('\n', start + PIECE_LENGTH)
    end = lineEnd < 0 ? text.length : lineEnd + 1
    pieces.push(text.slice(start, end))
  }
  return pieces
}
