// Sends messages in the real window and disturbs each reply at some random moment: it is stopped, its service fails, the
// page is loaded anew, the program is closed or killed. Each time the chat must show what had arrived, must not wait for
// a reply that nobody writes, and must take the next message.
import { setTimeout as wait } from 'node:timers/promises'
import type { ShownMessage } from '../app/chat-page'
import type { Reply } from '../services/replies'
import { type DisturbedProgram, playRounds } from './disturbed-program'

const words = (count: number) => Array.from({ length: count }, (_, index) => `w${index} `)

/** What a service can do to a reply. The first ones keep it in one of its stages until somebody ends it. */
const endless: Record<string, Reply> = {
  'never answers': ['stall'],
  'falls silent after a word': [{ text: words(1) }, 'stall'],
  'thinks and thinks': { steps: [{ reasoning: words(9000) }], pace: 2 },
  'writes and writes': { steps: [{ text: words(9000) }], pace: 2 },
  'is overloaded': { status: 503 },
}
const ending: Record<string, Reply> = {
  answers: { steps: [{ text: words(50) }], pace: 2 },
  refuses: { status: 400 },
  'is cut off': [{ text: words(50) }, 'break'],
  'fails on the way': [{ text: words(50) }, { error: 'broken', status: 400 }],
}

const stops = ['stop it', 'stop it twice'] as const
type Disturbance =
  (typeof stops)[number] | 'let it end' | 'load the page anew' | 'close the program' | 'kill the program'

export default function soak(rounds: number): Promise<void> {
  let reply: Reply = ''
  return playRounds(rounds, {
    reply({ messages }) {
      // A message whose reply never began goes out together with the next one.
      const next = /next (\d+)\s*$/.exec(messages.findLast(({ role }) => role === 'user')?.text ?? '')
      return next ? `answer ${next[1]}` : reply
    },
    plan(round) {
      const disturbance = chooseDisturbance(round)
      const kinds = disturbance === 'let it end' ? ending : { ...endless, ...ending }
      const service = choose(Object.keys(kinds))
      reply = kinds[service] ?? ''
      return { round, service, disturbance, delay: Math.round(Math.random() ** 3 * 500) }
    },
    async play(program, plan) {
      if (plan.round % 25 === 0) await program.chat.goHome()
      await playRound(program, plan)
    },
  })
}

/** Starting the program takes longer than all else, so few rounds do. */
function chooseDisturbance(round: number): Disturbance {
  if (round % 15 === 4) return 'close the program'
  if (round % 15 === 9) return 'kill the program'
  if (round % 15 === 14) return 'load the page anew'
  return choose([...stops, 'let it end'])
}

async function playRound(
  program: DisturbedProgram,
  { round, disturbance, delay }: { round: number; disturbance: Disturbance; delay: number },
): Promise<void> {
  const question = `question ${round}`
  const isSent = (messages: ShownMessage[]) => messages.some(({ text }) => text === question)
  const replyIn = (messages: ShownMessage[]) => messages[messages.findIndex(({ text }) => text === question) + 1]
  const { chat } = program
  await chat.send(question)
  await chat.see(isSent)
  const address = await chat.getAddress()
  await wait(delay)
  const arrived = replyIn(await chat.read())?.text ?? ''

  switch (disturbance) {
    case 'stop it':
      await chat.press('message-stop')
      break
    case 'stop it twice':
      await Promise.all([chat.press('message-stop'), chat.press('message-stop')])
      break
    case 'load the page anew':
      await program.page.reload()
      break
    case 'close the program':
      await program.closeAndStart()
      break
    case 'kill the program':
      await wait(2500) // What arrived in the last two seconds may be lost.
      await program.killAndStart()
      break
  }
  const after = program.chat
  await after.open(address)

  const isSettled = (messages: ShownMessage[]) => isSent(messages) && !messages.some(({ generating }) => generating)
  // Thoughts are folded away in the end.
  const mustStay = arrived.startsWith('w0') ? arrived : ''
  await after.see(messages => isSettled(messages) && (replyIn(messages)?.text.startsWith(mustStay) ?? !mustStay))
  await after.send(`next ${round}`)
  await after.see(messages => isSettled(messages) && messages.at(-1)?.text === `answer ${round}`)
}

function choose<Choice>(choices: readonly Choice[]): Choice {
  const choice = choices[Math.floor(Math.random() * choices.length)]
  if (choice === undefined) throw new Error('Nothing to choose from')
  return choice
}
