import { getLogger } from '../../logging/logger'
import {
  CharacterTransformer,
  LatexTransformer,
  MarkdownTransformer,
  RecursiveCharacterTransformer,
} from './character-transformers'
import { type ChunkStrategy, type OptionsOf, validationSchemas } from './chunk-options'
import { Document, type Metadata } from './document'

/** One flat record: the strategy, and what it can be told. */
export type ChunkOptions = {
  [Strategy in BuiltStrategy]: { strategy: Strategy } & OptionsOf<Strategy>
}[BuiltStrategy]

interface Splitter {
  transformDocuments(documents: readonly Document[]): Document[]
}

type BuiltStrategy = keyof typeof splitters
const splitters = {
  recursive: ({ language, ...options }: OptionsOf<'recursive'>): Splitter =>
    language
      ? RecursiveCharacterTransformer.fromLanguage(language, options)
      : new RecursiveCharacterTransformer(options),
  character: (options: OptionsOf<'character'>): Splitter => new CharacterTransformer(options),
  markdown: (options: OptionsOf<'markdown'>): Splitter => new MarkdownTransformer(options),
  latex: (options: OptionsOf<'latex'>): Splitter => new LatexTransformer(options),
}

const log = getLogger('retrieval')

/** A text on its way to chunks that can be found by their meaning. */
export class CarrowDocument {
  private chunks: Document[]

  constructor(documents: readonly { text: string; metadata?: Metadata }[]) {
    this.chunks = documents.map(document => new Document(document))
  }

  static fromText = (text: string, metadata?: Metadata) => new CarrowDocument([{ text, metadata }])

  /** Cuts each of the chunks that are there, at first the whole text. */
  chunk(options: ChunkOptions): Document[] {
    const { strategy, ...rest } = options
    validateChunkParams(strategy, rest)
    const size = rest.maxSize ?? rest.size
    this.chunks = splitters[strategy]({ ...rest, maxSize: size }).transformDocuments(this.chunks)
    return this.chunks
  }

  getDocs(): Document[] {
    return this.chunks
  }
}

export function validateChunkParams(strategy: string, options: object): void {
  if (!Object.hasOwn(validationSchemas, strategy)) throw new Error(`Unknown chunking strategy: ${strategy}`)
  const { error } = validationSchemas[strategy as ChunkStrategy].safeParse(options)
  if (error) {
    const unknown = error.issues.flatMap(issue => (issue.code === 'unrecognized_keys' ? issue.keys : []))
    const issues = error.issues.map(({ path, message }) => `${path.join('.') || 'parameter'}: ${message}`).join(', ')
    const problem = unknown.length ? `'${unknown.join(', ')}' not supported` : issues
    throw new Error(`Invalid parameters for ${strategy} strategy: ${problem}`)
  }
  if ('size' in options) {
    log.warn(
      '[DEPRECATION] `size` is deprecated. Use `maxSize` instead. This will be removed in the next major version.',
    )
  }
}
