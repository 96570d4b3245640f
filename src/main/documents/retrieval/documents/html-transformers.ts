/*
 * Turns HTML into documents, one for each chosen element, with the text that follows it. Both
 * transformers look up their elements in the parsed tree, gather text from the siblings behind
 * each, and pass sections on to a shared step that merges them with the metadata of the source
 * document. They differ in what they gather: one reads loose text as well and can join
 * neighbouring sections, the other goes only from element to element.
 */
import { DomUtils, parseDocument } from 'htmlparser2'
import { Document, type Metadata } from './document'

type Node = ReturnType<typeof parseDocument>['children'][number]
type Element = NonNullable<ReturnType<typeof DomUtils.nextElementSibling>>
type NamedTags = readonly (readonly [tag: string, name: string])[]

interface Section {
  text: string
  metadata: Metadata
  xpath: string
}

/** Cuts at headings: each chunk has the text up to the next one. */
export class HTMLHeaderTransformer {
  private readonly names: ReadonlyMap<string, string>
  private readonly returnEachLine: boolean

  constructor(headers: NamedTags, { returnEachLine = false } = {}) {
    // Sorts a copy, so the caller's list keeps its order. If a tag is given twice, the pair that
    // sorts last wins.
    this.names = new Map([...headers].sort((one, other) => (String(one) < String(other) ? -1 : 1)))
    this.returnEachLine = returnEachLine
  }

  transformDocuments(documents: readonly Document[]): Document[] {
    return documents.flatMap(document => toChunks(document, this.splitText(document.text)))
  }

  splitText(text: string): Section[] {
    const sections = findElements(text, this.names).map(({ element, name }) => ({
      text: this.readUpToNextHeading(element),
      metadata: { [name]: DomUtils.textContent(element) },
      xpath: xpathOf(element),
    }))
    if (this.returnEachLine) return sections
    const joined: Section[] = []
    for (const section of sections) {
      const last = joined.at(-1)
      // Only direct neighbours under the same heading text are joined, and the result keeps the
      // xpath of the first. Two spaces before a line break are a hard break in Markdown.
      if (last && JSON.stringify(last.metadata) === JSON.stringify(section.metadata)) last.text += `  \n${section.text}`
      else joined.push(section)
    }
    return joined
  }

  private readUpToNextHeading(heading: Element): string {
    const texts: string[] = []
    // Walks along siblings only. A heading nested inside a sibling does not end the chunk, and
    // text outside the heading's parent is not reached. Text nodes have no name, hence the first
    // check.
    for (let node = heading.next; node && !('name' in node && this.names.has(node.name)); node = node.next) {
      texts.push(...readTexts(node))
    }
    return texts.join(' ').trim()
  }
}

/** Cuts at the given elements: each chunk has the text of those that follow up to the next one. */
export class HTMLSectionTransformer {
  private readonly names: ReadonlyMap<string, string>

  constructor(sections: NamedTags) {
    // The parser reports tag names in lower case, so "H2" would never match as given.
    this.names = new Map(sections.map(([tag, name]) => [tag.toLowerCase(), name]))
  }

  transformDocuments(documents: readonly Document[]): Document[] {
    return documents.flatMap(document => toChunks(document, this.splitText(document.text)))
  }

  splitText(text: string): Section[] {
    const found = findElements(text, this.names)
    return found.map(({ element, name }, index) => {
      const texts: string[] = []
      let sibling = DomUtils.nextElementSibling(element)
      // Stops at the next found element only if that is a sibling; otherwise it runs to the last
      // one under the same parent. Loose text between elements is skipped.
      while (sibling && sibling !== found[index + 1]?.element) {
        texts.push(DomUtils.textContent(sibling).trim())
        sibling = DomUtils.nextElementSibling(sibling)
      }
      const metadata = { [name]: DomUtils.textContent(element).trim() }
      return { text: texts.join(' ').trim(), metadata, xpath: xpathOf(element) }
    })
  }
}

function findElements(text: string, names: ReadonlyMap<string, string>): { element: Element; name: string }[] {
  // Gives the elements in document order, which the section transformer needs to know where the
  // next one begins.
  const elements = DomUtils.getElementsByTagName(tag => names.has(tag), parseDocument(text))
  return elements.map(element => ({ element, name: names.get(element.name) ?? '' }))
}

function toChunks({ metadata: known }: Document, sections: readonly Section[]): Document[] {
  return sections.map(({ text, metadata, xpath }) => {
    // The value "#TITLE#" stands for the Title in the source document's metadata. Later entries
    // win below, so a heading's name replaces a known one and xpath replaces both.
    const named = Object.entries(metadata).map(([name, value]) => [name, value === '#TITLE#' ? known.Title : value])
    return new Document({ text, metadata: { ...known, ...Object.fromEntries(named), xpath } })
  })
}

/**
 * Goes down to the text nodes; comments have neither children nor text and give nothing.
 */
function readTexts(node: Node): string[] {
  if ('children' in node) return node.children.flatMap(readTexts)
  return node.type === 'text' ? [node.data] : []
}

/** Where an element lies, such as "/html[1]/body[1]/h2[3]". */
function xpathOf(element: Element): string {
  const steps: string[] = []
  // Climbs to the root. The document node at the top has no attributes, so it ends the loop and
  // adds no step.
  for (let node: Node | null = element; node && isElement(node); node = node.parent as Node | null) {
    // Counts from 1 among siblings of the same name: an h2 with two others before it is h2[3],
    // whatever lies between them.
    let place = 1
    for (let before = node.prev; before; before = before.prev) {
      if (isElement(before) && before.name === node.name) place++
    }
    steps.unshift(`/${node.name}[${place}]`)
  }
  return steps.join('')
}

/**
 * Goes by the attributes because script and style elements have a type other than "tag".
 */
const isElement = (node: Node): node is Element => 'attribs' in node
