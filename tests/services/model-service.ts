// A model service on this machine, for tests and for `npm run try`. It also runs by itself:
// npx tsx tests/services/model-service.ts --port 8080
import { once } from 'node:events'
import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { catalogue, gatewayModelList, geminiModelList, modelList } from './catalogue'
import { answerProgram, friendlyReply, type Refusal, type Reply, type ScriptedReply, type Step } from './replies'
import { anthropic } from './wire-formats/anthropic'
import { bedrock } from './wire-formats/bedrock'
import { gemini } from './wire-formats/gemini'
import { openAIChat } from './wire-formats/openai-chat'
import { openAIEmbeddings } from './wire-formats/openai-embeddings'
import { openAIImages } from './wire-formats/openai-images'
import { openAIResponses } from './wire-formats/openai-responses'
import { sdkGateway } from './wire-formats/sdk-gateway'
import type { AnswerPart, AskedFor, Ending, Frames, RequestBody, WireFormat } from './wire-formats/wire-format'

/**
 * The first format that speaks a path gets the request, so the order counts if two accept the same
 * path.
 */
const FORMATS: WireFormat[] = [
  openAIChat,
  openAIEmbeddings,
  openAIImages,
  openAIResponses,
  anthropic,
  gemini,
  sdkGateway,
  bedrock,
]

export interface ModelServiceOptions {
  /**
   * Without it, or with 0, the system picks a free port, which `origin` then shows.
   */
  port?: number
  /** The only key that is let in; without it any key is, and none. */
  key?: string
  /** Answers requests for which no reply was scripted. */
  reply?: (asked: AskedFor) => Reply
  /** What the catalogue address gives, for tests of bad or changed catalogues. */
  catalogue?: () => unknown
  /** Answers first; nothing leaves a request to the rest. */
  other?: (
    request: Pick<ServiceRequest, 'path' | 'headers' | 'body'>,
  ) => OtherAnswer | undefined | Promise<OtherAnswer | undefined>
}

/** For paths at which no model answers. */
export interface OtherAnswer {
  /**
   * Applies to JSON answers; one with a `type` goes out with status 200.
   */
  status?: number
  headers?: Record<string, string>
  body: unknown
  /** The body goes out as it is, as this type, and not as JSON. */
  type?: string
  /** The connection ends in place of an answer. */
  isLost?: boolean
}

export interface ServiceRequest {
  method: string
  /**
   * Includes the query string, while the `path` handed to `other` is the bare pathname.
   */
  path: string
  headers: IncomingHttpHeaders
  /**
   * An empty object where the body was absent or not JSON.
   */
  body: RequestBody
  /** What a model was asked; undefined for all other requests. */
  asked?: AskedFor
  /** The texts that were to become vectors. */
  embeds?: string[]
  /** 'left' when the client went away before it had everything, at this `performance.now()`. */
  ended: Promise<{ how: 'answered' | 'left' | 'cut'; at: number }>
}

export interface ModelService {
  origin: string
  /** Every request except preflights, oldest first. */
  requests: ServiceRequest[]
  /** Scripts the answer to the next question of a chat, or with `when` to the next request that it fits. */
  script: (reply: Reply, when?: (asked: AskedFor) => boolean) => void
  close: () => Promise<void>
}

export async function startModelService(options: ModelServiceOptions = {}): Promise<ModelService> {
  const requests: ServiceRequest[] = []
  // Oldest first. An entry leaves the list with the request it answers.
  let scripted: { reply: Reply; when: (asked: AskedFor) => boolean }[] = []

  const server = createServer((incoming, response) => {
    // The server doesn't wait for this promise, so a failure has to be caught here. Destroying the
    // response keeps the client from waiting for an answer that won't come.
    serve(incoming, response).catch(error => {
      if (!incoming.destroyed) console.error('The model service failed:', error)
      response.destroy()
    })
  })

  async function serve(incoming: IncomingMessage, response: ServerResponse) {
    // Has to come before anything writes the head, so that refusals and errors carry these headers
    // too and a page can read them.
    letOtherOriginsIn(incoming, response)
    if (incoming.method === 'OPTIONS') return response.writeHead(204).end()

    // Listens before the body is read, so that a client that leaves during the upload is noticed
    // as well.
    const ended = howItEnds(response)
    const path = new URL(incoming.url ?? '/', 'http://localhost').pathname
    const body = await readBody(incoming)
    const format = incoming.method === 'POST' ? FORMATS.find(candidate => candidate.speaks(path)) : undefined
    const asked = format?.read(path, body, incoming.headers)
    const { method = '', url = '', headers } = incoming
    const embeds = asked?.embeds
    // Recorded before the answer is chosen, so refused and stalled requests are listed too.
    // Embedding requests show up under `embeds` and leave `asked` undefined.
    requests.push({ method, path: url, headers, body, asked: embeds ? undefined : asked, embeds, ended })

    // Runs ahead of the key check and the scripts: what is answered here uses up no scripted
    // reply.
    const other = await options.other?.({ path, headers, body })
    if (other?.isLost) return void incoming.socket.destroy()
    if (other?.type) return response.writeHead(200, { 'content-type': other.type }).end(other.body)
    if (other) return sendJson(response, other.status ?? 200, other.body, other.headers)
    if (path.endsWith('/rerank')) return sendJson(response, 200, { results: rank(body) })
    if (!format || !asked) return answerLists(response, path, options)
    // A refused request returns before the lookup below, so its scripted reply stays for the next
    // one.
    if (options.key && !sentKeys(incoming).includes(options.key)) {
      return refuse(response, format, { status: 401 }, 'Invalid API key')
    }
    const next = scripted.find(({ when }) => when(asked))
    // No await lies between finding and removing, so two requests at once can't get the same
    // entry. Without a match nothing is removed.
    scripted = scripted.filter(entry => entry !== next)
    // Requests for vectors or pictures don't reach `options.reply`; a script has to name them
    // through its own `when`.
    const isWordless = asked.embeds || asked.paints
    const reply = next?.reply ?? (isWordless ? '' : (options.reply ?? friendlyReply)(asked))
    await answer(response, format, asked, reply)
  }

  server.listen(options.port ?? 0, '127.0.0.1')
  // The address is known once the server listens; before that `address()` gives null.
  await once(server, 'listening')

  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
    script: (reply, when = asked => !asked.embeds && !asked.paints && !answerProgram(asked)) =>
      void scripted.push({ reply, when }),
    close: async () => {
      // Listens for the event before closing, so it can't be missed. Ending the open connections
      // matters because a stalled answer would otherwise hold up the close for good.
      const closed = once(server, 'close')
      server.close()
      server.closeAllConnections()
      await closed
    },
  }
}

async function answer(response: ServerResponse, format: WireFormat, asked: AskedFor, reply: Reply) {
  // A `status` marks a refusal. Lists of steps are objects too, but have none.
  if (typeof reply === 'object' && 'status' in reply) return refuse(response, format, reply, 'The service refused')
  // Brings the three forms to one: "Hi" becomes { steps: [{ text: 'Hi' }] }, a list becomes the
  // steps, and a full script passes unchanged.
  const script: ScriptedReply =
    typeof reply === 'string' ? { steps: [{ text: reply }] } : Array.isArray(reply) ? { steps: reply } : reply
  return asked.stream ? stream(response, format, asked, script) : sendWhole(response, format, asked, script)
}

async function stream(response: ServerResponse, format: WireFormat, asked: AskedFor, script: ScriptedReply) {
  const writer = format.stream(asked)
  // Worked out from the whole script beforehand, so it doesn't depend on how far the stream gets.
  const ending = endingOf(script, asked)
  // The head goes out with the first frame, so that a service can also fail to give any sign of life.
  const send = async (frames: Frames) => {
    if (response.destroyed) return
    if (!response.headersSent) {
      response.writeHead(200, { 'content-type': 'text/event-stream; charset=utf-8', 'cache-control': 'no-store' })
      response.write(writer.begin())
    }
    // False means that the buffer is full. Waiting for "drain" alone would hang if the client
    // left, hence the race with "close".
    if (response.write(frames)) return
    const done = new AbortController()
    const either = ['drain', 'close'].map(event => once(response, event, { signal: done.signal }))
    await Promise.race(either)
    for (const waiting of either) waiting.catch(() => {}) // The one that didn't come is given up.
    // Takes the losing listener off the response; otherwise they would pile up over a long answer
    // to a slow reader.
    done.abort()
  }

  for (const step of script.steps) {
    if (response.destroyed) return
    // Leaves the response open without a further byte, until the client gives up or the service
    // closes.
    if (step === 'stall') return
    if (step === 'break') return cut(response)
    // Ends the connection properly but without the format's closing frames, unlike "break", which
    // tears it down.
    if (step === 'end') return response.end()
    // A number is milliseconds; anything else is awaited, so a test can hold the answer until its
    // own promise settles. As a first step it delays the head too.
    if ('pause' in step) await (typeof step.pause === 'number' ? wait(step.pause) : step.pause)
    else if ('raw' in step) await send(step.raw)
    else if ('error' in step) await send(writer.error(step.status ?? 500, step.error))
    else {
      for (const part of partsOf(step)) {
        await send(writer.part(part))
        if (script.pace) await wait(script.pace)
        // The client may have left during the wait.
        if (response.destroyed) return
      }
    }
  }
  // Also sends the head if no step has done so.
  await send(writer.end(ending))
  response.end()
}

/**
 * Gathers the parts and sends them as one JSON body, so pauses delay all of it and `pace` has no
 * effect. A raw or error step answers at once and drops what was gathered.
 */
async function sendWhole(response: ServerResponse, format: WireFormat, asked: AskedFor, script: ScriptedReply) {
  const parts: AnswerPart[] = []
  for (const step of script.steps) {
    if (step === 'stall') return
    // Nothing has been sent yet, so an early end can't show as a shortened answer; both cut the
    // connection.
    if (step === 'break' || step === 'end') return cut(response)
    if ('pause' in step) await (typeof step.pause === 'number' ? wait(step.pause) : step.pause)
    else if ('raw' in step) return response.writeHead(200, { 'content-type': 'application/json' }).end(step.raw)
    else if ('error' in step) return refuse(response, format, { status: step.status ?? 500 }, step.error)
    else parts.push(...partsOf(step))
  }
  sendJson(response, 200, format.whole(asked, parts, endingOf(script, asked)))
}

/**
 * The steps that carry content. `partsOf` relies on this: what isn't text, reasoning or a picture
 * must be a tool call.
 */
type Speech = Exclude<Step, string | { pause: unknown } | { raw: string } | { error: string }>

/**
 * Shared by all services in this process, so generated ids don't start again with a new service.
 */
let calls = 0

function partsOf(step: Speech): AnswerPart[] {
  if ('text' in step) return pieces(step.text).map(text => ({ type: 'text', text }))
  if ('reasoning' in step) return pieces(step.reasoning).map(text => ({ type: 'reasoning', text }))
  if ('picture' in step) {
    return [{ type: 'picture', mediaType: step.mediaType ?? 'image/png', base64: step.picture }]
  }
  // A string goes out untouched, which lets a test send arguments that aren't valid JSON. Missing
  // input becomes "{}".
  const input = typeof step.input === 'string' ? step.input : JSON.stringify(step.input ?? {})
  return [{ type: 'tool-call', id: step.id ?? `call_${++calls}`, name: step.toolCall, input }]
}

/**
 * Cuts before the space of each word and leaves trailing space on the last, so the pieces join to
 * the same text: "One two " gives "One" and " two ". Text without a word stays whole, and a list
 * is taken as already cut.
 */
const pieces = (text: string | string[]) =>
  typeof text === 'string' ? (text.match(/\s*\S+\s*$|\s*\S+/g) ?? [text]) : text

function endingOf({ steps, ending }: ScriptedReply, { messages }: AskedFor): Ending {
  const callsTool = steps.some(step => typeof step === 'object' && 'toolCall' in step)
  // Roughly four characters to a token, rounded up: "Hello" counts 2. Output is measured on the
  // step's JSON, so { text: 'Hi' } has 13 characters and counts 4. Values in the script's own
  // `ending` replace these.
  const length = (text: string) => Math.ceil(text.length / 4)
  return {
    reason: callsTool ? 'tool-calls' : 'stop',
    inputTokens: messages.reduce((sum, message) => sum + length(message.text), 0),
    outputTokens: steps.reduce((sum, step) => sum + length(JSON.stringify(step)), 0),
    ...ending,
  }
}

function refuse(response: ServerResponse, format: WireFormat, { status, body, headers }: Refusal, message: string) {
  // Without a body the format words the error in its own shape. A string goes out as HTML, like
  // the error page of a proxy.
  if (typeof body !== 'string') return sendJson(response, status, body ?? format.error(status, message), headers)
  response.writeHead(status, { 'content-type': 'text/html; charset=utf-8', ...headers }).end(body)
}

function answerLists(response: ServerResponse, path: string, options: ModelServiceOptions) {
  if (path === '/gate-static/recommended-models.json') {
    return sendJson(response, 200, options.catalogue ? options.catalogue() : catalogue)
  }
  // Must stand before the check for "/models", which this path would also pass.
  if (path.endsWith('/v1beta/models')) return sendJson(response, 200, geminiModelList)
  if (path.endsWith('/config')) return sendJson(response, 200, gatewayModelList)
  if (path.endsWith('/models')) return sendJson(response, 200, modelList)
  sendJson(response, 404, { error: { message: `Nothing at ${path}` } })
}

/** The shorter a text, the better: tests can tell this order from that of the vectors. */
function rank({ documents, top_n }: RequestBody) {
  // Accepts one document or a list. The index is taken before sorting, so it points into the
  // request: ['abcd', 'a'] scores 0.2 and 0.5, and index 1 comes first.
  const lengths = [documents].flat().map(document => String(document).length)
  return lengths
    .map((length, index) => ({ index, relevance_score: 1 / (length + 1) }))
    .sort((one, other) => other.relevance_score - one.relevance_score)
    .slice(0, Number(top_n))
}

/**
 * Given headers are spread last and can replace the content type.
 */
function sendJson(response: ServerResponse, status: number, body: unknown, headers: Record<string, string> = {}) {
  response.writeHead(status, { 'content-type': 'application/json', ...headers }).end(JSON.stringify(body))
}

/**
 * Tells a break made here from a client that left, since both end in "close" with the answer
 * unfinished.
 */
const cutHere = new WeakSet<ServerResponse>()

function cut(response: ServerResponse) {
  cutHere.add(response)
  response.destroy()
}

/** The program's page has an origin of its own. */
function letOtherOriginsIn({ headers }: IncomingMessage, response: ServerResponse) {
  response.setHeader('access-control-allow-origin', '*')
  response.setHeader('access-control-allow-methods', 'GET, POST')
  // Echoes the names asked for, because "*" doesn't cover the authorization header.
  response.setHeader('access-control-allow-headers', headers['access-control-request-headers'] ?? '*')
  response.setHeader('access-control-expose-headers', '*')
  response.setHeader('access-control-allow-private-network', 'true')
}

function howItEnds(response: ServerResponse): ServiceRequest['ended'] {
  return new Promise(resolve => {
    response.once('close', () => {
      // "close" also follows a complete answer, so that is checked first.
      const how = response.writableFinished ? 'answered' : cutHere.has(response) ? 'cut' : 'left'
      resolve({ how, at: performance.now() })
    })
  })
}

async function readBody(incoming: IncomingMessage): Promise<RequestBody> {
  const chunks: Buffer[] = []
  for await (const chunk of incoming) chunks.push(chunk)
  const type = incoming.headers['content-type'] ?? ''
  if (type.startsWith('multipart/form-data')) return readForm(Buffer.concat(chunks), type)
  try {
    // Requests without a body, such as a GET, parse as "{}".
    return JSON.parse(Buffer.concat(chunks).toString() || '{}')
  } catch {
    return {} // Not JSON: the recorded request has an empty body.
  }
}

/** Each field as a text; a file as its type and size, always in a list. */
async function readForm(content: Buffer<ArrayBuffer>, type: string): Promise<RequestBody> {
  // The content type holds the boundary between the fields, so it has to come along for the
  // parser.
  const form = await new Response(content, { headers: { 'content-type': type } }).formData()
  const fields: RequestBody = {}
  // A name comes once for each of its values; the set handles it once.
  for (const name of new Set(form.keys())) {
    const values = form.getAll(name)
    const files = values.flatMap(value => (typeof value === 'string' ? [] : { type: value.type, size: value.size }))
    // Files win over texts of the same name, and of several texts the first is kept.
    fields[name] = files.length ? files : values[0]
  }
  return fields
}

/** Each format has its own place for the key. */
const sentKeys = ({ headers }: IncomingMessage) => [
  headers.authorization?.replace(/^Bearer |^AWS4-HMAC-SHA256 Credential=|\/.*/g, ''),
  headers['x-api-key'],
  headers['api-key'],
  headers['x-goog-api-key'],
]

// True when this module was started directly, so importing it starts no server.
if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) {
  const place = process.argv.indexOf('--port')
  // Without the flag `place` is -1 and the port 0.
  const service = await startModelService({ port: place > 0 ? Number(process.argv[place + 1]) : 0 })
  console.log(service.origin)
}
