/** What it costs to draw a piece of an agent's reply that holds 300 steps already, and to open its chat. */
import type { CDPSession, Page } from 'playwright'
import type { MessageContentPart } from '../src/shared/session/message'
import { startProgram } from '../tests/app/program'
import { type StoredChat, storeChats, WORK_MODE } from '../tests/app/stored-chats'
import { startModelService } from '../tests/services/model-service'
import type { Ratio } from './ratio'

const ROUNDS = 5
const PIECES = 150
const PIECE_MS = 20
const STEPS = [3, 300] as const

export default async function bench(): Promise<Ratio[]> {
  const service = await startModelService()
  const program = await startProgram({ env: { PARLANE_ORVENNA_ORIGIN: service.origin } })
  const { page } = program
  try {
    await page.getByTestId('message-input').waitFor()
    // Six rounds with two chats each, and `None`, make 13 chats. A round needs fresh ones because
    // `goOn` changes the reply that it continues.
    const rounds = Array.from({ length: ROUNDS + 1 }, (_, round) => round)
    await storeChats(page, [
      { id: 'none', name: 'None' },
      ...rounds.flatMap(round => STEPS.map(steps => createChat(steps, round))),
    ])
    const session = await page.context().newCDPSession(page)
    // With `threadTicks`, durations count the thread's processor time, so waiting and other
    // programs add nothing to them.
    await session.send('Performance.enable', { timeDomain: 'threadTicks' })
    const works = { 3: [] as Work[], 300: [] as Work[] }
    for (const round of rounds) {
      for (const steps of STEPS) {
        // Must be in place before `goOn` clicks retry, which asks for the reply. The text becomes
        // 150 times "word " and then "end", and `goOn` recognises the beginning and the end of the
        // reply by these words.
        service.script([
          { pause: 300 },
          ...Array(PIECES)
            .fill([{ text: 'word ' }, { pause: PIECE_MS }])
            .flat(),
          { text: 'end' },
        ])
        const work = await goOn(page, session, `steps-${steps}-${round}`)
        if (round) works[steps].push(work) // The first one also loads what talks to models.
      }
    }
    const toRatio = (name: string, part: keyof Work, limit: number): Ratio => {
      // The chat with 3 steps is the floor; what its drawing costs is the cost of any reply,
      // however short.
      const [floor, ours] = [median(works[3].map(work => work[part])), median(works[300].map(work => work[part]))]
      return { name, ratio: ours / floor, limit, detail: `${ours.toFixed(2)} to ${floor.toFixed(2)} ms of work` }
    }
    return [
      toRatio('a piece of a reply with 300 steps, to one with 3', 'piece', 2),
      toRatio('opening a chat whose last reply has 300 steps, to one with 3', 'opening', 1.5),
    ]
  } finally {
    await program.stop()
    await service.close()
  }
}

/** In milliseconds of the page's own thread. */
interface Work {
  opening: number
  piece: number
}

/** Opens a chat and lets its reply, which has failed after its steps, go on. */
async function goOn(page: Page, session: CDPSession, id: string): Promise<Work> {
  // Goes through the empty chat and waits until no message is left, so that opening always starts
  // from a page without any.
  await page.evaluate(() => location.assign('#/session/none'))
  await page.getByRole('article').first().waitFor({ state: 'detached' })
  const start = await readWork(session)
  await page.evaluate(id => location.assign(`#/session/${id}`), id)
  const retry = page.getByTestId('message-error-retry')
  await retry.waitFor()
  await page.waitForTimeout(500) // what is drawn ahead belongs to it
  const opened = await readWork(session)
  await retry.click()
  // Two words on the page mean that the reply is under way, so the cost of the click and of the
  // request stays out of the figure for pieces.
  await page.getByRole('article').last().filter({ hasText: 'word word' }).waitFor()
  const begun = await readWork(session)
  await page.getByRole('article').last().filter({ hasText: 'word end' }).waitFor()
  // The work between the two readings is spread over the pieces: 300 ms for 150 of them are 2 ms
  // each.
  return { opening: opened - start, piece: ((await readWork(session)) - begun) / PIECES }
}

/**
 * The metric is a running total in seconds, so callers subtract two readings. Were it missing, NaN
 * would spoil the ratio visibly, where a zero could pass for a measurement.
 */
async function readWork(session: CDPSession): Promise<number> {
  const { metrics } = await session.send('Performance.getMetrics')
  return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN) * 1000
}

const median = (values: readonly number[]) => values.toSorted((one, other) => one - other)[values.length >> 1] ?? 0

function createChat(steps: number, round: number): StoredChat {
  const id = `steps-${steps}-${round}`
  // Parts go in threes: a thought, a text, a tool call. The second condition makes the last two
  // parts tool calls at either length: 3 steps are a thought and two calls, and 300 are 100
  // thoughts, 99 texts and 101 calls. Both chats thus end alike, and differ in what stands before.
  const contentParts = Array.from({ length: steps }, (_, index): MessageContentPart => {
    if (index % 3 === 0) return { type: 'reasoning', text: `A thought about step ${index}`, duration: 2500 }
    if (index % 3 === 1 && index < steps - 2) return { type: 'text', text: `Now I do **step ${index}**.` }
    const [args, result] = [{ path: `file-${index}` }, { content: 'A line of a file\n'.repeat(50) }]
    return { type: 'tool-call', state: 'result', toolCallId: `${id}-${index}`, toolName: 'read_file', args, result }
  })
  // The error on the reply is what `goOn` relies on to find a retry button.
  return {
    id,
    name: id,
    settings: WORK_MODE,
    messages: [
      { id: `${id}-question`, role: 'user', contentParts: [{ type: 'text', text: 'Go' }] },
      { id: `${id}-reply`, role: 'assistant', isStreamingMode: true, contentParts, error: 'API Error: x' },
    ],
  }
}
