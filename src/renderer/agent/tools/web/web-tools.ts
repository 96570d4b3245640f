/*
 * Gives a model web search and, if the chosen search provider can do it, the reading of single
 * pages. Search is the same for every chat, while the page reader is built for one chat, because
 * whether an address needs approval depends on that chat. Both tools return structured data from
 * `execute` and have a formatter that turns it into text for the model. A page is cut between
 * these two steps, and its full length is kept so that the text can tell how much is left out.
 */
import { cutText } from '../../../../shared/cut-text'
import { ParlaneAIAPIError } from '../../../../shared/errors/hosted-service-errors'
import { asRecord, numberField, stringField } from '../../../../shared/records'
import { PROVIDERS_WITH_PARSE_LINK } from '../../../core/settings/web-search-setup'
import { translate } from '../../../locales/translate'
import type { WebPage } from '../../search/search-services'
import { getSearchProviders, getWebSearchSettings, webSearchExecutor } from '../../search/web-search'
import { findReadableAddress } from '../approval/given-addresses'
import { requestActionApproval } from '../approval/request-approval'
import { formatArrayOutput, toTextModelOutput } from '../output/model-output'
import type { ToolCallContext, ToolGroup } from '../tool-group'
import { toolInput } from '../tool-input'

const DEFAULT_PARSE_LINK_MAX_CHARS = 12_000
/**
 * Used twice: in the input schema as a hint to the model, and in `cutPage`, which enforces it even
 * if the model ignores the schema.
 */
const PARSE_LINK_RANGE = { minimum: 500, maximum: 50_000 }

/** A page can only be read where the chosen search service does that. */
export function buildWebTools(chat: ReadingChat): ToolGroup {
  // Read once, when the tools are built. After a change of provider the list of tools stays as it
  // is until they are built again.
  const canReadPages = PROVIDERS_WITH_PARSE_LINK.has(getWebSearchSettings().provider)
  return canReadPages
    ? { tools: { web_search: webSearchTool, parse_link: buildParseLinkTool(chat) }, description: SEARCH + PARSE_LINK }
    : { tools: { web_search: webSearchTool }, description: SEARCH }
}

/**
 * The tools and their descriptions must match, so the text about `parse_link` is a separate piece,
 * added just when that tool exists.
 */
const SEARCH = `
Use web_search to search the web when doing so would genuinely improve your answer.

## web_search
Search the web when the question benefits from fresh, real-time, or source-specific information — e.g. current events, recent releases, live data, or facts you aren't confident about. For questions you can already answer well from your own knowledge, answer directly. Use short, concise queries (English preferred).
`

const PARSE_LINK = `
## parse_link
Extract readable content from a specific URL — typically one the user shared or that a prior search returned.
`

const webSearchTool = {
  description:
    'Search the web for information. Use it when fresh, real-time or source-specific data would improve the answer: current events, recent releases, live data, facts that you are unsure about. Answer directly what you can answer confidently from your own knowledge. Use short, concise queries, English preferred.',
  inputSchema: toolInput<{ query: string }>({ query: { type: 'string', description: 'the search query' } }, ['query']),
  execute: ({ query }: { query: string }, { abortSignal }: ToolCallContext) =>
    webSearchExecutor({ query }, abortSignal),
  toModelOutput: toTextModelOutput(formatWebSearchOutput),
}

/**
 * Has to remain a function declaration: `webSearchTool` uses it further up while the module loads,
 * where a `const` would not be ready.
 */
function formatWebSearchOutput(output: unknown): string {
  const record = asRecord(output)
  // Output of another form is passed on as JSON. `JSON.stringify(undefined)` gives undefined, not
  // a string, hence the second fallback.
  if (!record || !('searchResults' in record)) return JSON.stringify(output) ?? String(output)
  // A `searchResults` that isn't an array counts as no results.
  const results = Array.isArray(record.searchResults) ? record.searchResults : []
  if (results.length === 0) return 'No search results found.'
  return formatArrayOutput(results, (result, index) => {
    // A missing or empty link or snippet loses its whole line through the filter below. The title
    // line stays even when it is empty.
    const [link, snippet] = [stringField(result, 'link'), stringField(result, 'snippet')]
    return [
      `Result ${index + 1}`,
      `Title: ${stringField(result, 'title') ?? ''}`,
      link && `URL: ${link}`,
      snippet && `Snippet:\n${snippet}`,
    ]
      .filter(Boolean)
      .join('\n')
  })
}

interface ParseLinkInput {
  url: string
  maxLength?: number
}

interface ReadingChat {
  sessionId: string
  /** Nobody is asked about its commands, and these reach every address anyway. */
  hasFreeCommands: boolean
}

const buildParseLinkTool = ({ sessionId, hasFreeCommands }: ReadingChat) => ({
  description:
    'Parses the readable content of a web page. Use this when you need detailed information from a specific URL — typically one the user shared or that was returned by a prior search.',
  inputSchema: toolInput<ParseLinkInput>(
    {
      url: {
        type: 'string',
        format: 'uri',
        description: 'The URL to parse. Always include the scheme, as in https://example.com/article',
      },
      maxLength: {
        type: 'integer',
        ...PARSE_LINK_RANGE,
        description: 'Optional maximum number of characters to return from the parsed content.',
      },
    },
    ['url'],
  ),
  async execute({ url, maxLength = DEFAULT_PARSE_LINK_MAX_CHARS }: ParseLinkInput, context: ToolCallContext) {
    // With free commands the address is taken as given. Otherwise `findReadableAddress` decides,
    // and undefined means that approval has to be requested. The preview shows the address just as
    // the model wrote it.
    const known = hasFreeCommands ? url : await findReadableAddress(sessionId, url)
    if (known === undefined)
      requestActionApproval(context, { action: 'page.read', title: translate('Parse Link'), preview: url })
    // Takes the first provider that can parse links. The check that follows is still needed,
    // because the settings may have changed since the tools were built.
    const reader = getSearchProviders().find(({ parseLink }) => parseLink)
    if (!reader?.parseLink) {
      const message = `parse_link is not supported by the configured search provider "${getWebSearchSettings().provider}"`
      throw ParlaneAIAPIError.fromCodeName(message, 'parse_link_not_supported')
    }
    // Reads the address that `findReadableAddress` returned, if there is one, and the model's own
    // otherwise.
    return cutPage(await reader.parseLink(known ?? url, context.abortSignal), maxLength)
  },
  toModelOutput: toTextModelOutput(formatParseLinkOutput),
})

function cutPage({ url, title, content }: WebPage, maxLength: number) {
  // A request for 100 characters becomes 500, and one for 90,000 becomes 50,000.
  const limit = Math.min(Math.max(maxLength, PARSE_LINK_RANGE.minimum), PARSE_LINK_RANGE.maximum)
  const text = content.trim()
  // Lengths are those of the trimmed text, so blank edges don't count as content left out. With
  // the default limit, 20,000 characters are marked as truncated and exactly 12,000 are not.
  return { url, title, content: cutText(text, limit), originalLength: text.length, truncated: text.length > limit }
}

function formatParseLinkOutput(output: unknown): string {
  const page = asRecord(output)
  const error = stringField(page, 'error')
  if (error !== undefined) return `Error: ${error}`
  const [title, url, content = ''] = ['title', 'url', 'content'].map(name => stringField(page, name))
  // Empty parts are left out, so a page without text gets no "Content:" line.
  const header = [title && `Title: ${title}`, url && `URL: ${url}`, content && 'Content:'].filter(Boolean).join('\n')
  const length = numberField(page, 'originalLength')
  // Counts the text that is really there, not the limit, as the cut may have come out shorter.
  // Without the original length the note is dropped, since it would have no total to name.
  const cut =
    page?.truncated === true && length !== undefined
      ? `\n\n[Content truncated. Showing ${content.length} of ${length} characters.]`
      : ''
  return `${header && `${header}\n`}${content}${cut}`
}
