import type { LanguageModelV4, LanguageModelV4StreamPart } from '@ai-sdk/provider'
import { wrapLanguageModel } from 'ai'

/**
 * Makes one piece of the pieces of text that are there at the same time. A fast service packs many into one delivery, and
 * everything behind this point costs as much for a word as for a page. Between two pieces the page can draw and answer.
 */
export function withJoinedDeltas(model: LanguageModelV4): LanguageModelV4 {
  return wrapLanguageModel({
    model,
    middleware: {
      specificationVersion: 'v4',
      async wrapStream({ doStream }) {
        const { stream, ...result } = await doStream()
        return { ...result, stream: joinDeltas(stream) }
      },
    },
  })
}

/** About half of the time between two drawings of a window. */
const LONGEST_STRETCH_MS = 8

function joinDeltas(stream: ReadableStream<LanguageModelV4StreamPart>): ReadableStream<LanguageModelV4StreamPart> {
  const reader = stream.getReader()
  const readNext = () => {
    const reading = reader.read()
    reading.catch(() => {}) // Whoever waits for it gets the failure too.
    return reading
  }
  let next = readNext()

  async function joinFollowing(first: Delta): Promise<Delta> {
    const start = performance.now()
    const pause = nextTask()
    let joined = first
    for (;;) {
      // A failure is for the next reader: what came before it goes out first.
      const result = await Promise.race([next.catch(() => undefined), pause])
      if (!result || result.done || !isDelta(result.value) || !continues(joined, result.value)) return joined
      joined = { ...joined, delta: joined.delta + result.value.delta }
      next = readNext()
      // As long as more is there already, nothing else would get its turn.
      if (performance.now() - start > LONGEST_STRETCH_MS) {
        await pause
        return joined
      }
    }
  }

  return new ReadableStream<LanguageModelV4StreamPart>(
    {
      async pull(controller) {
        const { done, value } = await next
        if (done) return controller.close()
        next = readNext()
        controller.enqueue(isDelta(value) ? await joinFollowing(value) : value)
      },
      cancel: reason => reader.cancel(reason),
    },
    { highWaterMark: 0 },
  )
}

type Delta = Extract<LanguageModelV4StreamPart, { type: 'text-delta' | 'reasoning-delta' | 'tool-input-delta' }>

const isDelta = (part: LanguageModelV4StreamPart): part is Delta =>
  part.type === 'text-delta' || part.type === 'reasoning-delta' || part.type === 'tool-input-delta'

/** What a provider attaches to a piece belongs to that piece. */
function continues(joined: Delta, next: Delta): boolean {
  return next.type === joined.type && next.id === joined.id && !next.providerMetadata
}

/** A timer would wait for some milliseconds each time. */
function nextTask(): Promise<void> {
  return new Promise(resolve => {
    const { port1, port2 } = new MessageChannel()
    port1.addEventListener('message', () => {
      port1.close()
      resolve()
    })
    port1.start()
    port2.postMessage(null)
  })
}
