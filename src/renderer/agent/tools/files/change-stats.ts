// How many lines a change of a file adds and removes, for people who are asked to allow it.
import { diffLines } from 'diff'
import type { FileMutationApprovalStats } from '../../../../shared/session/message'
import type { FileEdit } from './edit-input'

export interface FileMutationDisplayStats extends FileMutationApprovalStats {
  /** Part of the text is missing. */
  approximate?: true
}

export function buildWriteStats(content: string): FileMutationApprovalStats {
  return { mode: 'write', addedLines: content === '' ? 0 : content.split('\n').length, removedLines: 0 }
}

export function buildEditStats(edits: readonly FileEdit[]): FileMutationApprovalStats {
  const changes = edits.flatMap(({ old_text, new_text }) => diffLines(old_text, new_text))
  const countLines = (kind: 'added' | 'removed') =>
    changes.reduce((sum, change) => sum + (change[kind] ? change.count : 0), 0)
  return { mode: 'edit', edits: edits.length, addedLines: countLines('added'), removedLines: countLines('removed') }
}

/** Approvals that earlier versions have stored hold the text itself in place of figures. */
export function getFileMutationDisplayStats({
  title,
  preview,
  stats,
}: {
  title: string
  preview: string
  stats?: FileMutationApprovalStats
}): FileMutationDisplayStats | undefined {
  if (stats || !preview) return stats
  if (title.startsWith('Write file:')) {
    const { text, truncated } = stripLegacyTruncation(preview)
    return { ...buildWriteStats(text), ...(truncated && { approximate: true }) }
  }
  const texts = [...preview.matchAll(LEGACY_EDIT_PATTERN)].map(([, old = '', replacement = '']) =>
    [old, replacement].map(stripLegacyTruncation),
  )
  if (texts.length === 0) return undefined
  const edits = texts.map(([old, replacement]) => ({ old_text: old?.text ?? '', new_text: replacement?.text ?? '' }))
  const isCut = texts.flat().some(({ truncated }) => truncated)
  return { ...buildEditStats(edits), ...(isCut && { approximate: true }) }
}

const LEGACY_TRUNCATION_MARKER = '... [truncated]'
/** Each block ends where the next one begins. */
const LEGACY_EDIT_PATTERN =
  /(?:^|\n\n)# Edit \d+\n--- old\n([\s\S]*?)\n\+\+\+ new\n([\s\S]*?)(?=\n\n# Edit \d+\n--- old\n|$)/g

function stripLegacyTruncation(text: string): { text: string; truncated: boolean } {
  if (text === LEGACY_TRUNCATION_MARKER) return { text: '', truncated: true }
  const end = `\n${LEGACY_TRUNCATION_MARKER}`
  return text.endsWith(end) ? { text: text.slice(0, -end.length), truncated: true } : { text, truncated: false }
}
