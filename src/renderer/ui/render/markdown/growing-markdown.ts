/**
 * A text that grows is not parsed again from its beginning: finished blocks keep their elements, the very same objects,
 * and only what is still open is parsed once more.
 */
import type { Element, ElementContent } from 'hast'
import type { Node, Root, RootContent } from 'mdast'
import { visit } from 'unist-util-visit'
import { completeEnd } from './complete-end'
import { type MarkdownOptions, parseMarkdown, toBlocks } from './parse-markdown'
import { isUnclosedFencedCode } from './remark-add-code-index'

export interface ParsedText {
  source: string
  options: MarkdownOptions
  /** Paragraphs, lists, tables and so on. */
  blocks: ElementContent[]
  /** Links and footnotes can name what is defined further down. */
  hasDefinitions: boolean
  next: Place
}

/** Where the parsing goes on when the text has grown. */
interface Place {
  offset: number
  /** What stands before it. */
  blocks: ElementContent[]
  codeBlocks: number
  /** The block that it lies in. */
  open?: OpenBlock
}

/** A long list, table or code block, of which only the end is parsed again. */
interface OpenBlock {
  type: 'list' | 'table' | 'code'
  start: Place
  finished: Element
  /** What has to stand before the rest, so that it is read as the same kind of block. */
  head: string
  /** The items of the list stand apart. */
  loose?: boolean
}

const beginning: Place = { offset: 0, blocks: [], codeBlocks: 0 }

export function parseGrowingText(source: string, options: MarkdownOptions, previous?: ParsedText): ParsedText {
  if (previous?.options.math !== options.math) return parseFrom(beginning, source, options)
  if (previous.source === source && previous.options.generating === options.generating) return previous
  if (!source.startsWith(previous.source.slice(0, previous.next.offset))) return parseFrom(beginning, source, options)

  const parsed = parseFrom(previous.next, source, options)
  const hasDefinitions = parsed.hasDefinitions || previous.hasDefinitions
  // What names a definition further down was parsed without it.
  if (hasDefinitions && !options.generating) return parseFrom(beginning, source, options)
  return { ...parsed, hasDefinitions }
}

function parseFrom(place: Place, source: string, options: MarkdownOptions): ParsedText {
  const { open } = place
  const rest = (open?.head ?? '') + source.slice(place.offset)
  const text = options.generating ? completeEnd(rest) : rest
  const markdown = parseMarkdown(text, options)
  const [node] = markdown.children
  // A single item with space around it moves all items of a list apart.
  if (open && (node?.type !== open.type || (isLoose(node) && !open.loose)))
    return parseFrom(open.start, source, options)
  if (node?.type === 'list') node.spread ||= open?.loose

  const shift = source.length - rest.length
  const [first, ...others] = toBlocks(markdown, text, options, { characters: shift, codeBlocks: place.codeBlocks })
  const blocks = [...place.blocks]
  if (first) blocks.push(open && first.type === 'element' ? append(open.finished, first) : first, ...others)
  return {
    source,
    options,
    blocks,
    hasDefinitions: markdown.children.some(holdsDefinition),
    next: options.generating ? findNextPlace({ source, text, shift, place, markdown, blocks }) : beginning,
  }
}

interface Parsed {
  source: string
  /** What was parsed of it: the end, after the head of an open block. */
  text: string
  /** From a place in that to the same in the source. */
  shift: number
  place: Place
  markdown: Root
  blocks: ElementContent[]
}

function findNextPlace(parsed: Parsed): Place {
  const { source, text, shift, place, markdown, blocks } = parsed
  const startOf = (node: Node) => (node.position?.start.offset ?? 0) + shift
  const index = markdown.children.findLastIndex(node => isDecided(source, startOf(node)))
  const node = markdown.children[index]
  const isLast = index === markdown.children.length - 1
  const isOpen = place.open && index === 0
  if (!node || (isOpen && !isLast)) return place

  const start = isOpen && place.open ? place.open.start : placeBefore(parsed, startOf(node), blocks)
  const element = blocks[start.blocks.length]
  if (!isLast || element?.type !== 'element') return start
  if (node.type === 'list') return findLastItem(parsed, start, element, node.type, isLoose(node))
  if (node.type === 'table') return findLastItem(parsed, start, element, node.type)
  if (node.type === 'code' && isUnclosedFencedCode(node, text)) return findLastLine(source, start, element)
  return start
}

function placeBefore({ source, shift, place, markdown }: Parsed, offset: number, blocks: ElementContent[]): Place {
  const line = offset === 0 ? 0 : source.lastIndexOf('\n', offset - 1) + 1
  let { codeBlocks } = place
  visit(markdown, 'code', code => {
    if ((code.position?.start.offset ?? 0) + shift < line) codeBlocks++
  })
  return { offset: line, codeBlocks, blocks: blocks.filter(block => (block.position?.start.offset ?? Infinity) < line) }
}

/** Within a list, or a table and its rows. */
function findLastItem(parsed: Parsed, start: Place, element: Element, type: 'list' | 'table', loose?: boolean): Place {
  const items = getItems(element)
  const last = items.findLastIndex(
    item => item.type === 'element' && item.position && isDecided(parsed.source, item.position.start.offset ?? 0),
  )
  const finished = items.slice(0, Math.max(0, last))
  if (!finished.some(item => item.type === 'element')) return start
  const head = type === 'table' ? (/^.*\n.*\n/.exec(parsed.source.slice(start.offset))?.[0] ?? '') : ''
  return {
    ...placeBefore(parsed, items[last]?.position?.start.offset ?? 0, start.blocks),
    open: { type, start, finished: withItems(element, finished), head, loose },
  }
}

/** The line stands for the code before the last one, which the parser need not see again. */
const SKIPPED_CODE = '-\n'

function findLastLine(source: string, start: Place, element: Element): Place {
  const firstLine = source.indexOf('\n', start.offset) + 1
  const lastLine = source.trimEnd().lastIndexOf('\n') + 1 // blank lines are shown when more follows
  // An indented fence takes its indent from every line.
  if (!/[`~]/.test(source.charAt(start.offset)) || !firstLine || lastLine <= firstLine) return start
  return {
    ...start,
    offset: lastLine,
    open: {
      type: 'code',
      start,
      finished: withCode(element, source.slice(firstLine, lastLine)),
      head: source.slice(start.offset, firstLine) + SKIPPED_CODE,
    },
  }
}

/** Whether it is certain what begins here: the marks at the start of a line can still become others. */
function isDecided(source: string, offset: number): boolean {
  return source.includes('\n', offset) || !/^[\s\-+*_=#>`~|:\d.)]*$/.test(source.slice(offset))
}

function append(finished: Element, rest: Element): Element {
  if (finished.tagName === 'pre') return withCode(rest, getCode(finished) + getCode(rest).slice(SKIPPED_CODE.length))
  const items = [...getItems(finished), ...getItems(rest)]
  const position = finished.position && rest.position && { start: finished.position.start, end: rest.position.end }
  return { ...withItems(finished, items), position }
}

/** Of a list or a table. */
function getItems(element: Element): ElementContent[] {
  return element.tagName === 'table' ? (findChild(element, 'tbody')?.children ?? []) : element.children
}

function withItems(element: Element, items: ElementContent[]): Element {
  const body = element.tagName === 'table' ? findChild(element, 'tbody') : undefined
  if (!body) return { ...element, children: items }
  return {
    ...element,
    children: element.children.map(child =>
      child === body ? { ...body, children: items, position: undefined } : child,
    ),
  }
}

function getCode(element: Element): string {
  const text = findChild(element, 'code')?.children[0]
  return text?.type === 'text' ? text.value : ''
}

function withCode(element: Element, value: string): Element {
  const code = findChild(element, 'code')
  return code ? { ...element, children: [{ ...code, children: [{ type: 'text', value }] }] } : element
}

function findChild(element: Element, tagName: string): Element | undefined {
  return element.children.find((child): child is Element => child.type === 'element' && child.tagName === tagName)
}

function isLoose(node: RootContent): boolean {
  return node.type === 'list' && (!!node.spread || node.children.some(item => item.spread))
}

function holdsDefinition(node: Node): boolean {
  if (node.type === 'definition' || node.type === 'footnoteDefinition') return true
  return 'children' in node && (node.children as Node[]).some(holdsDefinition)
}
