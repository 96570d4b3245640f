// Have a language model say what a chunk is about, and note that in its metadata.
import type { LanguageModelV4 } from '@ai-sdk/provider'
import { groupBy } from 'es-toolkit'
import { getLogger } from '../../../logging/logger'
import { type BaseNode, type Metadata, TextNode } from './document'
import {
  defaultKeywordExtractPrompt,
  defaultQuestionExtractPrompt,
  defaultSummaryPrompt,
  defaultTitleCombinePromptTemplate,
  defaultTitleExtractorPromptTemplate,
  PromptTemplate,
} from './prompt-template'

/**
 * Without a model the extractor falls back on the shared default one.
 */
interface ModelOption {
  llm?: LanguageModelV4
}

export interface TitleOptions extends ModelOption {
  nodeTemplate?: string
  combineTemplate?: string
}
export interface SummaryOptions extends ModelOption {
  /**
   * Whose summaries a node receives: its own, or those of its neighbours. Other words are ignored
   * as long as one known word is there.
   */
  summaries?: string[]
  promptTemplate?: string
}
export interface QuestionOptions extends ModelOption {
  questions?: number
  promptTemplate?: string
}
export interface KeywordOptions extends ModelOption {
  keywords?: number
  promptTemplate?: string
}

const log = getLogger('retrieval')

/**
 * Subclasses only turn nodes into records; writing these into the nodes and talking to the model
 * happens here.
 */
export abstract class BaseExtractor {
  constructor(private readonly llm: LanguageModelV4 | undefined) {}

  /** One record for each node. */
  abstract extract(nodes: readonly BaseNode[]): Promise<Metadata[]>

  /**
   * Changes the nodes in place and returns the same array. Records are matched to nodes by index,
   * so extract() must keep order and length. A found value replaces an older one of the same name,
   * and if extract() rejects, no node has been touched. Since a node's content can include its
   * metadata, what one extractor notes may reach the prompt of the next.
   */
  async processNodes<Node extends BaseNode>(nodes: readonly Node[]): Promise<readonly Node[]> {
    const found = await this.extract(nodes)
    for (const [index, node] of nodes.entries()) node.metadata = { ...node.metadata, ...found[index] }
    return nodes
  }

  protected async ask(prompt: string): Promise<string> {
    // Chosen at the first question and not in the constructor, so an extractor can be built
    // without loading the default model.
    const model = this.llm ?? (await getDefaultModel())
    const { content } = await model.doGenerate({
      prompt: [{ role: 'user', content: [{ type: 'text', text: prompt }] }],
    })
    // Parts that are not text, such as reasoning, add nothing to the answer.
    return content.map(part => (part.type === 'text' ? part.text : '')).join('')
  }
}

/**
 * Works in two rounds: a candidate title for each chunk, then one title made from the candidates
 * of a document.
 */
export class TitleExtractor extends BaseExtractor {
  private readonly nodeTemplate: PromptTemplate
  private readonly combineTemplate: PromptTemplate

  constructor({ llm, nodeTemplate, combineTemplate }: TitleOptions = {}) {
    super(llm)
    this.nodeTemplate = replaceText(defaultTitleExtractorPromptTemplate, nodeTemplate)
    this.combineTemplate = replaceText(defaultTitleCombinePromptTemplate, combineTemplate)
  }

  /** The chunks of one document share their title. */
  async extract(nodes: readonly BaseNode[]): Promise<Metadata[]> {
    // A node without a source counts as a document of its own, under its own id.
    const sourceOf = (node: BaseNode) => node.sourceNode?.nodeId ?? node.id_
    const titles = new Map<string, string>()
    // Documents are handled one after another, the chunks within one at the same time. Nodes
    // without content are left out, so they cost no question.
    for (const [source, group] of Object.entries(groupBy(nodes.filter(contentOf), sourceOf))) {
      const candidates = group.map(async node => {
        return (await this.ask(this.nodeTemplate.format({ context: contentOf(node) }))).trim()
      })
      // Promise.all keeps the order of the chunks, whichever answer arrives first.
      const context = (await Promise.all(candidates)).join(', ')
      titles.set(source, (await this.ask(this.combineTemplate.format({ context }))).trim())
    }
    // Goes over the full list again, so that nodes left out above still get a record, with an
    // empty title, and the indexes match.
    return nodes.map(node => ({ documentTitle: (contentOf(node) && titles.get(sourceOf(node))) || '' }))
  }
}

export class SummaryExtractor extends BaseExtractor {
  private readonly summaries: readonly string[]
  private readonly promptTemplate: PromptTemplate

  constructor({ llm, summaries = ['self'], promptTemplate }: SummaryOptions = {}) {
    super(llm)
    // An empty list is refused too, as it contains no known word.
    if (!summaries.some(summary => ['self', 'prev', 'next'].includes(summary))) {
      throw new Error("Summaries must be one of 'self', 'prev', 'next'")
    }
    this.summaries = summaries
    this.promptTemplate = replaceText(defaultSummaryPrompt, promptTemplate)
  }

  async extract(nodes: readonly BaseNode[]): Promise<Metadata[]> {
    // Checked before the first question, so a wrong node costs no model call.
    if (!nodes.every(node => node instanceof TextNode)) {
      throw new Error('Only `TextNode` is allowed for `Summary` extractor')
    }
    // Each node with content is summarised even if only "prev" or "next" is wanted, because its
    // neighbours need the text. One failed question rejects the whole extraction.
    const texts = await Promise.all(
      nodes.map(async node => {
        const context = contentOf(node)
        return context && withoutBreaks((await this.ask(this.promptTemplate.format({ context }))).trim())
      }),
    )
    return nodes.map((_, index) => {
      // At the ends there is no neighbour and the lookup gives undefined, which the filter below
      // removes. With "prev" and "next" on two nodes, the first gets only nextSectionSummary and
      // the second only prevSectionSummary.
      const found = [
        ['sectionSummary', this.summaries.includes('self') && texts[index]],
        ['prevSectionSummary', this.summaries.includes('prev') && texts[index - 1]],
        ['nextSectionSummary', this.summaries.includes('next') && texts[index + 1]],
      ]
      return Object.fromEntries(found.filter(([, text]) => text))
    })
  }
}

export class QuestionsAnsweredExtractor extends BaseExtractor {
  private readonly questions: number
  private readonly promptTemplate: PromptTemplate

  constructor({ llm, questions = 5, promptTemplate }: QuestionOptions = {}) {
    super(llm)
    if (questions < 1) throw new Error('Questions must be greater than 0')
    this.questions = questions
    this.promptTemplate = replaceText(defaultQuestionExtractPrompt, promptTemplate)
  }

  /**
   * Unlike keywords, a failed question here rejects for the whole list.
   */
  extract(nodes: readonly BaseNode[]): Promise<Metadata[]> {
    return Promise.all(
      nodes.map(async node => {
        const context = contentOf(node)
        // The number given here takes the place of the template's own default.
        const prompt = this.promptTemplate.format({ context, numQuestions: this.questions })
        // An empty context ends the expression early, so the model is not asked.
        return { questionsThisExcerptCanAnswer: context && withoutBreaks(await this.ask(prompt)).trim() }
      }),
    )
  }
}

export class KeywordExtractor extends BaseExtractor {
  private readonly keywords: number
  private readonly promptTemplate: PromptTemplate

  constructor({ llm, keywords = 5, promptTemplate }: KeywordOptions = {}) {
    super(llm)
    if (keywords < 1) throw new Error('Keywords must be greater than 0')
    this.keywords = keywords
    this.promptTemplate = replaceText(defaultKeywordExtractPrompt, promptTemplate)
  }

  /** Nobody misses a keyword so much that the rest should fail with it. */
  extract(nodes: readonly BaseNode[]): Promise<Metadata[]> {
    return Promise.all(
      nodes.map(async node => {
        const context = contentOf(node)
        const prompt = this.promptTemplate.format({ context, maxKeywords: this.keywords })
        try {
          // The await has to be inside the try: a promise returned as it is would reject past the
          // catch.
          return { excerptKeywords: context && (await this.ask(prompt)).trim() }
        } catch (error) {
          log.warn('Keyword extraction failed:', error)
          // An empty record keeps the list as long as the nodes, which processNodes() relies on.
          return { excerptKeywords: '' }
        }
      }),
    )
  }
}

/**
 * Holds the promise and not the model, so extractors that ask at the same time share one import.
 */
let defaultModel: Promise<LanguageModelV4> | undefined

/** Takes its key from the environment. */
function getDefaultModel(): Promise<LanguageModelV4> {
  // Imported only when needed: whoever passes a model never loads this package.
  defaultModel ??= import('@ai-sdk/openai').then(({ openai }) => openai.chat('gpt-4o'))
  return defaultModel
}

/**
 * Swaps the wording but keeps the variables and default values. It builds a new template, so the
 * shared defaults stay unchanged; an empty string counts as a wording, only undefined does not.
 */
const replaceText = ({ template, templateVars, options }: PromptTemplate, text = template) =>
  new PromptTemplate({ template: text, templateVars, options })

/** "" for a node that has nothing to read. */
const contentOf = (node: BaseNode) => (node instanceof TextNode ? node.getContent() : '')
/**
 * Puts nothing in place of a break: "a\nb" becomes "ab".
 */
const withoutBreaks = (text: string) => text.replace(/\r\n|\n|\r/g, '')
