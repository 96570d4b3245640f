// How much a tool may answer, and how long a command may take.
import { cutText, endOfText } from '../../../../shared/cut-text'

/** Of a file that is read, or of what a script prints. */
const MAX_STDOUT_LENGTH = 50_000
export const MAX_INLINE_OUTPUT_LENGTH = 12_000
export const MAX_JUSTIFICATION_LENGTH = 1000

const DEFAULT_TIMEOUT_MS = 120_000
const MAX_TIMEOUT_MS = 120_000

const CUT = '\n... [truncated; see full output file when available] ...\n'

/** Beginning and end of a long text: what a program prints last tells most. */
export function truncateOutput(text: string, max = MAX_STDOUT_LENGTH): string {
  if (text.length <= max) return text
  const half = Math.floor(max / 2)
  const note = `\n\n... [truncated ${text.length - max} characters] ...\n\n`
  return cutText(text, half) + note + endOfText(text, half)
}

/** Only whole lines, for texts that are read on from there. */
export function keepFirstLines(text: string, max = MAX_STDOUT_LENGTH): string {
  return text.length <= max ? text : cutText(text, max).replace(/\n[^\n]*$/, '')
}

/** Never longer than the budget, which counts the mark of the cut as well. */
export function truncateToBudget(text: string, budget: number): string {
  if (text.length <= budget) return text
  const rest = budget - CUT.length
  if (rest <= 0) return CUT.slice(0, budget)
  return cutText(text, Math.ceil(rest / 2)) + CUT + endOfText(text, Math.floor(rest / 2))
}

export function normalizedTimeout(timeout?: unknown): number {
  if (timeout === undefined) return DEFAULT_TIMEOUT_MS
  if (typeof timeout !== 'number' || !Number.isFinite(timeout) || timeout <= 0)
    throw new Error('timeout must be a positive number')
  return Math.min(Math.trunc(timeout), MAX_TIMEOUT_MS)
}
