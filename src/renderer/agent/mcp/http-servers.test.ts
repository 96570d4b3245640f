/*
 * Connects MCPServer and mcpController over HTTP to services started within the tests, where a
 * gate can answer a request itself or let it through. Most tests go through connect, which stores
 * one server under the id 'a', starts it, notes its status and stops it. A sign-in is kept in the
 * settings under that id, so a later connect in the same test finds what an earlier one left. The
 * mock browse plays the browser by fetching the address it is given, and its count of calls shows
 * how often people were asked.
 */
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { z } from 'zod'
import { joinMainProcess } from '../../../../tests/services/main-process'
import {
  forgetfulGate,
  type McpService,
  oldServiceGate,
  signInGate,
  startMcpService,
} from '../../../../tests/services/mcp-server'
import { checked } from '../../../main/door/door'
import type { MCPServerConfig } from '../../../shared/settings/settings'
import { SettingsService } from '../../core/settings/settings-service'
import { setRendererApplication } from '../../platform/application'

/** What people's browser does with the address of a sign-in. */
const browse = vi.fn(async (url: string) => void (await fetch(url)))
/** What the main process has of the settings. */
let stored = ''
// The link handler doesn't wait for browse, so opening a link returns before the sign-in is
// answered.
afterAll(
  joinMainProcess({
    openLink: checked(z.string(), (_, url) => void browse(url)),
    getStoreValue: checked(z.string(), () => undefined),
    setStoreValue: checked(z.string(), z.string(), async (_, _key, json) => {
      // Only the latest write is kept, whatever its key.
      stored = json
    }),
  }),
)
/**
 * Static imports would be evaluated before joinMainProcess is called, so the modules under test
 * are loaded from here on.
 */
const { MCPServer } = await import('./mcp-server')
const { mcpController } = await import('./mcp-controller')
const { deleteServer, saveServer } = await import('./own-servers')
const { TriedSignIn } = await import('./sign-in-places')
const { RendererSettingsStorage } = await import('../../platform/storage/settings-storage')
const { StoreStorage } = await import('../../platform/storage/store-storage')
const { platform } = await import('../../platform/desktop/platform')

let settings: SettingsService
const services: McpService[] = []

// Reads find nothing and writes go nowhere, so settings live in memory and no sign-in reaches the
// next test.
beforeEach(() => {
  const storage = {
    read: async () => null,
    write: async () => {},
    flush: async () => {},
    remove: async () => {},
    keep: async () => {},
  }
  settings = new SettingsService(storage, { isDesktopLike: true })
  setRendererApplication({ settings } as any)
})
// mockClear forgets the calls but keeps the fetching implementation. The splice empties the list,
// so no service is closed twice.
afterEach(() => {
  browse.mockClear()
  for (const service of services.splice(0)) service.close()
})

async function startService(...gate: Parameters<typeof startMcpService>): Promise<McpService> {
  const service = await startMcpService(...gate)
  services.push(service)
  return service
}

/**
 * The id is the same for each service, so configurations of two services are one server at two
 * addresses.
 */
const configure = (
  { url }: McpService,
  headers?: Record<string, string>,
  protocolMode: MCPServerConfig['protocolMode'] = 'auto',
): MCPServerConfig => ({ id: 'a', name: 'a', enabled: true, protocolMode, transport: { type: 'http', url, headers } })
/**
 * The rest of mcp stays, oauth included; otherwise a second connect would have to sign in again.
 */
const store = (server: MCPServerConfig) =>
  settings.updateSettings(({ mcp }) => ({ mcp: { ...mcp, servers: [server] } }))

interface Connecting {
  interactive?: boolean
  headers?: Record<string, string>
  protocolMode?: MCPServerConfig['protocolMode']
}

/**
 * A failed start doesn't throw but leaves its error in the status, which is read before stop can
 * change it.
 */
async function connect(service: McpService, options: Connecting = {}) {
  const config = configure(service, options.headers, options.protocolMode)
  store(config)
  const server = new MCPServer(config)
  await server.start(options)
  const { status } = server
  await server.stop()
  return status
}

test('people sign in once, with their browser, and only when they wait for it', async () => {
  const service = await startService(signInGate())
  expect((await connect(service, { interactive: false })).error).toMatch(/^Authorization required/)
  expect(browse).not.toHaveBeenCalled()

  expect(await connect(service)).toEqual({ state: 'running' })
  expect(browse).toHaveBeenCalledOnce()
  // Nobody waits for this third start, so it can only succeed with the tokens that the second one
  // stored.
  expect(await connect(service, { interactive: false })).toEqual({ state: 'running' })
  expect(browse).toHaveBeenCalledOnce()
})

test('tokens are on disk before they are used, since the service may take no older ones from then on', async () => {
  // The storage of beforeEach drops its writes; this one passes them to the main process, where
  // they end up in stored.
  settings = new SettingsService(new RendererSettingsStorage(new StoreStorage(platform)), { isDesktopLike: true })
  setRendererApplication({ settings } as any)
  await settings.hydrate()
  const gate = signInGate()
  const storedAtUse: boolean[] = []
  const service = await startService(request => {
    // Noted before the gate answers, so it shows what was written when the token was first sent.
    if (request.headers.has('authorization')) storedAtUse.push(stored.includes('"refresh_token":"refresh"'))
    return gate(request)
  })
  expect(await connect(service)).toEqual({ state: 'running' })
  // Had no request carried a token, the first entry would be undefined and this would fail too.
  expect(storedAtUse[0]).toBe(true)
})

test('a server that moved to another address gets nothing of the old sign-in', async () => {
  expect(await connect(await startService(signInGate()))).toEqual({ state: 'running' })
  const other = await startService(signInGate())
  expect((await connect(other, { interactive: false })).error).toMatch(/^Authorization required/)
  // Headers and bodies are both searched, since an access token travels in a header and a refresh
  // token in a form body.
  const sent = await Promise.all(
    other.requests.map(async request => JSON.stringify([...request.headers]) + (await request.text())),
  )
  expect(sent.filter(text => /Bearer|refresh_token=/.test(text))).toEqual([])
})

test('a sign-in that was only tried out is stored with its server, at its address, or not at all', async () => {
  const [first, second] = [await startService(signInGate()), await startService(signInGate())]
  expect(await connect(first)).toEqual({ state: 'running' })
  const { oauth } = settings.getSettings().mcp
  expect(oauth?.a?.tokens).toMatchObject({ access_token: 'token' })

  // tryServer doesn't look at enabled, so a server that is switched off can be tried as well.
  const moved = { ...configure(second), enabled: false }
  const signIn = new TriedSignIn(new URL(second.url).origin)
  // A try returns the tools under the server's own names, so it is 'weather' here and not the
  // longer name that models see.
  expect(Object.keys(await mcpController.tryServer(moved, { signIn }))).toContain('weather')
  expect(browse).toHaveBeenCalledTimes(2)
  expect(settings.getSettings().mcp.oauth).toEqual(oauth)

  // The tried sign-in belongs to the second address and this server is at the first, so what was
  // stored before stays.
  saveServer({ ...configure(first), enabled: false }, signIn)
  expect(settings.getSettings().mcp.oauth).toEqual(oauth)
  saveServer(moved, signIn)
  expect(settings.getSettings().mcp.oauth?.a?.tokens).toMatchObject({ server_origin: signIn.origin })
  // Back at the first address without a new sign-in: the stored one is for the second address and
  // has to go.
  saveServer({ ...configure(first), enabled: false })
  expect(settings.getSettings().mcp.oauth).toEqual({})
})

test('a server that is deleted while people sign in leaves no sign-in behind', async () => {
  // The server is deleted before the sign-in is answered, so the tokens arrive when their owner is
  // gone.
  browse.mockImplementationOnce(async url => {
    deleteServer('a')
    await fetch(url)
  })
  await connect(await startService(signInGate()))
  // Without a sign-in under way the settings would hold none anyway, and the next check would show
  // nothing.
  expect(browse).toHaveBeenCalled()
  expect(settings.getSettings().mcp).toMatchObject({ servers: [], oauth: {} })
})

test('a sign-in that people have given up is not told to have succeeded', async () => {
  const abort = new AbortController()
  const knock = () =>
    fetch('http://127.0.0.1:1456/callback').then(
      ({ status }) => status,
      () => 'nobody is there',
    )
  // A 403 shows that the callback is being listened for and turns down a request without the right
  // state. Only then is the sign-in given up.
  browse.mockImplementationOnce(async () => {
    await expect.poll(knock).toBe(403)
    abort.abort()
  })
  const server = new MCPServer(configure(await startService(signInGate())))
  await server.start({ signal: abort.signal })
  // Giving up is no failure, so there is no error beside the state.
  expect(server.status).toEqual({ state: 'idle' })
  await expect.poll(knock).toBe('nobody is there')
})

test('the answer to a sign-in that people did not begin is refused, and theirs goes on', async () => {
  // The wrong answer comes first, to show that refusing it doesn't end the wait for the right one.
  browse.mockImplementationOnce(async url => {
    const foreign = new URL(url)
    foreign.searchParams.set('state', 'of somebody else')
    expect((await fetch(foreign)).status).toBe(403)
    await fetch(url)
  })
  expect(await connect(await startService(signInGate()))).toEqual({ state: 'running' })
})

test('people also sign in to a server that asks for it late, and no reply opens their browser', async () => {
  const letIn = signInGate()
  let isOver = false
  const service = await startService(async request => {
    // From then on the token is refused and so is its renewal, which leaves only a new sign-in.
    if (isOver) return new Response('{"error":"invalid_grant"}', { status: request.url.endsWith('/token') ? 400 : 401 })
    // A body can be read only once, so a clone is read and letIn gets the request whole.
    const { method } = request.url.endsWith('/mcp') && request.method === 'POST' ? await request.clone().json() : {}
    // Undefined lets the request through. Connecting thus works without a sign-in, and the first
    // listing of tools asks for one.
    return method && method !== 'tools/list' ? undefined : letIn(request)
  })
  const server = new MCPServer(configure(service))
  store(server.config)
  await server.start()
  expect(server.status).toEqual({ state: 'running' })
  expect(browse).toHaveBeenCalledOnce()

  isOver = true
  const { weather } = server.getAvailableTools()
  // This execute is the server's own, which throws; the one from the controller would return the
  // failure as a result.
  const call = weather?.execute?.({ town: 'Oslo' }, { toolCallId: '1', messages: [], context: undefined })
  await expect(call).rejects.toThrow(/^Authorization required/)
  expect(browse).toHaveBeenCalledOnce()
  await server.stop()
})

test('a server that refuses what it has just given out opens the browser once', async () => {
  // The browser is opened for the first refusal. Opening it again after the second would go round
  // without end.
  const status = await connect(await startService(signInGate({ accepted: 'nothing' })))
  expect(status.state).toBe('idle')
  expect(browse).toHaveBeenCalledOnce()
})

// The last pattern expects both attempts in one message, the newer transport first; its s flag
// lets the dot match line breaks.
test.each([
  ['refuses a key', () => new Response(null, { status: 401 }), /^The server refused the credentials \(401\)/],
  ['is broken', () => new Response('Out of order', { status: 503 }), /HTTP 503/],
  [
    'is none',
    () => new Response('Nothing here', { status: 404 }),
    /^Streamable HTTP connection failed: .*Nothing here\nLegacy SSE fallback failed: .*404/s,
  ],
])('a service that %s is told of in words', async (_, gate, words) => {
  const status = await connect(await startService(gate), { headers: { authorization: 'Bearer wrong' } })
  expect(status).toEqual({ state: 'idle', error: expect.stringMatching(words) })
})

test('a refused key is told of in the same words when a service is spoken to as before', async () => {
  // No key is configured here, yet a bare 401 is put in the same words.
  const service = await startService(() => new Response(null, { status: 401 }))
  expect((await connect(service, { protocolMode: 'legacy' })).error).toMatch(/^The server refused the credentials/)
})

// Two ways in which a service says that it no longer knows the session, one for each protocol
// mode.
test.each([
  { status: 404, text: 'Session not found', protocolMode: 'legacy' as const },
  { status: 400, text: 'No valid session ID provided', protocolMode: 'auto' as const },
])('a service that has started anew ($status) is connected again, once for all who ask', async refusal => {
  const { gate, forget } = forgetfulGate(refusal)
  const service = await startService(gate)
  const server = new MCPServer(configure(service, undefined, refusal.protocolMode))
  await server.start()
  const { weather } = server.getAvailableTools()
  const ask = (town: string) => weather?.execute?.({ town }, { toolCallId: '1', messages: [], context: undefined })
  // In the first round two calls meet the lost session together; the second round shows that it
  // can be lost again.
  for (const towns of [['Oslo', 'Rome'], ['Bern']]) {
    forget()
    const answers = await Promise.all(towns.map(ask))
    expect(answers).toMatchObject(towns.map(town => ({ content: [{ text: `It is raining in ${town}.` }] })))
  }
  const bodies = await Promise.all(service.requests.map(request => request.text()))
  // One for the start and one for each round makes three. Four would mean that Oslo and Rome had
  // each connected anew.
  expect(bodies.filter(body => body.includes('"initialize"'))).toHaveLength(3)
  await server.stop()
})

test('services that speak as they did before are still understood, and people can sign in to them', async () => {
  const [speak, letIn] = [oldServiceGate(), signInGate()]
  expect(await connect(await startService(speak))).toEqual({ state: 'running' })
  // Many ask only those for a sign-in who have found the right way to speak.
  const isNewWay = ({ method, url }: Request) => method === 'POST' && url.endsWith('/mcp')
  const service = await startService(async request => {
    // A POST to /mcp skips the sign-in and gets the old service's own answer. Anything else passes
    // letIn first, on a clone, so that speak still has an unread body.
    return (isNewWay(request) ? undefined : await letIn(request.clone())) ?? speak(request)
  })
  expect(await connect(service)).toEqual({ state: 'running' })
  // The service without a gate came first and is counted too, so it opened no browser.
  expect(browse).toHaveBeenCalledOnce()
})
