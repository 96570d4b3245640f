import type { PhrasingContent, Root, Text } from 'mdast'
import { visit } from 'unist-util-visit'
import type { VFile } from 'vfile'

/** A line break in a paragraph is one on the page too. The texts around it keep their places in the source. */
export function remarkLineBreaks() {
  return (tree: Root, file: VFile) => {
    const source = String(file)
    visit(tree, 'text', (node, index, parent) => {
      if (index === undefined || !parent || !node.value.includes('\n')) return undefined
      const pieces = splitIntoLines(node, source)
      parent.children.splice(index, 1, ...pieces)
      return index + pieces.length
    })
  }
}

function splitIntoLines({ value, position }: Text, source: string): PhrasingContent[] {
  let lineStart = position ? (position.start.offset ?? 0) - position.start.column + 1 : 0
  let from = position?.start.offset ?? 0
  return value.split('\n').flatMap((text, index): PhrasingContent[] => {
    const piece: Text = { type: 'text', value: text }
    if (position) {
      if (index > 0) from = lineStart = source.indexOf('\n', from) + 1
      // Marks of a quote and blanks may stand before it. With an entity in it, it is not found and has no place.
      const start = source.indexOf(text, from)
      const line = position.start.line + index
      const pointAt = (offset: number) => ({ line, column: offset - lineStart + 1, offset })
      if (start >= 0 && !source.slice(from, start).includes('\n'))
        piece.position = { start: pointAt(start), end: pointAt(start + text.length) }
    }
    const texts = text ? [piece] : []
    return index > 0 ? [{ type: 'break' }, ...texts] : texts
  })
}
