// What the model layer costs on top of the SDK, and how soon a stop reaches the service.
import { createOpenAICompatible } from '@ai-sdk/openai-compatible'
import { streamText } from 'ai'
import { openConnection } from '../src/shared/models/connection'
import { getModel } from '../src/shared/models/get-model'
import { createAfetch } from '../src/shared/models/hosted-service'
import { ORVENNA_PROVIDER_SETTINGS } from '../src/shared/providers/orvenna'
import { createTestDependencies } from '../tests/services/model-dependencies'
import { startModelService } from '../tests/services/model-service'
import { openAIChat } from '../tests/services/wire-formats/openai-chat'
import type { Ratio } from './ratio'

const CHUNKS = 5000
const ROUNDS = 15
const STOPS = 20
const question = [{ role: 'user' as const, content: 'Go on.' }]
const settings = { provider: 'orvenna', modelId: 'gpt-6-luna' }

export default async function bench(): Promise<Ratio[]> {
  // The three run one after the other, so that none takes the processor from another.
  return [await streamOverSdk(), await streamFromHostedService(), await stopInTime()]
}

async function streamOverSdk(): Promise<Ratio> {
  const { dependencies } = createTestDependencies()
  // `openConnection` still does its part, but the function it is given answers with `reply()` from
  // memory, so no network time enters the figure.
  dependencies.request.apiRequest = ({ url, signal }) => openConnection({ url, signal }, async () => reply())
  const model = getModel(settings, {}, { uuid: 'bench' }, dependencies)
  const sdk = createOpenAICompatible({
    name: 'bench',
    baseURL: ORVENNA_PROVIDER_SETTINGS.apiHost,
    includeUsage: true,
    fetch: async () => reply(),
  })

  const readWithLayer = () => model.chatStream(question, {})
  const readWithSdk = () => streamText({ model: sdk(settings.modelId), messages: question }).fullStream
  const times: [number, number][] = []
  // `time` gets functions rather than streams, so each measurement makes a request of its own and
  // includes its start.
  for (let round = 0; round < ROUNDS; round++) times.push([await time(readWithLayer), await time(readWithSdk)])
  const ours = median(times.map(([layer]) => layer))
  const theirs = median(times.map(([, floor]) => floor))
  // The ratio need not match the two times in `detail`. Pairs of 30/20, 60/50 and 33/30 ms have
  // the ratios 1.5, 1.2 and 1.1, whose median is 1.2, while the medians 33 and 30 ms would give
  // 1.1.
  return {
    name: `a reply of ${CHUNKS} chunks, against the SDK alone`,
    // Of pairs measured one after the other, since the machine has other things to do as well.
    ratio: median(times.map(([layer, floor]) => layer / floor)),
    limit: 1.5,
    detail: `${ours.toFixed(0)} ms, ${theirs.toFixed(0)} ms`,
  }
}

/** The hosted service has requests of its own, and its answers pass two more hands. */
async function streamFromHostedService(): Promise<Ratio> {
  const { dependencies } = createTestDependencies()
  dependencies.request.apiRequest = ({ url, signal }) => openConnection({ url, signal }, async () => reply())
  const platform = { type: 'desktop', platform: 'linux', os: 'Linux', version: '1.0.0' }
  // Both functions that can send are replaced for this comparison, so whichever a model uses, it
  // gets the same chunks from memory.
  dependencies.request.fetchWithOptions = createAfetch(platform, async () => reply())
  const choice = { provider: 'parlane-ai', modelId: settings.modelId }
  const hosted = getModel(choice, { serviceKey: 'bench' }, { uuid: 'bench' }, dependencies)
  const orvenna = getModel(settings, {}, { uuid: 'bench' }, dependencies)
  const times: [number, number][] = []
  for (let round = 0; round < ROUNDS; round++) {
    times.push([await time(() => hosted.chatStream(question, {})), await time(() => orvenna.chatStream(question, {}))])
  }
  return {
    name: `a reply of ${CHUNKS} chunks of the hosted service, against Orvenna's`,
    ratio: median(times.map(([ours, floor]) => ours / floor)),
    limit: 1.1,
    detail: `${median(times.map(([ours]) => ours)).toFixed(0)} ms, ${median(times.map(([, floor]) => floor)).toFixed(0)} ms`,
  }
}

/** The share of the 50 ms that a stop may take until the service notices it. */
async function stopInTime(): Promise<Ratio> {
  // The reply stalls after one text, so that the request is still open when the stop comes. The
  // check for `left` below depends on that.
  const service = await startModelService({ reply: () => [{ text: ['Well'] }, 'stall'] })
  const { dependencies } = createTestDependencies()
  // Kept before the property is replaced, since the new function would otherwise call itself.
  const send = dependencies.request.apiRequest
  dependencies.request.apiRequest = request =>
    send({ ...request, url: request.url.replace(ORVENNA_PROVIDER_SETTINGS.apiHost, `${service.origin}/v1`) })
  const model = getModel(settings, {}, { uuid: 'bench' }, dependencies)

  const delays: number[] = []
  for (let round = 0; round < STOPS; round++) {
    const stop = new AbortController()
    let stoppedAt = 0
    for await (const part of model.chatStream(question, { signal: stop.signal })) {
      // The loop does not break after the stop but reads on until the stream ends by itself, so
      // that only the signal can tell the service to leave off.
      if (part.type !== 'text-delta') continue
      stoppedAt = performance.now()
      stop.abort()
    }
    const ended = await service.requests.at(-1)?.ended
    if (ended?.how !== 'left') throw new Error('The service was not left')
    // Both times are read from the performance clock of this process, so they can be subtracted.
    // The slowest of all rounds counts: 25 ms would give a ratio of 0.5.
    delays.push(ended.at - stoppedAt)
  }
  await service.close()
  const slowest = Math.max(...delays)
  return {
    name: 'a stop reaches the service, of 50 ms',
    ratio: slowest / 50,
    limit: 1,
    detail: `${slowest.toFixed(1)} ms`,
  }
}

function reply(): Response {
  const writer = openAIChat.stream({ modelId: settings.modelId, stream: true, messages: [], toolNames: [] })
  let sent = 0
  const body = new ReadableStream<Uint8Array>({
    // Runs whenever the reader wants more. With 5000 chunks, the first call writes the beginning
    // and a word, calls 2 to 5000 write a word each, and call 5001 finds `sent` at 5000, writes
    // the end and closes.
    pull(controller) {
      if (sent === 0) controller.enqueue(toBytes(writer.begin()))
      if (sent++ < CHUNKS) return controller.enqueue(toBytes(writer.part({ type: 'text', text: ' word' })))
      controller.enqueue(toBytes(writer.end({ reason: 'stop', inputTokens: 2, outputTokens: CHUNKS })))
      controller.close()
    },
  })
  return new Response(body, { headers: { 'content-type': 'text/event-stream' } })
}

const encoder = new TextEncoder()
const toBytes = (frames: string | Uint8Array) => (typeof frames === 'string' ? encoder.encode(frames) : frames)

async function time(start: () => AsyncIterable<{ type: string; text?: string }>): Promise<number> {
  const before = performance.now()
  let characters = 0
  for await (const part of start()) if (part.type === 'text-delta') characters += part.text?.length ?? 0
  // Five characters times 5000 chunks make 25,000. A reply that lost or repeated text throws here
  // instead of giving a figure.
  if (characters !== CHUNKS * ' word'.length) throw new Error(`${characters} characters arrived`)
  return performance.now() - before
}

/**
 * Sorts the given array in place, so callers pass one they have just made with `map`. Of 15 values
 * it takes index 7, the middle one; of an even count the upper of the two in the middle; of none,
 * 0.
 */
const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1] ?? 0
