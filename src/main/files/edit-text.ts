import type { TextEdit } from '../../shared/files/tool-requests'

/** Makes all edits, each in what the earlier ones have left, or fails. */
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

/** Fails for bytes that are no UTF-8: written back, they would be others. */
export function decodeText(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes)
  } catch {
    throw new Error('File is not UTF-8 text')
  }
}
