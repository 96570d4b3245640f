import type { EditRequest, TextEdit } from './tool-requests'

/** Models ask for several edits, or for one in the form that they learned first. */
export function listEdits({ edits, search, replace }: Pick<EditRequest, 'edits' | 'search' | 'replace'>): TextEdit[] {
  if (edits?.length) return edits
  return typeof search === 'string' && typeof replace === 'string' ? [{ search, replace }] : []
}

/** Makes all edits, each in what the earlier ones have left, or fails. It needs nothing around it, as scripts take it along. */
export function editText(original: string, edits: readonly TextEdit[]): string {
  let text = original
  for (const [index, { search, replace }] of edits.entries()) {
    const start = text.indexOf(search)
    if (start === -1) throw new Error(`Edit ${index + 1}: search text not found`)
    const end = start + search.length
    if (text.indexOf(search, end) !== -1) throw new Error(`Edit ${index + 1}: search text is not unique`)
    text = text.slice(0, start) + replace + text.slice(end)
  }
  return text
}
