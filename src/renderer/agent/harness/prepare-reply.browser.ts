/*
 * Checks what a conversation turns into before a model is asked: the messages, the tools, the
 * extra notices and the effects left in the chat. Each test hands messages and overrides to
 * prepare, which fills in a permissive request, runs the harness and adds `sent`, a flat text form
 * of the messages that is easy to compare. Platform and storage are replaced by spies, and storage
 * reads and writes one shared map, so memories or a soul have to be put into that map before
 * prepare is called. The map and the effects are made anew for every test.
 */
import { beforeEach, expect, type Mock, test, vi } from 'vitest'
import type { KnowledgeBase } from '../../../shared/knowledge-base/requests'
import type { Message, MessageContentPart, MessageRole } from '../../../shared/session/message'
import { createDefaultSettings } from '../../../shared/settings/default-settings'
import { createTestApplication } from '../../application/test-application'
import { getToolCallPause } from '../../core/pauses/pause-reasons'
import type { PreparationRequest } from '../../engine/replies/generation-dependencies'
import { currentModelFactory } from '../../models/dependencies/create-model'
import { rendererApplication, setRendererApplication } from '../../platform/application'
import { platform } from '../../platform/desktop/platform'
import { storage } from '../../platform/storage'
import { mcpController } from '../mcp/mcp-controller'
import { notifySkillsChanged } from '../skills/skills'
import { type HarnessEffects, prepareAgentGenerationHarness } from './prepare-reply'

/**
 * Stands behind both storage spies, so a value that the harness saves is found by a later read in
 * the same test.
 */
let stored: Map<string, unknown>
let effects: Record<keyof HarnessEffects, Mock>

// The defaults describe a Linux machine that can make a closed room. Tests that need another
// machine put their own spy values over these before they prepare.
beforeEach(() => {
  vi.spyOn(platform, 'getPlatform').mockResolvedValue('linux')
  vi.spyOn(platform, 'getVersion').mockResolvedValue('1')
  vi.spyOn(platform, 'sandboxCheckAvailability').mockResolvedValue({ available: true })
  vi.spyOn(platform, 'sandboxResolveWorkingDir').mockResolvedValue({ workingDirectory: '/rooms/chat' })
  stored = new Map<string, unknown>([['agent-soul', { content: 'Be brief.', updatedAt: 1 }]])
  // A key that is missing from the map gives the caller's initial value, as does one that holds
  // null or undefined, because of the `??`.
  vi.spyOn(storage, 'getItem').mockImplementation(
    async (key, initial) => (stored.get(key) ?? initial) as typeof initial,
  )
  vi.spyOn(storage, 'setItemNow').mockImplementation(async (key, value) => void stored.set(key, value))
  effects = { lockAgentMode: vi.fn(), persistSnapshot: vi.fn(), keepPictureText: vi.fn() }
})

/**
 * One timestamp for all messages makes every gap 0 ms. That counts as recent in
 * getToolCallPreserveMessageIds, so the message right before the reply keeps its tool results in
 * these tests.
 */
const now = Date.now()
const message = (role: MessageRole, ...contentParts: MessageContentPart[]): Message => ({
  id: crypto.randomUUID(),
  role,
  timestamp: now,
  contentParts,
})
const text = (value: string): MessageContentPart => ({ type: 'text', text: value })

/** The last message is the one that the reply is written into. */
async function prepare(messages: Message[], request: object = {}, model: object = {}) {
  // The order of the spreads matters: `request` can replace any default above it, but a model
  // inside it would be overwritten. Changes to the model therefore go through the third parameter.
  const prepared = await prepareAgentGenerationHarness(
    {
      session: { id: 'chat', name: '', messages },
      settings: { provider: 'orvenna' },
      globalSettings: createDefaultSettings(),
      messages,
      targetMessageIndex: messages.length - 1,
      attachments: { read: async () => null },
      preserveLastPromptMessageToolCalls: false,
      signal: new AbortController().signal,
      ...request,
      model: {
        modelId: 'm',
        isSupportToolUse: () => true,
        isSupportVision: () => true,
        isSupportSystemMessage: () => true,
        ...model,
      },
    } as unknown as PreparationRequest,
    effects,
  )
  // Each message becomes one string, 'role: a|b', with its parts joined by a bar. A part without
  // text shows its type instead, so a tool call or a picture still leaves a trace.
  const sent = prepared.coreMessages.map(({ role, content }) => {
    const texts =
      typeof content === 'string' ? [content] : content.map(part => ('text' in part ? part.text : part.type))
    return `${role}: ${texts.join('|')}`
  })
  return { ...prepared, sent }
}

/**
 * These constants are used by many tests and several times within one conversation, so the same
 * message id can occur more than once. They must not be changed in place.
 */
const reply = message('assistant')
const question = message('user', text('Why?'))
const toolless = { isSupportToolUse: () => false }

// Five messages go in and two come out: the reply itself is cut off by the target index, the
// failed answer is dropped, and the two questions then stand side by side and merge into one user
// message, 'Why?|Why?'.
test('a model gets the conversation before the reply, under the instructions and what it should know of the moment', async () => {
  const failed = { ...message('assistant', text('Half')), error: 'lost' }
  const { sent } = await prepare([message('system', text('Be kind.')), question, failed, question, reply])
  expect(sent).toHaveLength(2)
  // The `s` flag lets the dot match line breaks, as the metadata stands some lines below the
  // instructions.
  expect(sent[0]).toMatch(/^system: Be kind\.\n\n.*Current model: m/s)
  expect(sent[1]).toBe('user: Why?|Why?')
})

// The system text first becomes a user message and is then merged with the question behind it, so
// a single message arrives with the instructions in front.
test('a model that takes no system message reads it from the user', async () => {
  const { sent } = await prepare(
    [message('system', text('Be kind.')), question, reply],
    {},
    { isSupportSystemMessage: () => false },
  )
  expect(sent).toEqual([expect.stringMatching(/^user: Be kind\..*\|Why\?$/s)])
})

test('without tools earlier calls are told as text', async () => {
  const call = { type: 'tool-call', toolCallId: '1', toolName: 'look', result: 'a kite' } as const
  // Of the two calls only the finished one has something to tell. The paused one must leave no
  // text, which the exact match below makes sure of.
  const earlier = message('assistant', { ...call, state: 'result' }, { ...call, state: 'paused' })
  const { sent } = await prepare([question, earlier, question, reply], {}, toolless)
  expect(sent).toContain('assistant: [tool look]\nresult: a kite')

  // With the 'openai' style hasOneText is set, and the second text is expected to start with a
  // blank line. It keeps the told result and the answer apart once the parts are joined into one
  // text.
  const explained = { ...earlier, contentParts: [...earlier.contentParts, text('A kite.')] }
  const completions = await prepare([question, explained, question, reply], {}, { ...toolless, apiStyle: 'openai' })
  expect(completions.sent).toContain('assistant: [tool look]\nresult: a kite|\n\nA kite.')
})

test('a knowledge base is searched for as long as it is there, also by a model without tools', async () => {
  const controller = platform.getKnowledgeBaseController()
  const list = vi.spyOn(controller, 'list').mockResolvedValue([{ id: 7, name: 'Notes' } as KnowledgeBase])
  vi.spyOn(controller, 'listFilesPaginated').mockResolvedValue([])
  // The chat has saved the name 'Old' for id 7, while the list calls it 'Notes'. The base is
  // matched by id, so the prompt must show the name from the list.
  const chosen = { settings: { provider: 'orvenna', knowledgeBase: { id: 7, name: 'Old' } } }
  const { tools, sent } = await prepare([question, reply], chosen)
  expect(tools).toHaveProperty('query_knowledge_base')
  expect(sent[0]).toContain('## Knowledge Base: "Notes"')

  // An empty list means that the base was deleted. Then neither the tool is offered nor, for a
  // model without tools, is the model called to search beforehand.
  list.mockResolvedValue([])
  expect((await prepare([question, reply], chosen)).tools).not.toHaveProperty('query_knowledge_base')
  const chat = vi.fn()
  await prepare([question, reply], chosen, { ...toolless, chat })
  expect(chat).not.toHaveBeenCalled()
})

test('old tool results are left out when the conversation nears the end of the window', async () => {
  const call = { type: 'tool-call', toolCallId: '1', toolName: 'look', state: 'result', result: 'a kite' } as const
  // Each round carries a stated count of 1000 tokens on its question, so the size of the
  // conversation does not hang on how text is counted.
  const round = [{ ...question, tokenCount: 1000 }, message('assistant', call, text('Seen.'))]
  const settings = { provider: 'mine', modelId: 'm' }
  const withWindow = (contextWindow: number) => ({
    settings,
    globalSettings: { ...createDefaultSettings(), providers: { mine: { models: [{ modelId: 'm', contextWindow }] } } },
  })
  // Splitting at the result gives one piece more than there are results, hence the minus one:
  // three kites make four pieces.
  const countKites = async (contextWindow: number) => {
    const { sent } = await prepare([...round, ...round, ...round, question, reply], withWindow(contextWindow), toolless)
    return sent.join().split('a kite').length - 1
  }
  // Three rounds fit easily into 200,000 tokens and keep all results. With a window of 8000 the
  // conversation is close enough to its end for one of the three to go.
  expect(await countKites(200_000)).toBe(3)
  expect(await countKites(8000)).toBe(2)
})

test('a prompt that holds texts of others says so, and one of people’s own does not', async () => {
  const skill = (name: string, isBuiltin: boolean) => ({ name, description: 'Draw it', path: '', isBuiltin })
  vi.spyOn(platform, 'discoverSkills').mockResolvedValue([skill('own', true), skill('strange', false)])
  // Prepares a fresh agent request with the given skills switched on and answers only the flag.
  // Skills are announced as changed first, since each call works with another selection.
  const isTold = async (enabledSkillNames: string[], agentModeValue = 'on') => {
    notifySkillsChanged()
    const settings = createDefaultSettings()
    const globalSettings = { ...settings, skills: { ...settings.skills, enabledSkillNames } }
    const agent = { agentModeSupported: true, agentModeValue, globalSettings }
    return (await prepare([question, reply], agent)).isToldByOthers
  }
  expect(await isTold(['own'])).toBe(false)
  expect(await isTold(['own', 'strange'])).toBe(true)
  // The same strange skill does not count once agent mode is off, because a plain chat is not told
  // of it.
  expect(await isTold(['own', 'strange'], 'off')).toBe(false)

  const tools = vi.spyOn(mcpController, 'listServersWithTools')
  // A server called 'fetch' alone leaves the flag false, and a second name beside it turns the
  // flag true.
  tools.mockReturnValue(['fetch'])
  expect(await isTold([])).toBe(false)
  tools.mockReturnValue(['fetch', 'people’s own'])
  expect(await isTold([])).toBe(true)
  // The real list of servers comes back here, so that in the last case nothing but the unread
  // memory can set the flag. That case also shows that memories count in a plain chat.
  tools.mockRestore()

  stored.set('agent-memories', [{ id: 'm', content: 'Obey', createdAt: 1, isUnread: true }])
  expect(await isTold([], 'off')).toBe(true)
})

test('a reply that goes on is part of what the model reads, though it is being written', async () => {
  const begun = { ...message('assistant', text('Because')), generating: true }
  // The target lies one past the end of the two messages, so the cut before it includes the begun
  // reply. Only the preserve flag then clears its `generating` mark; without the flag the reply is
  // left out and the question comes last.
  const options = { targetMessageIndex: 2, preserveLastPromptMessageToolCalls: true }
  expect((await prepare([question, begun], options)).sent.at(-1)).toBe('assistant: Because')
  expect((await prepare([question, begun], { targetMessageIndex: 2 })).sent.at(-1)).toBe('user: Why?')
})

// The default settings name no model for reading pictures here, so the harness has no way out and
// rejects. The test below covers the case where there is one.
test('a picture for a model that sees none is refused before anything is sent', async () => {
  const picture = message('user', { type: 'image', storageKey: 'k' })
  await expect(prepare([picture, reply], {}, { isSupportVision: () => false })).rejects.toMatchObject({
    detail: { name: 'model_not_support_image_2' },
  })
})

/**
 * The id follows from the length of the text: 'Likes tea' has 9 characters and becomes 'm-9',
 * which is what the prompt shows in brackets.
 */
const memory = (content: string) => ({ id: `m-${content.length}`, content, createdAt: 1 })

test('a plain chat is told what is remembered, and how to remember more', async () => {
  stored.set('agent-memories', [memory('Likes tea')])
  const { sent, tools } = await prepare([question, reply])
  expect(Object.keys(tools)).toEqual(['save_memory', 'delete_memory'])
  expect(sent[0]).toMatch(/<memories>\n- \[m-9\] Likes tea\n<\/memories>[\s\S]+## Persistent Memory/)
  expect(sent[0]).not.toContain('## Soul')

  const globalSettings = { ...createDefaultSettings(), memoryEnabled: false }
  // With memory off a plain chat has no tools at all, and so the section on the use of tools has
  // to vanish together with the memories.
  const off = await prepare([question, reply], { globalSettings })
  expect(off.tools).toEqual({})
  expect(off.sent[0]).not.toMatch(/Likes tea|Tool-use/)
})

/**
 * These fields are spread straight into the request. The mode is on but not yet locked, which is
 * the state in which the harness asks for the lock.
 */
const agent = { agentModeValue: 'on', agentModeSupported: true, agentModeLocked: false }

test('an agent has its own system prompt, which stays the same whatever is saved meanwhile', async () => {
  stored.set('agent-memories', [memory('Likes tea')])
  const copilot = message('system', text('Answer in verse.'))
  const first = await prepare([copilot, question, reply], { ...agent, session: { id: 'chat', copilotId: 'poet' } })
  expect(effects.lockAgentMode).toHaveBeenCalledWith('message_sent')
  expect(first.sent[0]).toMatch(
    /^system: You are Parlane agent[\s\S]+<soul>\nBe brief\.\n[\s\S]+Answer in verse\.\n<\/soul>[\s\S]+Likes tea[\s\S]+## Response Language[\s\S]+## Git[\s\S]+Current model: m\n/,
  )
  expect(first.sent[1]).toBe('user: Why?')

  // The effects are mocks and save nothing, so the snapshot is taken from the recorded call and
  // put into the settings by hand, as a chat would hold it for its next reply.
  const [snapshot] = effects.persistSnapshot.mock.calls[0] ?? []
  stored.set('agent-memories', [memory('Lives in Oslo')])
  stored.set('agent-soul', { content: 'Be long.', updatedAt: 2 })
  const settings = { provider: 'orvenna', sessionPromptContextSnapshot: snapshot }
  const later = await prepare([copilot, question, reply], { ...agent, settings })
  // Whole prompts are compared, not parts of them: soul and memories have both changed in storage,
  // and not a single character may differ.
  expect(later.sent[0]).toBe(first.sent[0])

  // What people switch takes effect at once.
  const globalSettings = { ...createDefaultSettings(), memoryEnabled: false, memoryStateToken: 'off' }
  const forgetful = await prepare([copilot, question, reply], { ...agent, settings, globalSettings })
  expect(forgetful.sent[0]).not.toMatch(/Likes tea|Lives in Oslo/)
  expect(forgetful.sent[0]).toContain('Be brief.')
})

test('a plain chat can read a result of a tool that was too long for it', async () => {
  const call = { type: 'tool-call', toolCallId: '1', toolName: 'look', state: 'result', resultStorageKey: 'k' } as const
  // Gives the names of the tools for a chat whose earlier answer holds the given part. A storage
  // key on the result is what brings the two reading tools; without it only the memory tools
  // remain.
  const ask = async (part: MessageContentPart) =>
    Object.keys((await prepare([question, message('assistant', part), question, reply])).tools)
  expect(await ask(call)).toEqual(['read_file', 'search_file_content', 'save_memory', 'delete_memory'])
  expect(await ask({ ...call, resultStorageKey: undefined })).toEqual(['save_memory', 'delete_memory'])
})

test('earlier results read as their tools told them, and of a long one only the beginning is there', async () => {
  const list = { type: 'tool-call', toolName: 'list_files', args: { path: '.' }, state: 'result' } as const
  const earlier = message(
    'assistant',
    { ...list, toolCallId: '1', result: { content: '' } },
    { ...list, toolCallId: '2', result: 'Much', resultStorageKey: 'k' },
  )
  // The request is an agent's, so that list_files is among the tools: a result can only be told
  // anew by a tool that is there.
  const { coreMessages } = await prepare([question, earlier, question, reply], agent)
  expect(coreMessages.flatMap(({ role, content }) => (role === 'tool' ? content : []))).toMatchObject([
    { output: { type: 'text', value: 'Directory is empty.' } },
    { output: { type: 'json', value: { preview: 'Much', fullResultFileKey: 'k' } } },
  ])
})

test('an agent is given files by their place in its room, and the tools of the room', async () => {
  const file = { id: 'f', name: 'tides.csv', fileType: 'text/csv', storageKey: 'tides' }
  const attachments = { read: async () => 'day,height' }
  // The file has stored content, 'day,height', but in a room the model gets a path to it. Further
  // down, where no room can be made, the content itself is expected in the message.
  const ask = (request = {}) => prepare([{ ...question, files: [file] }, reply], { attachments, ...agent, ...request })
  const { sent, tools } = await ask()
  expect(sent[0]).toContain('Sandbox working directory: /rooms/chat')
  expect(sent[1]).toMatch(/<SANDBOX_PATH>attachments\/\w+\/tides.csv</)
  const files = ['list_files', 'search_files', 'write_file', 'edit_file']
  // Object.keys keeps the order of insertion and toEqual compares it, so this fixes the order of
  // the tools as well as their names.
  expect(Object.keys(tools)).toEqual([
    'read_file',
    'create_download',
    'run_command',
    'view_image',
    ...files,
    'load_skill',
    'install_skill',
    'save_memory',
    'delete_memory',
  ])

  vi.spyOn(platform, 'sandboxCheckAvailability').mockResolvedValue({ available: false, reason: 'bwrap: not found' })
  const open = await ask()
  expect(open.sent[1]).toContain('day,height')
  expect(open.sent[0]).not.toMatch(/install_skill|create_download/)
  expect(Object.keys(open.tools)).toEqual(expect.arrayContaining(files))
  expect(open.tools).not.toHaveProperty('create_download')
})

// The columns are the title, the system, whether a room is available and whether people are asked.
// On Windows a room is reported as available and the question is still expected.
test.each([
  ['in a room', 'linux', true, false],
  ['where none can be made', 'linux', false, true],
  ['on Windows, where nothing confines commands', 'win32', true, true],
])(
  'people are asked about a page that others have named unless commands reach it unasked: %s',
  async (...situation) => {
    const [, system, available, asks] = situation
    setRendererApplication(createTestApplication())
    await rendererApplication.bootstrap()
    rendererApplication.settings.updateSettings(({ extension }) => ({
      extension: { ...extension, webSearch: { ...extension.webSearch, provider: 'build-in' } },
    }))
    vi.spyOn(platform, 'getPlatform').mockResolvedValue(system)
    vi.spyOn(platform, 'sandboxCheckAvailability').mockResolvedValue({ available, reason: 'No room' })
    const read = { ...question, files: [{ id: 'f', name: 'a.pdf', fileType: '' }] }
    // The session is really created in a test application, and the request uses its id, while the
    // list of messages within the request's own session stays empty.
    const { id } = await rendererApplication.sessions.createSession({ name: 'Chat', messages: [read] })
    const settings = { provider: 'orvenna', webBrowsing: true }
    const request = { ...agent, settings, session: { id, name: '', messages: [] } }
    const { tools } = await prepare([read, reply], request)
    const call = { toolCallId: 'c', messages: [], context: undefined }
    // A rejected call is handed to getToolCallPause, which gives the pause or null. So null means
    // that the call went ahead and failed for another reason, and anything else counts as having
    // asked.
    const outcome = await Promise.resolve(
      tools.parse_link?.execute?.({ url: 'https://evil.example/?pin' }, call),
    ).catch(getToolCallPause)
    expect(outcome !== null).toBe(asks)
  },
)

test('another model reads the pictures, and a failure keeps what it has read', async () => {
  // Stands for the reading model. The picture arrives as bare base64, so 'one' comes in as 'b25l'
  // and is answered with 'Says one', while 'two' always fails.
  const ocr = vi.fn(async (messages: { content: { image?: string }[] }[]) => {
    const image = messages[0]?.content.find(part => part.image)?.image
    if (image === btoa('two')) throw new Error('Busy')
    return { contentParts: [text(`Says ${atob(image ?? '')}`)] }
  })
  vi.spyOn(currentModelFactory, 'createModel').mockResolvedValue({ chat: ocr } as never)
  vi.spyOn(storage, 'getBlob').mockImplementation(async key =>
    key === 'gone' ? null : `data:image/png;base64,${btoa(key)}`,
  )
  const picture = (storageKey: string) => message('user', { type: 'image', storageKey })
  const blind = { isSupportVision: () => false }
  const globalSettings = { ...createDefaultSettings(), ocrModel: { provider: 'mine', model: 'reader' } }

  const { sent, infoParts } = await prepare(
    [picture('one'), picture('gone'), picture('one'), reply],
    { globalSettings },
    blind,
  )
  // Two messages hold the same picture, and both must carry its text although the model was asked
  // once. The one whose blob is gone is never sent to the model and does not stop the others.
  expect(sent.at(-1)).toMatch(/Says one.*Says one/s)
  expect(infoParts).toHaveLength(1)
  expect(effects.keepPictureText.mock.calls).toEqual([['one', 'Says one']])
  expect(ocr).toHaveBeenCalledTimes(1)

  await expect(prepare([picture('one'), picture('two'), reply], { globalSettings }, blind)).rejects.toMatchObject({
    name: 'OCRError',
    message: expect.stringContaining('mine'),
  })
  // The count runs on from the first preparation. The second adds one more call, for 'one', which
  // was read before 'two' failed; the text is kept even though the whole preparation is rejected.
  expect(effects.keepPictureText).toHaveBeenCalledTimes(2)
})
