/**
 * A fast model writes into a very long chat: whether the window stays responsive, and whether the reply is complete soon
 * after its last piece has arrived.
 */
import type { Message } from '../src/shared/session/message'
import { ChatPage, type ShownMessage } from '../tests/app/chat-page'
import { startProgram } from '../tests/app/program'
import { storeChats } from '../tests/app/stored-chats'
import { startModelService } from '../tests/services/model-service'
import type { Step } from '../tests/services/replies'
import { openAIChat } from '../tests/services/wire-formats/openai-chat'
import type { Ratio } from './ratio'

const MESSAGES = 5000
const PIECES_PER_SECOND = 2000
const SECONDS = 5
const BURST_MS = 25
const SETTINGS = { settings: { provider: 'orvenna', modelId: 'gpt-6-luna' } }
/** A longer stretch of work can be felt. */
const LONGEST_WORK_MS = 50
/** For the last write to the storage. */
const GRACE_MS = 100

export default async function bench(): Promise<Ratio[]> {
  const service = await startModelService({ reply: () => 'Ready.' })
  const program = await startProgram({ env: { PARLANE_ORVENNA_ORIGIN: service.origin } })
  const { page } = program
  const chat = new ChatPage(page)
  // The text has to match exactly and the message must no longer be generating. An empty list is
  // not done either.
  const isDone = (text: string) => (messages: ShownMessage[]) =>
    messages.at(-1)?.text === text && !messages.at(-1)?.generating
  await page.getByTestId('message-input').waitFor()
  await storeChats(page, [{ name: 'Long', messages: createMessages(), ...SETTINGS }])
  await chat.open('#/session/chat-0')
  await chat.send('Are you there?') // The first one also loads what talks to models.
  await chat.see(isDone('Ready.'))

  // Set only after the first question has its answer, so that one still gets "Ready." and the next
  // gets the long reply.
  service.script(writeFast())
  const browser = page.context().browser()
  // Not awaited yet: the page has to be watching before the question is sent, or the end of the
  // reply could pass unseen. The promise is awaited once tracing has begun.
  const completing = page.evaluate(whenCompleted)
  const start = Date.now()
  await chat.send('Go')
  await chat.see(messages => messages.at(-1)?.text.includes('word') ?? false)
  // Tracing starts when the first words are visible, so the work of sending the question is not in
  // the figures.
  await browser?.startTracing(page, { categories: ['toplevel'] })
  const completed = (await completing) - start
  const work = measureWork(JSON.parse(String(await browser?.stopTracing())))
  const { at = 0 } = (await service.requests.at(-1)?.ended) ?? {}
  // `at` counts from the start of this process, while `start` is a time of day, so `timeOrigin` is
  // added first. With an origin of 1,000,000, `at` of 7,200 and a start of 1,002,000, the last
  // piece came after 5,200 ms.
  const arrived = performance.timeOrigin + at - start
  await program.stop()
  await service.close()
  // A reply complete after 5,600 ms whose last piece came after 5,100 ms gives 5,500 / 5,100, or
  // about 1.08, which is just within the limit.
  return [
    {
      name: `a reply of ${PIECES_PER_SECOND * SECONDS} pieces is complete, against its last piece and ${GRACE_MS} ms`,
      ratio: (completed - GRACE_MS) / arrived,
      limit: 1.1,
      detail: `${completed} ms, last piece after ${arrived.toFixed(0)} ms; ${work.total.toFixed(0)} ms of work`,
    },
    {
      name: `the longest stretch of work meanwhile, of ${LONGEST_WORK_MS} ms`,
      ratio: work.longest / LONGEST_WORK_MS,
      limit: 1,
      detail: `${work.longest.toFixed(0)} ms`,
    },
  ]
}

interface TraceEvent {
  name: string
  ph: string
  pid: number
  tid: number
  /** Microseconds that the processor has worked, which other programs on the machine do not lengthen. */
  tdur?: number
  args: { name?: string }
}

/** What the page's own thread has done, in milliseconds. */
function measureWork({ traceEvents }: { traceEvents: TraceEvent[] }): { total: number; longest: number } {
  // There can be several renderer processes, each with a main thread of this name. Tasks are
  // matched by process and thread together, and the thread that worked most in total is taken for
  // the page.
  const pages = traceEvents.filter(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain')
  const works = pages.map(({ pid, tid }) => {
    const tasks = traceEvents.filter(event => event.pid === pid && event.tid === tid && event.name.endsWith('RunTask'))
    const times = tasks.map(({ tdur = 0 }) => tdur / 1000)
    // The 0 matters for a thread without tasks, where `Math.max` of nothing would be minus
    // infinity.
    return { total: times.reduce((sum, time) => sum + time, 0), longest: Math.max(0, ...times) }
  })
  return works.toSorted((one, other) => other.total - one.total)[0] ?? { total: 0, longest: 0 }
}

/** As many pieces as a real service packs into one delivery. */
function writeFast(): Step[] {
  const writer = openAIChat.stream({ modelId: 'fast', stream: true, messages: [], toolNames: [] })
  // 2000 pieces a second in bursts of 25 ms make 50 pieces each, and 5 seconds hold 200 bursts, so
  // 10,000 pieces in all. Both divisions must come out even: `Array.from` drops a fraction, and
  // the count in the figure's name would no longer hold.
  const burst = (PIECES_PER_SECOND * BURST_MS) / 1000
  const raw = Array.from({ length: burst }, (_, index) =>
    writer.part({ type: 'text', text: index ? 'word ' : '\n\nword ' }),
  ).join('')
  return Array.from({ length: (SECONDS * 1000) / BURST_MS }, () => [{ raw }, { pause: BURST_MS - 1 }]).flat()
}

const createMessages = (): Message[] =>
  Array.from({ length: MESSAGES }, (_, index) => ({
    id: `message-${index}`,
    role: index % 2 ? 'assistant' : 'user',
    timestamp: Date.now(),
    contentParts: [{ type: 'text', text: index % 2 ? `Answer ${index}` : 'A question of a few words' }],
  }))

/**
 * Runs inside the page, so it can use nothing else from this module. It gives a time of day, as
 * `start` is one too.
 */
function whenCompleted(): Promise<number> {
  return new Promise(resolve => {
    const observer = new MutationObserver(() => {
      const last = [...document.querySelectorAll('[data-testid="message-item"]')].at(-1)
      if (!last?.textContent?.includes('word') || last.ariaBusy === 'true') return
      observer.disconnect()
      resolve(Date.now())
    })
    // Attributes are watched as well, since the change of `aria-busy` may be the last thing that
    // happens to the reply.
    observer.observe(document.body, { subtree: true, childList: true, attributes: true, characterData: true })
  })
}
