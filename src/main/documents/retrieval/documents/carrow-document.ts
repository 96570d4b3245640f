/*
 * Turns documents into chunks and can let a language model add to their metadata. A call of chunk
 * checks the options against the schema of the strategy, builds the splitter for it, replaces the
 * held chunks with the result and then runs the extractors if they were asked for. The held list
 * is the one shared state: every step reads it and puts a new one in its place, so a second call
 * cuts the chunks of the first. Splitters with heavier needs are imported when their strategy is
 * used.
 */
import { getLogger } from '../../../logging/logger'
import {
  CharacterTransformer,
  LatexTransformer,
  MarkdownTransformer,
  RecursiveCharacterTransformer,
} from './character-transformers'
import { type ChunkStrategy, type OptionsOf, validationSchemas } from './chunk-options'
import { Document, type Metadata } from './document'
import type { KeywordOptions, QuestionOptions, SummaryOptions, TitleOptions } from './extractors'

/**
 * Apart from 'text', each kind is also the name of a strategy, which defaultStrategy relies on.
 */
type DocumentKind = 'text' | 'html' | 'markdown' | 'json' | 'latex'

/** One flat record: the strategy, what it can be told, and what a language model is to say about each chunk. */
export type ChunkOptions = { extract?: ExtractRequest | false } & {
  /**
   * Builds one record type per strategy and joins them into a union, so the value of `strategy`
   * decides which other fields fit.
   */
  [Strategy in ChunkStrategy]: { strategy: Strategy } & OptionsOf<Strategy>
}[ChunkStrategy]

/**
 * An entry that is left out is not asked about. With true the extractor gets no options and falls
 * back on its own.
 */
export interface ExtractRequest {
  title?: TitleOptions | boolean
  summary?: SummaryOptions | boolean
  questions?: QuestionOptions | boolean
  keywords?: KeywordOptions | boolean
}

/**
 * Cutting is synchronous. Whatever must be awaited, such as an import, has to happen while the
 * splitter is made.
 */
interface Splitter {
  transformDocuments(documents: readonly Document[]): Document[]
}

/**
 * Has an entry for every key of validationSchemas, so a strategy added there does not compile
 * until it has a splitter here.
 */
type Splitters = { [Strategy in ChunkStrategy]: (options: OptionsOf<Strategy>) => Splitter | Promise<Splitter> }

/** Most texts are only cut by their length. What the others need is loaded when it is asked for. */
const splitters: Splitters = {
  // A language brings its own separators, which replace any that the caller gave.
  recursive: ({ language, ...options }) =>
    language
      ? RecursiveCharacterTransformer.fromLanguage(language, options)
      : new RecursiveCharacterTransformer(options),
  character: options => new CharacterTransformer(options),
  latex: options => new LatexTransformer(options),
  async token(options) {
    const { TokenTransformer } = await import('./token-transformer')
    return TokenTransformer.load(options)
  },
  async sentence(options) {
    const { SentenceTransformer } = await import('./sentence-transformer')
    return new SentenceTransformer(options)
  },
  // Without headers the text is cut by size at Markdown's own marks. An empty list still counts as
  // given.
  async markdown({ headers, ...options }) {
    if (!headers) return new MarkdownTransformer(options)
    const { MarkdownHeaderTransformer } = await import('./markdown-transformers')
    return new MarkdownHeaderTransformer(headers, options)
  },
  async 'semantic-markdown'(options) {
    const { SemanticMarkdownTransformer } = await import('./markdown-transformers')
    return SemanticMarkdownTransformer.load(options)
  },
  // Headers win when both lists are filled. With neither there is nothing to cut at, so this
  // strategy can't run on its defaults.
  async html({ headers = [], sections = [], ...options }) {
    const { HTMLHeaderTransformer, HTMLSectionTransformer } = await import('./html-transformers')
    if (headers.length) return new HTMLHeaderTransformer(headers, options)
    if (sections.length) return new HTMLSectionTransformer(sections)
    throw new Error('HTML chunking requires either headers or sections to be specified')
  },
  // The schema leaves maxSize optional, so it is demanded here. Through chunk, the older `size` is
  // enough, because it has been copied to maxSize by then.
  async json(options) {
    if (!options.maxSize) throw new Error('JSON chunking requires maxSize to be specified')
    const { RecursiveJsonTransformer } = await import('./json-transformer')
    return new RecursiveJsonTransformer(options)
  },
}

const log = getLogger('retrieval')

/** A text on its way to chunks that can be found by their meaning. */
export class CarrowDocument {
  private chunks: Document[]

  constructor(
    documents: readonly { text: string; metadata?: Metadata }[],
    private readonly type: DocumentKind,
  ) {
    // The metadata object is kept, not copied, so the caller's object and the chunk's are the same
    // one.
    this.chunks = documents.map(document => new Document(document))
  }

  static fromText = (text: string, metadata?: Metadata) => new CarrowDocument([{ text, metadata }], 'text')
  static fromHTML = (text: string, metadata?: Metadata) => new CarrowDocument([{ text, metadata }], 'html')
  static fromMarkdown = (text: string, metadata?: Metadata) => new CarrowDocument([{ text, metadata }], 'markdown')
  static fromJSON = (text: string, metadata?: Metadata) => new CarrowDocument([{ text, metadata }], 'json')

  /**
   * For html and json the default strategy still needs options: chunk() without headers, sections
   * or maxSize throws for them.
   */
  defaultStrategy(): ChunkStrategy {
    return this.type === 'text' ? 'recursive' : this.type
  }

  /** Cuts each of the chunks that are there, at first the whole text. */
  async chunk({ strategy, extract, ...options }: Partial<ChunkOptions> = {}): Promise<Document[]> {
    const chosen = strategy || this.defaultStrategy()
    // Strategy and extract were taken out above because the strict schemas would refuse them as
    // unknown keys.
    validateChunkParams(chosen, options)
    // maxSize wins over `size`: { size: 500 } gives 500, and { size: 500, maxSize: 300 } gives
    // 300.
    await this.chunkBy(chosen, { ...options, maxSize: options.maxSize ?? options.size })
    if (extract) await this.extractMetadata(extract)
    return this.chunks
  }

  /**
   * Cuts without the checks of chunk and without translating `size`, so callers must pass valid
   * options with maxSize.
   */
  async chunkBy(strategy: ChunkStrategy, options: object = {}): Promise<void> {
    // Looks at own keys only, otherwise a name such as 'toString' would find an inherited
    // function.
    if (!Object.hasOwn(splitters, strategy)) throw new Error(`Unknown strategy: ${strategy}`)
    const create = splitters[strategy] as (options: object) => Splitter | Promise<Splitter>
    // Assigned last, so the old chunks stay if loading or cutting throws.
    this.chunks = (await create(options)).transformDocuments(this.chunks)
  }

  /** Asks a language model about each chunk, and notes its answers in the metadata. */
  async extractMetadata({ title, summary, questions, keywords }: ExtractRequest): Promise<CarrowDocument> {
    const { KeywordExtractor, QuestionsAnsweredExtractor, SummaryExtractor, TitleExtractor } = await import(
      './extractors'
    )
    const options = <Options>(request: Options | boolean) => (typeof request === 'boolean' ? undefined : request)
    const extractors = [
      summary !== undefined && new SummaryExtractor(options(summary)),
      questions !== undefined && new QuestionsAnsweredExtractor(options(questions)),
      keywords !== undefined && new KeywordExtractor(options(keywords)),
      title !== undefined && new TitleExtractor(options(title)),
    ]
    // Must come before the loop, since the extractors get whatever list is held then. Only titles
    // need the link to the source.
    if (title !== undefined) this.chunks = this.chunks.map(withSource)
    // One after the other on the same nodes. What processNodes returns is not used, so just what
    // it leaves on the nodes counts.
    for (const extractor of extractors) if (extractor) await extractor.processNodes(this.chunks)
    // Fresh documents carry on the text and the metadata, but not the source link, the id or a
    // hash that was already computed.
    this.chunks = this.chunks.map(({ text, metadata }) => new Document({ text, metadata }))
    return this
  }

  getDocs(): Document[] {
    return this.chunks
  }

  getText(): string[] {
    return this.chunks.map(({ text }) => text)
  }

  getMetadata(): Metadata[] {
    return this.chunks.map(({ metadata }) => metadata)
  }
}

/** Chunks of one document get one title. */
function withSource(chunk: Document): Document {
  // Three chunks whose docId is 7 all get a source with nodeId '7'. Without a docId the chunk is
  // returned untouched. Relationships are readonly, so a new document with the same id takes them.
  const { id_, text, metadata } = chunk
  if (!metadata.docId) return chunk
  const SOURCE = { nodeId: String(metadata.docId), nodeType: 'DOCUMENT' as const, metadata }
  return new Document({ id_, text, metadata, relationships: { SOURCE } })
}

/**
 * Throws on the first problem it can name and returns nothing; the options themselves stay as they
 * were.
 */
export function validateChunkParams(strategy: string, options: object): void {
  if (!Object.hasOwn(validationSchemas, strategy)) throw new Error(`Unknown chunking strategy: ${strategy}`)
  const { error } = validationSchemas[strategy as ChunkStrategy].safeParse(options)
  if (error) {
    // Unknown keys are named before any other problem: latex with headers reads "Invalid
    // parameters for latex strategy: 'headers' not supported".
    const unknown = error.issues.flatMap(issue => (issue.code === 'unrecognized_keys' ? issue.keys : []))
    const issues = error.issues.map(({ path, message }) => `${path.join('.') || 'parameter'}: ${message}`).join(', ')
    const problem = unknown.length ? `'${unknown.join(', ')}' not supported` : issues
    throw new Error(`Invalid parameters for ${strategy} strategy: ${problem}`)
  }
  // Reached by accepted options only, so a refused call leaves no warning.
  if ('size' in options) {
    log.warn(
      '[DEPRECATION] `size` is deprecated. Use `maxSize` instead. This will be removed in the next major version.',
    )
  }
}
