// For models that can't call tools: the program searches before they are asked, and gives them what it has found.
import type { ModelObject } from '../../../shared/models/providers/model-object'
import { createMessage, type Message, type MessageToolCallPart } from '../../../shared/session/message'
import type { SearchResultItem } from '../../../shared/session/model-call-result'
import { languageNameMap } from '../../../shared/settings/languages'
import type { ModelSelection } from '../../../shared/settings/settings'
import {
  answerWithKnowledgeBaseResults,
  answerWithSearchResults,
  constructCombinedSearchAction,
  constructKnowledgeBaseSearchAction,
  constructSearchAction,
} from '../../core/agent-texts/search-prompts'
import { getMessageText } from '../../core/session/message-text'
import { asUserMessage, sequenceMessages } from '../../core/session/sequence-messages'
import { createModel } from '../../models/dependencies/create-model'
import { convertToModelMessages } from '../../models/messages/model-messages'
import { rendererApplication } from '../../platform/application'
import { getLogger } from '../../platform/logging/logger'
import { webSearchExecutor } from './web-search'

const log = getLogger('search-before-reply')

export interface KnowledgeBaseHit {
  filename: string
  sectionPath?: string
  text: string
}

/**
 * What is needed to decide on a search, run it and rewrite the messages. The model is the one that
 * will write the reply; it also decides on the search unless another was chosen for that in the
 * settings.
 */
export interface LegacySearchRequest {
  sessionId: string
  model: ModelObject
  /** The last one is what the user asks. */
  promptMsgs: Message[]
  webBrowsing: boolean
  /** Looks a query up in the knowledge base that was chosen for the chat. */
  searchKnowledgeBase?(query: string): Promise<KnowledgeBaseHit[]>
  /**
   * Passed to the models that are asked and to the web search. searchKnowledgeBase gets only the
   * query.
   */
  signal: AbortSignal
}

export interface LegacySearch {
  /**
   * The very array of the request where nothing was changed, otherwise a new one.
   */
  promptMsgs: Message[]
  /** Shows people in the reply what was searched. */
  fallbackToolCallPart?: MessageToolCallPart
}

/** Changes nothing where the model can search by itself, finds no search useful, or nothing was found. */
export async function applyLegacyToolFallback(request: LegacySearchRequest): Promise<LegacySearch> {
  const { model, promptMsgs, signal } = request
  // The two abilities are checked apart: a model that can call the web tool but not the one for
  // knowledge bases still gets the latter searched here. With neither left to do, no model is
  // asked.
  const searchKnowledgeBase = model.isSupportToolUse('knowledge-base') ? undefined : request.searchKnowledgeBase
  const webBrowsing = request.webBrowsing && !model.isSupportToolUse('web-browsing')
  if (!searchKnowledgeBase && !webBrowsing) return { promptMsgs }

  const { action, query } = await decide(request, Boolean(searchKnowledgeBase), webBrowsing)
  if (!query) return { promptMsgs }
  // The name of the action depends on what was offered. With both sources the prompt is the
  // combined one, and the answer must be search_knowledge_base or search_web; with a single source
  // it is plain search. An action that doesn't fit, such as search when both were offered, leads
  // to no search at all.
  if (searchKnowledgeBase && action === (webBrowsing ? 'search_knowledge_base' : 'search')) {
    const searchResults = await searchKnowledgeBase(query)
    return answerFrom(promptMsgs, 'query_knowledge_base', { query, searchResults }, KNOWLEDGE_BASE)
  }
  if (webBrowsing && action === (searchKnowledgeBase ? 'search_web' : 'search'))
    return answerFrom(promptMsgs, 'web_search', await webSearchExecutor({ query }, signal), WEB)
  return { promptMsgs }
}

/**
 * Read from what a model wrote, so action may be of any type and is only compared with the known
 * names.
 */
interface SearchAction {
  action?: unknown
  query?: string
}

/** Asks a model whether a search would help, and for what. */
async function decide(request: LegacySearchRequest, hasKnowledgeBase: boolean, hasWeb: boolean): Promise<SearchAction> {
  const settings = rendererApplication.settings.getSettings()
  const language = languageNameMap[settings.language]
  const prompt = !hasWeb
    ? constructKnowledgeBaseSearchAction(language)
    : hasKnowledgeBase
      ? constructCombinedSearchAction(language, true)
      : constructSearchAction(language)
  const { searchTermConstructionModel: chosen } = settings
  // An empty reply counts as none. The model of the chat is therefore asked both when the chosen
  // one fails and when it answers without text.
  const reply = (chosen && (await askChosen(chosen, prompt, request))) || (await ask(request.model, prompt, request))
  // The first span that parses decides, even if it holds no query. In 'I {think} so: {"action":
  // "search", "query": "tide"}' the span {think} fails to parse and is logged, then the second one
  // is used.
  for (const [span] of reply.matchAll(JSON_OBJECT)) {
    try {
      const { action, query } = JSON.parse(span)
      // A query that isn't a string becomes undefined, which the caller takes as a wish not to
      // search.
      return { action, query: typeof query === 'string' ? query : undefined }
    } catch (error) {
      log.warn('Failed to parse JSON string:', span, error)
    }
  }
  return {}
}

/** Empty where the model that people have chosen for this can't answer: then that of the chat is asked. */
async function askChosen({ provider, model }: ModelSelection, prompt: string, request: LegacySearchRequest) {
  try {
    return await ask(await createModel({ provider, modelId: model }), prompt, request)
  } catch (error) {
    // When the user has cancelled, the error must go on up. Otherwise it would pass for a failure
    // of the chosen model, and the model of the chat would be asked for nothing.
    request.signal.throwIfAborted()
    log.warn('The model that was chosen for search terms gave none:', error)
    return ''
  }
}

async function ask(model: ModelObject, prompt: string, { promptMsgs, sessionId, signal }: LegacySearchRequest) {
  const asked = [createMessage('system', prompt), ...promptMsgs]
  // The instruction goes in as a system message, so a model that doesn't take those gets the whole
  // conversation converted, with earlier system messages included.
  const accepted = model.isSupportSystemMessage() ? asked : asked.map(asUserMessage)
  const messages = await convertToModelMessages(sequenceMessages(accepted), {
    modelSupportVision: model.isSupportVision(),
  })
  const { contentParts } = await model.chat(messages, { sessionId, signal })
  return contentParts.find(part => part.type === 'text')?.text ?? ''
}

/** An object that holds others up to two levels deep; the model may write around it. */
const JSON_OBJECT = /\{(?:[^{}]|\{(?:[^{}]|\{[^{}]*\})*\})*\}/g

/**
 * What differs between the two kinds of search: the system message that explains the results, and
 * the block of text for one result. Numbers start at 1.
 */
interface Source<Result> {
  instructions(): string
  describe(result: Result, number: number): string
}

const WEB: Source<SearchResultItem> = {
  instructions: answerWithSearchResults,
  describe: ({ title, link, snippet }, number) =>
    `[webpage ${number} begin]\nTitle: ${title}\nURL: ${link}\nContent: ${snippet}\n[webpage ${number} end]`,
}

const KNOWLEDGE_BASE: Source<KnowledgeBaseHit> = {
  instructions: answerWithKnowledgeBaseResults,
  describe: ({ filename, sectionPath, text }, number) =>
    `[document ${number} begin]\nFile: ${filename}\n${sectionPath ? `Section: ${sectionPath}\n` : ''}Content: ${text}\n[document ${number} end]`,
}

function answerFrom<Result>(
  promptMsgs: Message[],
  toolName: string,
  found: { query: string; searchResults: Result[] },
  source: Source<Result>,
): LegacySearch {
  // Without results the messages stay as they were, and no tool call is shown in the reply.
  if (found.searchResults.length === 0) return { promptMsgs }
  const question = promptMsgs.at(-1)
  const results = found.searchResults.map((result, index) => source.describe(result, index + 1)).join('\n')
  // The results and the question become one user message that takes the place of the last one. The
  // instructions go in front of all the others, so the order is instructions, earlier messages,
  // results with question.
  const asked = `${results}\nUser Message:\n${question ? getMessageText(question) : ''}`
  return {
    promptMsgs: sequenceMessages([
      createMessage('system', source.instructions()),
      ...promptMsgs.slice(0, -1),
      createMessage('user', asked),
    ]),
    fallbackToolCallPart: {
      type: 'tool-call',
      state: 'result',
      toolCallId: `${toolName}_${crypto.randomUUID()}`,
      toolName,
      args: { query: found.query },
      result: found,
    },
  }
}
