// How much of a text a model reads at once, wherever the text lies.
import { cutText } from '../cut-text'

/** In characters. */
export const MAX_LINE_LENGTH = 2000
const DEFAULT_LINES = 500
const MAX_LINES = 2000
const CUT = '...'

export const truncateLine = (line: string) =>
  line.length > MAX_LINE_LENGTH ? cutText(line, MAX_LINE_LENGTH - CUT.length) + CUT : line

/** Brings into range what was asked for: the first line, from 1 on, and how many there may be. */
export function chooseLines({ offset, limit }: { offset?: number | null; limit?: number | null }) {
  return {
    startLine: Math.max(1, Math.floor(offset ?? 1)),
    limit: Math.min(Math.max(1, Math.floor(limit ?? DEFAULT_LINES)), MAX_LINES),
  }
}
