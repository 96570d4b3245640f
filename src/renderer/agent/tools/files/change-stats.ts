// What a change of a file adds and removes, for people who are asked to allow it.
import { type ChangeObject, diffLines } from 'diff'
import { z } from 'zod'
import { lenient } from '../../../../shared/lenient'
import type { FileMutationApprovalStats } from '../../../../shared/session/message'
import { type FileEdit, validateEditInput } from './edit-input'

export interface FileMutationDisplayStats extends FileMutationApprovalStats {
  /** Part of the text is missing. */
  approximate?: true
}

export function buildWriteStats(content: string): FileMutationApprovalStats {
  return { mode: 'write', addedLines: content === '' ? 0 : content.split('\n').length, removedLines: 0 }
}

export function buildEditStats(edits: readonly FileEdit[]): FileMutationApprovalStats {
  const changes = edits.flatMap(compareTexts)
  const countLines = (kind: 'added' | 'removed') =>
    changes.reduce((sum, change) => sum + (change[kind] ? change.count : 0), 0)
  return { mode: 'edit', edits: edits.length, addedLines: countLines('added'), removedLines: countLines('removed') }
}

/** In milliseconds: to compare two long texts that have little in common takes minutes. */
const LONGEST_COMPARISON = 100

function compareTexts({
  old_text,
  new_text,
}: FileEdit): Pick<ChangeObject<string>, 'added' | 'count' | 'removed' | 'value'>[] {
  const whole = (value: string) => ({ value, count: value.split('\n').length })
  return (
    diffLines(old_text, new_text, { timeout: LONGEST_COMPARISON }) ?? [
      { ...whole(old_text), removed: true, added: false },
      { ...whole(new_text), removed: false, added: true },
    ]
  )
}

/** The new text of a file, or the lines that edits replace, as the model has given them. */
export function describeFileChange(args: unknown): string | undefined {
  const { content, ...input } = FileChangeSchema.parse(args)
  if (content !== undefined) return content
  const edits = validateEditInput({ file_path: '', ...input })
  if ('error' in edits) return undefined
  return edits.map(edit => compareTexts(edit).map(markLines).join('\n')).join('\n\n')
}

const markLines = ({ value, added, removed }: Pick<ChangeObject<string>, 'added' | 'removed' | 'value'>) =>
  value.replace(/\n$/, '').replace(/^/gm, added ? '+ ' : removed ? '- ' : '  ')

const FileChangeSchema = z
  .object({
    content: lenient(z.string()),
    old_text: lenient(z.string()),
    new_text: lenient(z.string()),
    edits: lenient(z.array(z.object({ old_text: z.string(), new_text: z.string() }))),
  })
  .catch({})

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
