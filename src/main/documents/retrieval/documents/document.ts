// What chunking works on: texts with what is known about them, and with links to each other.
import { createHash, randomUUID } from 'node:crypto'

export type Metadata = Record<string, unknown>

/**
 * A link holds the id and metadata of the other node, not the node itself.
 */
export interface RelatedNodeInfo {
  nodeId: string
  nodeType: 'TEXT' | 'DOCUMENT'
  metadata: Metadata
}

/**
 * The types allow one link or a list for each kind. The getters of BaseNode are stricter: CHILD
 * must be a list, and the others must not be.
 */
export interface Relationships {
  SOURCE?: RelatedNodeInfo | RelatedNodeInfo[]
  PREVIOUS?: RelatedNodeInfo | RelatedNodeInfo[]
  NEXT?: RelatedNodeInfo | RelatedNodeInfo[]
  PARENT?: RelatedNodeInfo | RelatedNodeInfo[]
  CHILD?: RelatedNodeInfo | RelatedNodeInfo[]
}

export interface NodeFields {
  id_?: string
  metadata?: Metadata
  relationships?: Relationships
}

export interface TextNodeFields extends NodeFields {
  text?: string
  startCharIdx?: number
  endCharIdx?: number
  metadataSeparator?: string
}

export abstract class BaseNode {
  readonly id_: string
  metadata: Metadata
  readonly relationships: Relationships
  /**
   * Empty means not computed yet.
   */
  private knownHash = ''

  /**
   * A node without an id gets a random one. Metadata and relationships are kept by reference, so
   * nodes made with the same metadata object see each other's changes.
   */
  constructor({ id_ = randomUUID(), metadata = {}, relationships = {} }: NodeFields = {}) {
    this.id_ = id_
    this.metadata = metadata
    this.relationships = relationships
  }

  abstract readonly type: 'TEXT' | 'DOCUMENT'
  abstract generateHash(): string

  /** Of the content at the first look; later changes don't touch it. */
  get hash(): string {
    this.knownHash ||= this.generateHash()
    return this.knownHash
  }

  set hash(hash: string) {
    // Takes the place of the computed value; an empty string makes the next look compute it again.
    this.knownHash = hash
  }

  get sourceNode(): RelatedNodeInfo | undefined {
    return this.single('SOURCE', 'Source')
  }

  get prevNode(): RelatedNodeInfo | undefined {
    return this.single('PREVIOUS', 'Previous')
  }

  get nextNode(): RelatedNodeInfo | undefined {
    return this.single('NEXT', 'Next')
  }

  get parentNode(): RelatedNodeInfo | undefined {
    return this.single('PARENT', 'Parent')
  }

  /**
   * Unlike the single links, which are undefined when absent, missing children throw.
   */
  get childNodes(): RelatedNodeInfo[] {
    const { CHILD } = this.relationships
    if (!Array.isArray(CHILD)) throw new Error('Child object must be a an array of RelatedNodeInfo objects')
    return CHILD
  }

  /**
   * The name serves the error message alone; the kind picks the link.
   */
  private single(kind: keyof Relationships, name: string): RelatedNodeInfo | undefined {
    const related = this.relationships[kind]
    if (Array.isArray(related)) throw new Error(`${name} object must be a single RelatedNodeInfo object`)
    return related
  }
}

export class TextNode extends BaseNode {
  text: string
  readonly startCharIdx?: number
  readonly endCharIdx?: number
  readonly metadataSeparator: string

  constructor({ text = '', startCharIdx, endCharIdx, metadataSeparator = '\n', ...fields }: TextNodeFields = {}) {
    super(fields)
    this.text = text
    this.startCharIdx = startCharIdx || undefined
    this.endCharIdx = endCharIdx || undefined
    this.metadataSeparator = metadataSeparator
  }

  /**
   * A getter, so that Document can override it and the inherited methods see the new value.
   */
  get type(): 'TEXT' | 'DOCUMENT' {
    return 'TEXT'
  }

  getText(): string {
    return this.text
  }

  /** One line for each entry, by name. */
  getMetadataStr(): string {
    // Sorted, so that the order in which entries were added changes neither the content nor the
    // hash: { b: 1, a: 2 } gives 'a: 2' and then 'b: 1'.
    const names = Object.keys(this.metadata).sort()
    return names.map(name => `${name}: ${this.metadata[name]}`).join(this.metadataSeparator)
  }

  /** What a model reads: the metadata above the text. */
  getContent(): string {
    // The outer trim removes the blank lines that would otherwise stand above a text without
    // metadata.
    return `${this.getMetadataStr().trim()}\n\n${this.text}`.trim()
  }

  getNodeInfo(): { start?: number; end?: number } {
    return { start: this.startCharIdx, end: this.endCharIdx }
  }

  generateHash(): string {
    // Covers the type, the positions, the metadata and the text, but not the id or the links. Two
    // nodes with equal content therefore share a hash, while a TextNode and a Document differ by
    // their type.
    return createHash('sha256')
      .update(`type=${this.type}`)
      .update(`startCharIdx=${this.startCharIdx} endCharIdx=${this.endCharIdx}`)
      .update(this.getContent())
      .digest('base64')
  }
}

/** A whole document, or one chunk of it. */
export class Document extends TextNode {
  override get type() {
    return 'DOCUMENT' as const
  }
}
