// Connects with a server. This brings the MCP library, so it is loaded when the first server starts.
import {
  Client,
  type ClientOptions,
  type JsonSchemaValidator,
  RegistrationRejectedError,
  SdkError,
  SdkErrorCode,
  SdkHttpError,
  SSEClientTransport,
  StreamableHTTPClientTransport,
  type Transport,
  UnauthorizedError,
  UnsupportedProtocolVersionError,
} from '@modelcontextprotocol/client'
import type { ToolSet } from 'ai'
import { getErrorMessage } from '../../../shared/errors/error-status'
import type { MCPServerConfig, MCPStdioTransportConfig, MCPTransportConfig } from '../../../shared/settings/settings'
import { translate } from '../../locales/translate'
import { directFetch } from '../../models/request/direct-fetch'
import { getLogger } from '../../platform/logging/logger'
import { type CallTool, readTools } from './client-tools'
import { MCPOAuthProvider } from './oauth-provider'
import { type SignInPlace, StoredSignIn } from './sign-in-places'
import { IPCStdioTransport } from './stdio-transport'

const CLIENT_NAME = 'parlane-mcp-client'
/** The first start of a server may download it. */
const TIME_TO_CONNECT = 300_000
/** Old servers don't know the first question, and some never answer it. */
const TIME_FOR_FIRST_ANSWER = 5000

const logger = getLogger('mcp:client')

export interface McpClient {
  /** They call by `callTool`, or by the one that is given. */
  tools(signal?: AbortSignal, callTool?: CallTool): Promise<ToolSet>
  callTool: CallTool
  close(): Promise<void>
  /** Settles when the connection has ended, with what the server said last. */
  ended: Promise<string>
}

export interface ConnectOptions {
  /** People wait for it, so a sign-in may open the browser. */
  interactive?: boolean
  signal?: AbortSignal
  /** Where the sign-in is kept; without it with the server of the settings. */
  signIn?: SignInPlace
}

type Mode = 'auto' | 'legacy'

export async function createClient(
  config: MCPServerConfig,
  options: ConnectOptions = {},
  name = CLIENT_NAME,
): Promise<McpClient> {
  return config.protocolMode === 'auto'
    ? createAutoClient(config, name, options)
    : createLegacyClient(config.transport, name, options.signal)
}

async function createAutoClient(
  { id, transport }: MCPServerConfig,
  name: string,
  { interactive, signal, signIn = new StoredSignIn(id) }: ConnectOptions,
): Promise<McpClient> {
  if (transport.type === 'stdio') return connectProgram(transport, name, 'auto', signal)
  const url = readAddress(transport.url)
  const authProvider = new MCPOAuthProvider(url, signIn, interactive, signal)
  const options = { requestInit: { headers: transport.headers }, fetch: fetchOrExplain, authProvider }
  return connectOrFallBack(
    () => connectStreamableHttpClient(url, options, name, 'auto', signal),
    () => connectSigningIn(() => new SSEClientTransport(url, options), authProvider, name, 'legacy', signal),
    error => SdkHttpError.isInstance(error) && [404, 405].includes(error.status ?? 0),
  )
}

/** The settings call it so: servers that are spoken to as before there was a choice, without a sign-in. */
async function createLegacyClient(
  transport: MCPTransportConfig,
  name: string,
  signal?: AbortSignal,
): Promise<McpClient> {
  if (transport.type === 'stdio') return connectProgram(transport, name, 'legacy', signal)
  const url = readAddress(transport.url)
  const options = { requestInit: { headers: transport.headers }, fetch: fetchOrExplain }
  return connectOrFallBack(
    () => connectStreamableHttpClient(url, options, name, 'legacy', signal),
    () => connectNegotiatingClient(new SSEClientTransport(url, options), name, 'legacy', signal),
    () => !signal?.aborted,
  )
}

/** An old program may end at the first question, and a new one miss it while it is being downloaded: both start anew. */
async function connectProgram(
  server: MCPStdioTransportConfig,
  name: string,
  mode: Mode,
  signal?: AbortSignal,
  isSecondStart = false,
): Promise<McpClient> {
  const transport = await IPCStdioTransport.create(server)
  try {
    // By then it is known to speak the newest protocol alone, and may just be slow.
    const timeForFirstAnswer = isSecondStart ? TIME_TO_CONNECT : TIME_FOR_FIRST_ANSWER
    return await connectNegotiatingClient(transport, name, mode, signal, timeForFirstAnswer)
  } catch (error) {
    await transport.close()
    signal?.throwIfAborted()
    if (mode === 'auto' && !isSecondStart) {
      if (UnsupportedProtocolVersionError.isInstance(error)) return connectProgram(server, name, 'auto', signal, true)
      const wasSilent = SdkError.isInstance(error) && error.code === SdkErrorCode.RequestTimeout
      if (!wasSilent) return connectProgram(server, name, 'legacy', signal)
    }
    // Why it failed is mostly what the program itself has said, so that comes first. Of one that has ended it is all.
    const { errorText, hasEndedByItself } = transport
    const message = getErrorMessage(error)
    if (errorText && hasEndedByItself) throw new Error(errorText, { cause: error })
    throw new Error(message.includes(errorText) ? message : `${errorText}\n${message}`, { cause: error })
  }
}

interface HttpOptions {
  requestInit: { headers?: Record<string, string> }
  authProvider?: MCPOAuthProvider
}

export async function connectStreamableHttpClient(
  url: URL,
  options: HttpOptions,
  name: string,
  mode: Mode = 'auto',
  signal?: AbortSignal,
): Promise<McpClient> {
  const createTransport = () => new StreamableHTTPClientTransport(url, options)
  return connectAgainWhenForgotten(() => connectSigningIn(createTransport, options.authProvider, name, mode, signal))
}

/** After a while, or when they start anew, services forget who has connected, and want to be connected with again. */
async function connectAgainWhenForgotten(connect: () => Promise<McpClient>): Promise<McpClient> {
  let current = await connect()
  let connecting: Promise<void> | undefined
  let isClosed = false
  const running = new Set<Promise<unknown>>()

  async function replace(forgotten: McpClient): Promise<void> {
    const next = await connect()
    if (isClosed) return next.close()
    current = next
    // Others who ask it still learn that they are forgotten; cut off, they would not ask again.
    Promise.allSettled(running)
      .then(() => forgotten.close())
      .catch(() => {}) // nobody is there any more
  }
  async function ask<Answer>(question: (client: McpClient) => Promise<Answer>): Promise<Answer> {
    const asked = current
    const answer = question(asked)
    running.add(answer)
    try {
      return await answer
    } catch (error) {
      if (isClosed || !hasForgottenUs(error)) throw error
    } finally {
      running.delete(answer)
    }
    if (asked === current) {
      connecting ??= replace(asked).finally(() => {
        connecting = undefined
      })
      await connecting
    }
    return question(current)
  }

  const callTool: CallTool = (...call) => ask(client => client.callTool(...call))
  return {
    tools: signal => ask(client => client.tools(signal, callTool)),
    callTool,
    close() {
      isClosed = true
      return current.close()
    },
    ended: new Promise(() => {}), // each question has a connection of its own
  }
}

/** The protocol knows a status for it, but many answer as to any wrong request. */
const hasForgottenUs = (error: unknown) =>
  SdkHttpError.isInstance(error) && (error.status === 404 || (error.status === 400 && /session/i.test(error.message)))

/** Most servers ask for a sign-in at once, some when they are asked for their tools. */
async function connectSigningIn(
  createTransport: () => StreamableHTTPClientTransport | SSEClientTransport,
  authProvider: MCPOAuthProvider | undefined,
  name: string,
  mode: Mode,
  signal?: AbortSignal,
): Promise<McpClient> {
  // Once: a server that refuses what it has just given out would open the browser again and again.
  let maySignIn = true
  const signInAfter = async (error: unknown, transport: ReturnType<typeof createTransport>) => {
    const callback = maySignIn && UnauthorizedError.isInstance(error) && authProvider?.waitForAuthorizationCallback()
    if (!callback) throw error
    maySignIn = false
    const { code, iss } = await Promise.race([callback, rejectWhenAborted(signal)])
    await transport.finishAuth(code, iss)
  }
  for (let currentMode = mode; ; ) {
    const transport = createTransport()
    try {
      const client = await connectNegotiatingClient(transport, name, currentMode, signal)
      const listTools: McpClient['tools'] = async (...asked) => {
        try {
          return await client.tools(...asked)
        } catch (error) {
          await signInAfter(error, transport)
          return client.tools(...asked)
        } finally {
          authProvider?.endInteraction()
        }
      }
      return { ...client, tools: listTools }
    } catch (error) {
      signal?.throwIfAborted()
      if (currentMode === 'auto' && isRefusal(error)) {
        currentMode = 'legacy'
        continue
      }
      if (RegistrationRejectedError.isInstance(error)) throw refusedCredentials(error)
      await signInAfter(error, transport)
    }
  }
}

export async function connectNegotiatingClient(
  transport: Transport,
  name: string,
  mode: Mode,
  signal?: AbortSignal,
  timeForFirstAnswer = TIME_FOR_FIRST_ANSWER,
): Promise<McpClient> {
  const program = transport instanceof IPCStdioTransport ? transport : null
  const probe = program ? { timeoutMs: timeForFirstAnswer } : undefined
  const client = new Client({ name, version: '1.0.0' }, { versionNegotiation: { mode, probe }, jsonSchemaValidator })
  const ended = new Promise<string>(resolve => {
    client.onclose = () => resolve(program?.errorText ?? '')
  })
  const cancel = () => void transport.close()
  signal?.addEventListener('abort', cancel)
  try {
    await client.connect(transport, { timeout: program ? TIME_TO_CONNECT : undefined, signal })
  } catch (error) {
    await client.close().catch(closeError => logger.error('mcp:client:close', closeError))
    throw error
  } finally {
    signal?.removeEventListener('abort', cancel)
  }
  const callTool: CallTool = (...call) => client.callTool(...call)
  return {
    tools: (stop, call = callTool) => readTools(client, call, stop),
    callTool,
    close: () => client.close(),
    ended,
  }
}

/**
 * Takes every result: a model reads it as it is. To compare it with the schema that the server itself has written can
 * take for ever, as that may hold any pattern.
 */
const jsonSchemaValidator: ClientOptions['jsonSchemaValidator'] = {
  getValidator<Result>(): JsonSchemaValidator<Result> {
    return data => ({ valid: true, data: data as Result, errorMessage: undefined })
  },
}

/** Both ways to speak over HTTP are in use, and only trying tells which one a server knows. */
async function connectOrFallBack(
  connect: () => Promise<McpClient>,
  fallBack: () => Promise<McpClient>,
  isWorthTrying: (error: unknown) => boolean,
): Promise<McpClient> {
  try {
    return await connect()
  } catch (error) {
    if (!isWorthTrying(error)) throw error
    logger.info('Streamable HTTP connection failed, trying legacy SSE', error)
    try {
      return await fallBack()
    } catch (fallBackError) {
      if (getErrorMessage(fallBackError) === getErrorMessage(error)) throw error
      if (isRefusal(error)) throw refusedCredentials(error)
      const messages = [
        `Streamable HTTP connection failed: ${getErrorMessage(error)}`,
        `Legacy SSE fallback failed: ${getErrorMessage(fallBackError)}`,
      ]
      throw new Error(messages.join('\n'), { cause: error })
    }
  }
}

const isRefusal = (error: unknown) => SdkHttpError.isInstance(error) && error.status === 401

const refusedCredentials = (cause: unknown) =>
  new Error(translate('The server refused the credentials (401) and offers no way to sign in.'), { cause })

function rejectWhenAborted(signal: AbortSignal | undefined): Promise<never> {
  return new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason), { once: true }))
}

function readAddress(text: string): URL {
  const url = URL.parse(text)
  if (url && /^https?:$/.test(url.protocol)) return url
  throw new Error(
    translate('"{{address}}" is no web address: those begin with https:// or http://.', { address: text }),
  )
}

/** A failed connection itself says little. The library tries another way after an error of this type. */
async function fetchOrExplain(...request: Parameters<typeof fetch>): Promise<Response> {
  try {
    return await directFetch(...request)
  } catch (error) {
    const [asked, init] = request
    if (init?.signal?.aborted) throw error
    const { host } = new URL(asked instanceof Request ? asked.url : asked)
    const text = translate('{{host}} does not answer. Check the address, and whether you are online.', { host })
    throw new TypeError(text, { cause: error })
  }
}
