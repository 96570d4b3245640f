import type { EditRequest, TextEdit } from './tool-requests'

/** Models ask for several edits, or for one in the form that they learned first. */
export function listEdits({ edits, search, replace }: Pick<EditRequest, 'edits' | 'search' | 'replace'>): TextEdit[] {
  if (edits?.length) return edits
  return typeof search === 'string' && typeof replace === 'string' ? [{ search, replace }] : []
}

/**
 * Makes all edits, each in what the earlier ones have left, or fails. Models end every line with "\n": that stands for the
 * text's own line ends, which stay. Who searches for "\r" means it. The function needs nothing around it, as scripts take it
 * along.
 */
export function editText(original: string, edits: readonly TextEdit[]): string {
  let text = original
  for (const [index, { search, replace }] of edits.entries()) {
    const isLiteral = search.includes('\r')
    const seen = isLiteral ? text : text.replaceAll('\r\n', '\n')
    const found = seen.indexOf(search)
    if (found === -1) throw new Error(`Edit ${index + 1}: search text not found`)
    const foundEnd = found + search.length
    if (seen.indexOf(search, foundEnd) !== -1) throw new Error(`Edit ${index + 1}: search text is not unique`)

    const toPlaceInText = (place: number) => {
      if (isLiteral) return place
      let inText = place
      for (let at = text.indexOf('\r\n'); at !== -1 && at < inText; at = text.indexOf('\r\n', at + 2)) inText += 1
      return inText
    }
    const start = toPlaceInText(found)
    const lineEnd = text.includes('\n', start) ? text.indexOf('\n', start) : text.lastIndexOf('\n')
    const fitting = !isLiteral && text[lineEnd - 1] === '\r' ? replace.replace(/\r?\n/g, '\r\n') : replace
    text = text.slice(0, start) + fitting + text.slice(toPlaceInText(foundEnd))
  }
  return text
}
