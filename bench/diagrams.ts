// What it costs to open a chat full of diagrams, against code in their place, and whether the largest holds up the page.
import { startProgram } from '../tests/app/program'
import { watchQuietly } from '../tests/app/quiet-page'
import { type StoredChat, storeChats } from '../tests/app/stored-chats'
import type { Ratio } from './ratio'

const ROUNDS = 7
const KINDS = ['mermaid', 'text'] as const

export default async function bench(): Promise<Ratio[]> {
  const program = await startProgram()
  try {
    await program.page.getByTestId('message-input').waitFor()
    const rounds = Array.from({ length: ROUNDS + 1 }, (_, round) => round)
    await storeChats(program.page, [
      { id: 'none', name: 'None' },
      ...rounds.flatMap(round => KINDS.map(kind => createChat(`${kind}-${round}`, kind, 50, index => [round, index]))),
      createChat('largest', 'mermaid', 1, () => Array.from({ length: 480 }, (_, index) => index)),
    ])
    const page = await watchQuietly(program)
    /** The work of the page's thread until everything in view is drawn. */
    const open = async (id: string): Promise<number[]> => {
      await page.evaluate(`location.assign('#/session/none')`)
      await page.evaluate(waitUntil(`!document.querySelector('[role=article], article')`))
      return page.measureWork(async () => {
        await page.evaluate(`location.assign('#/session/${id}')`)
        await page.evaluate(
          waitUntil(`document.getElementById('${id}-last')?.checkVisibility({ visibilityProperty: true })
          && document.querySelector('.diagram, pre') && !document.querySelector('.drawing-placeholder')`),
        )
        await page.evaluate('new Promise(resolve => setTimeout(resolve, 500))') // what is drawn ahead belongs to it
      })
    }
    const works = { mermaid: [] as number[], text: [] as number[] }
    for (const round of rounds) {
      for (const kind of KINDS) {
        const work = await open(`${kind}-${round}`)
        if (round) works[kind].push(work.reduce((total, time) => total + time, 0)) // The first one also loads the code.
      }
    }
    const [ours, floor] = [median(works.mermaid), median(works.text)]
    const [longest = 0] = await open('largest')
    return [
      {
        name: 'opening a chat of 50 diagrams, to one of 50 code blocks',
        ratio: ours / floor,
        limit: 1.3,
        detail: `${ours.toFixed(0)} to ${floor.toFixed(0)} ms of work`,
      },
      {
        name: 'the longest work of the page while 480 boxes are drawn, of 50 ms',
        ratio: longest / 50,
        limit: 1,
        detail: `${longest.toFixed(0)} ms`,
      },
    ]
  } finally {
    await program.stop()
  }
}

const waitUntil = (condition: string) =>
  `(async () => { while (!(${condition})) await new Promise(requestAnimationFrame) })()`

const median = (values: readonly number[]) => values.toSorted((one, other) => one - other)[values.length >> 1] ?? 0

/** Each message holds one flowchart of its own, or its code. */
function createChat(id: string, kind: string, count: number, nameBoxes: (index: number) => number[]): StoredChat {
  const messages = Array.from({ length: count }, (_, index) => {
    const names = nameBoxes(index)
    const arrows = names.map((name, place) => `  A${place}[Box ${name}] --> A${place + 1}{Is it ${place}?}`)
    const text = `\`\`\`${kind}\nflowchart TD\n${arrows.join('\n')}\n\`\`\``
    const messageId = index === count - 1 ? `${id}-last` : `${id}-${index}`
    return { id: messageId, role: 'assistant' as const, contentParts: [{ type: 'text' as const, text }] }
  })
  return { id, name: id, messages }
}
