/*
 * Offers two ways to cut Markdown at headings. The first reads line by line, tracks which headings
 * are open and files them as metadata with the text below, then joins neighbouring items that
 * belong together. The second reads sections with their token counts and merges small ones into
 * the section before, from the deepest level up. Both leave "#" lines inside fenced code alone.
 * The second needs a tokenizer, so it is created through an async load() and not with new.
 */
import type { OptionsOf } from './chunk-options'
import { Document, type Metadata } from './document'
import { loadTokenizer, type Tokenizer } from './tokenizer'

interface Item {
  text: string
  metadata: Metadata
}

interface OpenHeading {
  level: number
  name: string
}

/** Cuts at headings, and notes in each chunk those above it. */
export class MarkdownHeaderTransformer {
  private readonly headers: readonly (readonly [marker: string, name: string])[]
  private readonly returnEachLine: boolean
  private readonly stripHeaders: boolean

  constructor(headers: readonly (readonly [string, string])[], { returnEachLine = false, stripHeaders = true } = {}) {
    this.headers = [...headers].sort(([one], [other]) => other.length - one.length)
    this.returnEachLine = returnEachLine
    this.stripHeaders = stripHeaders
  }

  transformDocuments(documents: readonly Document[]): Document[] {
    return documents.flatMap(({ text, metadata }) =>
      this.splitText(text).map(item => new Document({ text: item.text, metadata: { ...metadata, ...item.metadata } })),
    )
  }

  splitText(text: string): Item[] {
    const items = this.readItems(text)
    // Line by line, spaces at both ends go and blank lines vanish; otherwise the items are joined
    // to larger chunks.
    return this.returnEachLine
      ? items.flatMap(({ text, metadata }) => text.split('\n').flatMap(line => toItem(line.trim(), metadata)))
      : this.joinItems(items)
  }

  private readItems(text: string): Item[] {
    const items: Item[] = []
    let lines: string[] = []
    let metadata: Metadata = {}
    let active: Metadata = {}
    let open: OpenHeading[] = []
    let fence: string | undefined
    // Files the gathered lines under the headings that were open when they were read; without
    // lines it does nothing.
    const close = () => {
      if (lines.length) items.push({ text: lines.join('\n'), metadata })
      lines = []
    }
    for (const line of text.split('\n')) {
      const trimmed = line.trim()
      // Only the kind of fence that opened a block closes it. Three backticks with three more on
      // the same line are inline code and open nothing. The closing line itself goes on below as
      // ordinary text.
      if (fence && trimmed.startsWith(fence)) fence = undefined
      else fence ??= /^(~~~|```(?!.*```))/.exec(trimmed)?.[0]
      if (fence) {
        lines.push(line)
        if (this.returnEachLine) close()
        // Skips the search for headings, and keeps blank lines within the block.
        continue
      }
      const heading = this.headers.find(([marker]) => trimmed === marker || trimmed.startsWith(`${marker} `))
      if (heading) {
        const [marker, name] = heading
        close()
        // Counts the "#" in the marker, so "##" is level 2.
        const level = marker.split('#').length - 1
        // A heading closes those at its own level and below. After "# A", "## B" and "## C", B is
        // gone and the metadata names A and C.
        const closed = open.filter(other => other.level >= level).map(({ name }) => name)
        open = [...open.filter(other => other.level < level), { level, name }]
        const kept = Object.entries(active).filter(([name]) => !closed.includes(name))
        active = { ...Object.fromEntries(kept), [name]: trimmed.slice(marker.length).trim() }
        // A kept heading is an item by itself, so joinItems() has to bring it together with its
        // text.
        if (!this.stripHeaders) items.push({ text: line, metadata: active })
      } else if (trimmed) {
        // Lines collect until a blank line, a heading or the end closes them.
        lines.push(line)
        if (this.returnEachLine) close()
      } else close()
      // Moved on only after the line is handled, so close() at a heading still uses the metadata
      // of the text before it.
      metadata = active
    }
    close()
    return items
  }

  /** A heading that stands alone goes with what lies below it. */
  private joinItems(items: readonly Item[]): Item[] {
    const chunks: Item[] = []
    for (const { text, metadata } of items) {
      const last = chunks.at(-1)
      const isSame = last && JSON.stringify(last.metadata) === JSON.stringify(metadata)
      const lastLine = last?.text.split('\n').at(-1)?.trim() ?? ''
      const isDeeper = last && Object.keys(metadata).length > Object.keys(last.metadata).length
      // The second case needs headings kept in the text. "# A" followed by "## B" is joined since
      // B has more metadata, and the chunk takes on B's metadata, which lets the text under B join
      // as well.
      if (last && (isSame || (isDeeper && this.headers.some(([marker]) => lastLine.startsWith(marker))))) {
        last.text += `  \n${text}`
        last.metadata = metadata
      } else chunks.push({ text, metadata })
    }
    return chunks
  }
}

interface Section {
  title: string
  content: string
  /** 0 before the first heading. */
  depth: number
  length: number
}

/** Keeps sections whole, and puts small ones together with the one before. */
export class SemanticMarkdownTransformer {
  /**
   * Private because the tokenizer has to be loaded first; load() does that.
   */
  private constructor(
    private readonly tokenizer: Tokenizer,
    private readonly joinThreshold: number,
    private readonly stripWhitespace: boolean,
  ) {}

  static async load(options: OptionsOf<'semantic-markdown'>): Promise<SemanticMarkdownTransformer> {
    const { joinThreshold = 500, stripWhitespace = true } = options
    return new SemanticMarkdownTransformer(await loadTokenizer(options), joinThreshold, stripWhitespace)
  }

  transformDocuments(documents: readonly Document[]): Document[] {
    return documents.flatMap(({ text, metadata }) =>
      this.splitText(text).map(chunk => {
        // Counted on the finished chunk, headings included.
        const tokenCount = this.countTokens(chunk)
        return new Document({ text: chunk, metadata: { ...metadata, tokenCount } })
      }),
    )
  }

  splitText(text: string): string[] {
    if (!text.trim()) return []
    const sections = this.readSections(text)
    // Deepest first, so that subsections are gathered before their parents are compared. The 0
    // covers an empty list.
    for (let depth = Math.max(0, ...sections.map(({ depth }) => depth)); depth > 0; depth--) {
      for (let index = 1; index < sections.length; index++) {
        const [before, section] = sections.slice(index - 1, index + 1)
        // Merges only into a section at the same level or above, never into a deeper one.
        if (!before || section?.depth !== depth || before.depth > depth) continue
        // With the default of 500, sections of 300 and 199 tokens are joined, 300 and 200 are not.
        if (before.length + section.length >= this.joinThreshold) continue
        before.content += `\n\n${textOf(section)}`
        // Counted anew, since the added heading and blank line have tokens too.
        before.length = this.countTokens(before.content)
        // Stepping back makes the loop compare the section that moved up with the same one before
        // it.
        sections.splice(index--, 1)
      }
    }
    return sections.map(textOf)
  }

  private readSections(text: string): Section[] {
    const sections: Section[] = []
    let open = { title: '', depth: 0, lines: [] as string[] }
    let isInCode = false
    const close = () => {
      const { title, depth, lines } = open
      const content = lines.join('\n').trim()
      // A heading without text is kept; blank text before the first heading is not. The length
      // leaves out the section's own title.
      if (content || (title && depth)) sections.push({ title, depth, content, length: this.countTokens(content) })
    }
    for (const line of text.split('\n')) {
      // Toggles at each line that begins with a fence, so a "# comment" in code opens no section.
      if (/^(```|~~~)/.test(line)) isInCode = !isInCode
      const [, marker, title = ''] = (!isInCode && /^(#+)\s+(.+)$/.exec(line)) || []
      if (marker) {
        close()
        open = { title, depth: marker.length, lines: [] }
      } else open.lines.push(line)
    }
    close()
    return sections
  }

  private countTokens(text: string): number {
    return this.tokenizer.encode(this.stripWhitespace ? text.trim() : text).length
  }
}

/**
 * Rebuilds the heading from its depth: "Two" at depth 2 becomes "## Two" above the content.
 */
const textOf = ({ title, depth, content }: Section) => (title ? `${'#'.repeat(depth)} ${title}\n${content}` : content)
const toItem = (text: string, metadata: Metadata): Item[] => (text ? [{ text, metadata }] : [])
