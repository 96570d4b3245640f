import type { Code, Node, Root } from 'mdast'
import { visit } from 'unist-util-visit'
import type { VFile } from 'vfile'

export interface CodeIndexOptions {
  /** The text is still being written, so its last block may be open. */
  generating?: boolean
}

/** Numbers the code blocks of a text and marks the one without an end, which may still be being written. */
export function remarkAddCodeIndex({ generating = false }: CodeIndexOptions = {}) {
  return (tree: Root, file: VFile) => {
    const source = String(file)
    let index = 0
    visit(tree, 'code', node => {
      node.data = {
        ...node.data,
        hProperties: {
          ...node.data?.hProperties,
          'data-code-index': index++,
          ...(isUnclosedFencedCode(node, source) && { [generating ? 'data-code-generating' : 'data-code-open']: true }),
        },
      }
    })
  }
}

/** Whether the closing fence has not arrived yet. */
export function isUnclosedFencedCode(node: Code, source: string): boolean {
  return isUnclosed(node, source, /^ {0,3}(`{3,}|~{3,})/)
}

/** Only what reaches the very end of the text can be unclosed. */
export function isUnclosed({ position }: Node, source: string, opening: RegExp): boolean {
  const start = position?.start.offset
  if (!position || start === undefined || position.end.offset !== source.length) return false
  const fence = opening.exec(source.slice(start))?.[1]
  if (!fence) return false
  if (position.start.line === position.end.line) return true

  const lastLine = source.slice(source.lastIndexOf('\n', source.length - 2) + 1)
  const closing = lastLine.replace(/^ {0,3}/, '').trimEnd()
  return !closing.startsWith(fence) || closing !== fence.charAt(0).repeat(closing.length)
}
