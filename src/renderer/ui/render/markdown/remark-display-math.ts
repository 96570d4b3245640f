import type { Root } from 'mdast'
import { visit } from 'unist-util-visit'
import type { VFile } from 'vfile'
import { isUnclosed } from './remark-add-code-index'

/**
 * A formula between double dollars stands by itself, also where they share one line. One that is still being written
 * stays as plain text: typeset half-finished, it would be an error most of the time.
 */
export function remarkDisplayMath({ generating = false }: { generating?: boolean } = {}) {
  return (tree: Root, file: VFile) => {
    const source = String(file)
    visit(tree, node => {
      if (node.type === 'inlineMath') {
        if (!source.startsWith('$$', node.position?.start.offset)) return
        node.data = { ...node.data, hProperties: { className: ['language-math', 'math-display'] } }
      }
      if (node.type === 'math' && generating && isUnclosed(node, source, /^ {0,3}(\${2,})/)) {
        const text = { type: 'text' as const, value: node.value }
        node.data = { hName: 'p', hProperties: { className: ['math-source'] }, hChildren: [text] }
      }
    })
  }
}
