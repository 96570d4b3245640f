/** Markdown to HTML elements, as a tree that nothing has been drawn from yet. */
import type { Element, ElementContent, Root as ElementRoot } from 'hast'
import type { Root } from 'mdast'
import remarkGfm from 'remark-gfm'
import remarkMath from 'remark-math'
import remarkParse from 'remark-parse'
import remarkRehype from 'remark-rehype'
import { type PluggableList, unified } from 'unified'
import { visit } from 'unist-util-visit'
import { VFile } from 'vfile'
import { remarkAddCodeIndex } from './remark-add-code-index'
import { remarkDisplayMath } from './remark-display-math'
import { remarkLineBreaks } from './remark-line-breaks'
import { sanitizeAddress } from './sanitize-address'

export interface MarkdownOptions {
  math: boolean
  /** The text still grows at its end. */
  generating: boolean
}

type Point = NonNullable<ElementRoot['position']>['start']

/** What stands before a text that is a part of a longer one. */
interface Before {
  characters: number
  codeBlocks: number
}

export function parseMarkdown(text: string, options: MarkdownOptions): Root {
  return getProcessor(options).parse(text)
}

/** Paragraphs, lists, tables and so on. Every text knows its place in the source. */
export function toBlocks(markdown: Root, text: string, options: MarkdownOptions, before: Before): ElementContent[] {
  const tree = getProcessor(options).runSync(markdown, new VFile(text))
  finish(tree, before)
  return tree.children.filter(node => node.type !== 'doctype').filter(node => node.type === 'element' || node.position)
}

// One for each combination: setting one up takes as long as reading a paragraph.
const processors = new Map<string, ReturnType<typeof createProcessor>>()

function getProcessor(options: MarkdownOptions) {
  const key = `${options.math} ${options.generating}`
  const processor = processors.get(key) ?? createProcessor(options)
  processors.set(key, processor)
  return processor
}

function createProcessor({ math, generating }: MarkdownOptions) {
  const mathPlugins: PluggableList = [remarkMath, [remarkDisplayMath, { generating }]]
  return unified()
    .use(remarkParse)
    .use(remarkGfm, { singleTilde: false })
    .use(math ? mathPlugins : [])
    .use(remarkLineBreaks)
    .use(remarkAddCodeIndex, { generating })
    .use(remarkRehype, { allowDangerousHtml: true })
    .freeze()
}

/** Gives every node its place in the longer text, and nothing in it a chance to act. */
function finish(tree: ElementRoot, { characters, codeBlocks }: Before): void {
  const move = (point: Point) => ({ ...point, offset: (point.offset ?? 0) + characters })
  visit(tree, (node, index, parent) => {
    if (node.position) node.position = { start: move(node.position.start), end: move(node.position.end) }
    // HTML is shown as it was written.
    if (node.type === 'raw' && parent && index !== undefined)
      parent.children[index] = { type: 'text', value: node.value, position: node.position }
    if (node.type !== 'element') return

    const { properties } = node
    if ((node.tagName === 'th' || node.tagName === 'td') && lengthOf(node) > LONG_CELL)
      properties.className = ['long-cell']
    if (node.tagName === 'ul') delete properties.className // it depends on items further down
    const codeIndex = properties['data-code-index']
    if (typeof codeIndex === 'number') properties['data-code-index'] = codeIndex + codeBlocks
    // Many texts share a page, so none can say "the" footnotes.
    delete properties.ariaDescribedBy
    if (typeof properties.href === 'string') properties.href = sanitizeAddress(properties.href, 'link')
    if (typeof properties.src === 'string') properties.src = sanitizeAddress(properties.src, 'picture')
  })
}

/** In characters of the source. */
const LONG_CELL = 30

const lengthOf = ({ position }: Element) => (position?.end.offset ?? 0) - (position?.start.offset ?? 0)
