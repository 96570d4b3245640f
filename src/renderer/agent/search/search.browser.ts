/*
 * Runs web search, page reading and the search before a reply with only the transport replaced, so
 * that the building of requests and the parsing of answers are tested too. The mocked
 * desktopDirectRequest records each request in service and returns what the current test has set
 * as answer. A test picks provider and answer with choose, then calls the executor, the tools or
 * applyLegacyToolFallback. Settings and recorded requests are renewed before each test, but
 * remembered search results are not, so a query that was used before may not reach the service.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { ModelObject } from '../../../shared/models/providers/model-object'
import { createMessage } from '../../../shared/session/message'
import { createDefaultSettings } from '../../../shared/settings/default-settings'
import type { Settings, WebSearchSettings } from '../../../shared/settings/settings'
import { currentModelFactory } from '../../models/dependencies/create-model'
import { setRendererApplication } from '../../platform/application'
import { platform } from '../../platform/desktop/platform'
import { buildWebTools } from '../tools/web/web-tools'
import { applyLegacyToolFallback } from './search-before-reply'
import { webSearchExecutor } from './web-search'

/**
 * The part of a request that the tests look at, as requestText hands it over.
 */
interface Asked {
  url: string
  method: string
  headers: Record<string, string>
  body?: string
  signal?: AbortSignal
}

/** What the services answer: a page, a record, or a status. */
const service = vi.hoisted(() => ({ answer: (_: Asked): unknown => '', asked: [] as Asked[] }))
// Vitest moves this call above the imports, which is why service has to come from vi.hoisted: an
// ordinary constant would not exist yet when the factory needs it.
vi.mock('../../models/request/desktop-direct-request', () => ({
  async desktopDirectRequest(_: unknown, request: Asked) {
    // Recorded before the answer is made, so an answer that reads service.asked.length sees 1 on
    // the first request.
    service.asked.push(request)
    const answer = await service.answer(request)
    // A number stands for a bad status with an empty body, a string is sent as it is, and anything
    // else as JSON.
    if (typeof answer === 'number') return new Response('', { status: answer })
    return new Response(typeof answer === 'string' ? answer : JSON.stringify(answer))
  },
}))

let settings: Settings
beforeEach(() => {
  vi.spyOn(platform, 'getPlatform').mockResolvedValue('linux')
  vi.spyOn(platform, 'getVersion').mockResolvedValue('1')
  service.asked = []
  settings = { ...createDefaultSettings(), language: 'en' }
  // The getter reads the variable at each call, so a test can replace settings later on without
  // registering the application again.
  setRendererApplication({ settings: { getSettings: () => settings } } as any)
})

/**
 * Replaces settings instead of changing the object, and keeps the rest of it, such as the language
 * or a key set earlier.
 */
function choose(webSearch: WebSearchSettings, answer: typeof service.answer) {
  settings = { ...settings, extension: { ...settings.extension, webSearch } }
  service.answer = answer
}

/** Answers are remembered, so that each search needs a question of its own. */
let questions = 0
const search = async () => (await webSearchExecutor({ query: `tide ${questions++}` })).searchResults
const links = async () => (await search()).map(({ link }) => link)

const bingEntry = (link: string, rest = '') => `<li class="b_algo"><h2><a href="${link}">Tide</a></h2>${rest}</li>`
/**
 * The advert at the end is there to be left out: it is in the list but lacks the class of a
 * result.
 */
const bingPage = (entries: string) => `<ol id="b_results">${entries}<li class="b_ad">Buy</li></ol>`
const newsPage = (...names: string[]) =>
  names
    .map(name => `<div class="newsitem"><a class="title" href="${name}">T</a><div class="snippet">S</div></div>`)
    .join('')

test('pages and news are mixed, the best of each first', async () => {
  // Twelve entries exceed the limit of ten. Pages and news then take turns until the two news
  // entries are used up, and pages fill the rest: two of news and p0 to p7 make ten, so p8 and p9
  // fall away too.
  const many = Array.from({ length: 12 }, (_, index) => bingEntry(`p${index}`)).join('')
  choose({ provider: 'bing' }, ({ url }) => (url.includes('/news/') ? newsPage('n0', 'n1') : bingPage(many)))
  expect(await links()).toEqual(['p0', 'n0', 'p1', 'n1', 'p2', 'p3', 'p4', 'p5', 'p6', 'p7'])
  expect(service.asked[0]?.headers['Accept-Language']).toBe('en-US,en;q=0.9')
})

test('a long snippet is cut, and a label tells more than the words of a link', async () => {
  // This entry has no heading, so the link is found by its class, and the label wins over the t
  // inside it. The snippet of 151 characters is one too long: 147 of them and three dots make 150.
  const entry = `<li class="b_algo"><a class="tilk" aria-label="The tide" href="p">t</a><div class="b_caption"><p>${'x'.repeat(151)}</p></div></li>`
  // The news fail with status 500, yet the pages are still returned. The second entry has an empty
  // address and must vanish.
  choose({ provider: 'bing' }, ({ url }) => (url.includes('/news/') ? 500 : bingPage(entry + bingEntry(''))))
  expect(await search()).toEqual([{ title: 'The tide', link: 'p', snippet: `${'x'.repeat(147)}...` }])
})

test.each([
  ['zh-Hans', 1],
  ['en', 2], // With news, which take such a page for an empty list.
] as const)('a page that asks for consent is a failure, which nobody remembers (%s)', async (language, requests) => {
  const query = `consent ${language}`
  choose({ provider: 'bing' }, () => '<form>Accept cookies?</form>')
  // The language decides whether news are asked for as well: one request for zh-Hans, two for en.
  settings = { ...settings, language }
  await expect(webSearchExecutor({ query })).rejects.toThrow('Bing gave no result page')
  // The same query now succeeds, which shows that the failure wasn't kept. The news request gets
  // this page too and finds no news entries in it, so one result remains.
  choose({ provider: 'bing' }, () => bingPage(bingEntry('p')))
  const found = await webSearchExecutor({ query })
  expect(found.searchResults).toHaveLength(1)
  expect(await webSearchExecutor({ query })).toEqual(found)
  // Three searches, but requests for two: the failed one and the next. The third was answered from
  // memory.
  expect(service.asked).toHaveLength(2 * requests)
})

/**
 * What the services below must all come to, however they name their fields.
 */
const found = [{ title: 'T', link: 'https://a.example', snippet: 'S' }]

test.each([
  [
    'Tavily',
    { provider: 'tavily', tavilyApiKey: 'k' },
    { results: [{ title: 'T', url: 'https://a.example', content: 'S' }] },
    { search_depth: 'basic' },
  ],
  [
    'BoCha',
    { provider: 'bocha', bochaApiKey: 'k' },
    { code: '200', data: { webPages: { value: [{ name: 'T', url: 'https://a.example', summary: 'S' }] } } },
    { count: 10 },
  ],
  [
    'Querit',
    { provider: 'querit', queritApiKey: 'k', queritTimeRange: 'd1', queritMaxResults: 3 },
    { error_code: 200, results: { result: [{ title: 'T', url: 'https://a.example', snippet: 'S' }] } },
    { count: 3, filters: { timeRange: { date: 'd1' } } },
  ],
] as const)('%s is asked with its key', async (_, chosen, answer, body) => {
  // The code of BoCha is the string '200' here, while that of Querit has to be a number.
  choose(chosen, () => answer)
  expect(await search()).toEqual(found)
  const [asked] = service.asked
  expect(asked).toMatchObject({ method: 'POST', headers: { Authorization: 'Bearer k' } })
  expect(JSON.parse(asked?.body ?? '')).toMatchObject(body)
})

test('the hosted service searches and reads pages for those who have its key', async () => {
  const asked: { url: string; key: string | null }[] = []
  // The hosted service is reached through the global fetch and not through the mocked transport.
  // One stub serves both calls and tells them apart by the end of the address.
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    asked.push({ url, key: new Headers(init.headers).get('authorization') })
    const links = [{ title: 'T', url: 'https://a.example', content: 'S' }]
    return Response.json({ data: url.endsWith('web-search') ? { links } : { title: 'T', content: 'The tide' } })
  })
  // Registered before the first expectation, so that a failing test doesn't leave its stub to the
  // next ones.
  onTestFinished(() => void vi.unstubAllGlobals())
  choose({ provider: 'build-in' }, () => '')
  settings = { ...settings, serviceKey: 'k' }
  expect(await search()).toEqual(found)
  const { parse_link: tool } = buildWebTools({ sessionId: 'chat', hasFreeCommands: true }).tools
  const output = await tool?.execute?.(
    { url: 'https://a.example/b' },
    { toolCallId: '1', messages: [], context: undefined },
  )
  expect(output).toMatchObject({ url: 'https://a.example/b', title: 'T', content: 'The tide' })
  // One request for the search and one for the page, each with the bare key and no Bearer in
  // front.
  expect(asked.map(({ key }) => key)).toEqual(['k', 'k'])
})

test('BoCha’s second address is asked when the first one fails, and tells why it failed', async () => {
  // The code is the count of requests so far, 1 and then 2. Neither is 200, so both addresses
  // fail, each with its own message, and the second one's is thrown.
  choose({ provider: 'bocha', bochaApiKey: 'k' }, () => ({
    code: service.asked.length,
    msg: `No ${service.asked.length}`,
  }))
  await expect(search()).rejects.toThrow('No 2')
  expect(new Set(service.asked.map(({ url }) => url)).size).toBe(2)
})

test('an instance of one’s own is asked below its address, and says when it gives no JSON', async () => {
  // Spaces around the title have to go. Of the other two entries one has an empty title and one is
  // no object; both are dropped without failing the search.
  const result = { title: ' T ', url: 'https://a.example', content: 'S' }
  choose({ provider: 'searxng', searxngBaseUrl: ' http://localhost:1/x/ ' }, () => ({
    results: [result, { title: '' }, 5],
  }))
  expect(await search()).toEqual(found)
  // The spaces and the last slash of the address are gone, and its path /x is kept.
  // URLSearchParams writes the space in the query as a plus.
  expect(service.asked[0]?.url).toMatch(/^http:\/\/localhost:1\/x\/search\?q=tide\+\d+&format=json$/)
  // The page arrives with a good status, so it is the parsing that fails, and the error must say
  // so in words of its own.
  service.answer = () => '<html>'
  await expect(search()).rejects.toThrow('invalid JSON')
})

test.each([
  [{ provider: 'tavily' }, 'tavily_api_key_required'],
  [{ provider: 'searxng', searxngBaseUrl: ' / ' }, 'searxng_base_url_required'],
  [{ provider: 'build-in' }, 'search_sign_in_required'],
] as const)('%j says what it lacks before anything is asked', async (chosen, name) => {
  choose(chosen, () => '')
  await expect(search()).rejects.toMatchObject({ detail: { name } })
  // Missing settings must be noticed before a request is made. An address of only spaces and a
  // slash counts as missing.
  expect(service.asked).toEqual([])
})

test('a page is read where the service can do that, and cut', async () => {
  choose({ provider: 'bing' }, () => '')
  // With Bing there is no parse_link tool at all, so a model isn't offered something that can't
  // work.
  expect(Object.keys(buildWebTools({ sessionId: 'chat', hasFreeCommands: true }).tools)).toEqual(['web_search'])

  // The two leading spaces are trimmed before counting, which leaves 600 characters. The maxLength
  // of 1 is raised to 500, and the text for the model names both numbers.
  const content = `  ${'x'.repeat(600)}`
  choose({ provider: 'tavily', tavilyApiKey: 'k' }, () => ({
    results: [{ url: 'https://a.example/b', raw_content: content }],
  }))
  const { parse_link: tool } = buildWebTools({ sessionId: 'chat', hasFreeCommands: true }).tools
  const output = await tool?.execute?.(
    { url: 'https://a.example/b', maxLength: 1 },
    { toolCallId: '1', messages: [], context: undefined },
  )
  expect(tool?.toModelOutput?.({ toolCallId: '1', input: {}, output })).toEqual({
    type: 'text',
    value: `Title: a.example\nURL: https://a.example/b\nContent:\n${'x'.repeat(500)}\n\n[Content truncated. Showing 500 of 600 characters.]`,
  })
  // The message names the address that the service reports and not the x that was asked for.
  service.answer = () => ({ results: [], failed_results: [{ url: 'https://a.example/b' }] })
  await expect(tool?.execute?.({ url: 'x' }, { toolCallId: '1', messages: [], context: undefined })).rejects.toThrow(
    'no results for https://a.example/b',
  )
})

// Models without tools

const question = [createMessage('system', 'Be kind.'), createMessage('user', 'When is high tide?')]

/**
 * The answer is what the model of the chat says when asked whether to search. Fields in request
 * come last and replace the defaults, so a test can add a knowledge base or turn the web off.
 */
function ask(answer: string, request: Partial<Parameters<typeof applyLegacyToolFallback>[0]> = {}, canSearch = false) {
  const chat = vi.fn(async () => ({ contentParts: [{ type: 'text', text: answer }] }))
  const model = {
    chat,
    isSupportVision: () => true,
    isSupportSystemMessage: () => true,
    isSupportToolUse: () => canSearch,
  } as unknown as ModelObject
  const { signal } = new AbortController()
  return applyLegacyToolFallback({ sessionId: 'a', model, promptMsgs: question, webBrowsing: true, signal, ...request })
}

test('a model without tools gets what was found together with the question', async () => {
  choose({ provider: 'searxng', searxngBaseUrl: 'http://localhost:1' }, () => ({
    results: [{ title: 'T', url: 'u', content: 'S' }],
  }))
  // The braces around think are there on purpose: they look like an object but don't parse, and
  // the search has to go on to the next pair.
  const { promptMsgs, fallbackToolCallPart } = await ask('I {think} so: {"action": "search", "query": "tide"}')
  expect(fallbackToolCallPart).toMatchObject({ toolName: 'web_search', state: 'result', args: { query: 'tide' } })
  expect(promptMsgs.at(-1)?.contentParts).toEqual([
    {
      type: 'text',
      text: '[webpage 1 begin]\nTitle: T\nURL: u\nContent: S\n[webpage 1 end]\nUser Message:\nWhen is high tide?',
    },
  ])
})

test.each([
  ['the model can search itself', '{"action": "search", "query": "tide"}', true],
  ['it finds a search needless', '{"action": "proceed"}', false],
  ['it says nothing that can be read', 'Let me think', false],
  ['nothing is found', '{"action": "search", "query": "nothing"}', false],
])('nothing changes when %s', async (_, answer, canSearch) => {
  choose({ provider: 'searxng', searxngBaseUrl: 'http://localhost:2' }, () => ({ results: [] }))
  // Equal to the untouched messages alone, so a tool call in the result would fail this as well.
  expect(await ask(answer, {}, canSearch)).toEqual({ promptMsgs: question })
})

test('the model that people chose for search terms is asked, and that of the chat only where it fails', async () => {
  choose({ provider: 'searxng', searxngBaseUrl: 'http://localhost:3' }, () => ({
    results: [{ title: 'T', url: 'u', content: 'S' }],
  }))
  settings = { ...settings, searchTermConstructionModel: { provider: 'a', model: 'small' } }
  const chat = vi.fn(async () => ({ contentParts: [{ type: 'text', text: '{"action": "search", "query": "ebb"}' }] }))
  const create = vi.spyOn(currentModelFactory, 'createModel')
  // This model needs no isSupportToolUse: whether to search here at all is asked of the model of
  // the chat only.
  create.mockResolvedValue({ chat, isSupportVision: () => true, isSupportSystemMessage: () => true } as any)
  const find = async () => (await ask('{"action": "search", "query": "flood"}')).fallbackToolCallPart?.args
  // The query shows who was asked: the chosen model says ebb, that of the chat says flood.
  expect(await find()).toMatchObject({ query: 'ebb' })
  // From here on the chosen model fails, and the search must still happen with the words of the
  // other.
  chat.mockRejectedValue(new Error('No key'))
  expect(await find()).toMatchObject({ query: 'flood' })
})

test('with a knowledge base at hand the model chooses between the two', async () => {
  const searchKnowledgeBase = vi.fn(async () => [{ filename: 'a.md', text: 'Noon' }])
  // Web browsing is on by default in ask, so both sources are offered and the action has to name
  // one of them.
  const both = await ask('{"action": "search_knowledge_base", "query": "tide"}', { searchKnowledgeBase })
  expect(both.fallbackToolCallPart?.toolName).toBe('query_knowledge_base')
  // With the web off only one source is left, and the same knowledge base answers to plain search.
  // The hit has no section, so its text follows right after the file name.
  const only = await ask('{"action": "search", "query": "tide"}', { searchKnowledgeBase, webBrowsing: false })
  expect(only.promptMsgs.at(-1)?.contentParts[0]).toMatchObject({
    text: expect.stringContaining('File: a.md\nContent: Noon'),
  })
  expect(searchKnowledgeBase).toHaveBeenCalledTimes(2)
})
