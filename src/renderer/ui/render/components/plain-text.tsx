import { memo, useMemo } from 'react'
import './plain-text.css'

/** Text as it was written. The browser would stand still over one of many megabytes, so it gets that in pieces. */
export const PlainText = memo(({ text }: { text: string }) => {
  const pieces = useMemo(() => cutIntoPieces(text), [text])
  if (pieces.length === 1) return text
  return pieces.map((piece, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a piece is known by its place
    <span key={index} className="plain-text-piece">
      {piece}
    </span>
  ))
})
PlainText.displayName = 'PlainText'

const LONGEST_WHOLE_TEXT = 100_000
const PIECE = 10_000

/** After a line, if one ends in the second half, or else after a word. */
function cutIntoPieces(text: string): string[] {
  if (text.length <= LONGEST_WHOLE_TEXT) return [text]
  const pieces: string[] = []
  for (let start = 0, end = 0; start < text.length; start = end) {
    const piece = text.slice(start, start + PIECE)
    const last = Math.max(piece.lastIndexOf('\n'), 0) || piece.lastIndexOf(' ')
    end = start + piece.length < text.length && last > PIECE / 2 ? start + last + 1 : start + piece.length
    if (/[\uDC00-\uDFFF]/.test(text.charAt(end))) end++
    pieces.push(text.slice(start, end))
  }
  return pieces
}
