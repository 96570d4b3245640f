// Writes messages in the real window while replies are being written, and disturbs their delivery at some random moment:
// a reply is stopped or fails, the page is loaded anew, the program is closed or killed. In the end every message must
// stand in its chat once and with no more than one answer, and the chat must take the next one.
import { setTimeout as wait } from 'node:timers/promises'
import { createMessage } from '../../src/shared/session/message'
import type { ChatPage, ShownMessage } from '../app/chat-page'
import { until } from '../app/desktop'
import { storeChats, WORK_MODE } from '../app/stored-chats'
import type { Reply } from '../services/replies'
import { type DisturbedProgram, playRounds } from './disturbed-program'
import { killBrowser } from './kill-browser'

type Disturbance = 'none' | 'stop' | 'load the page anew' | 'close the program' | 'kill the program'

const random = (limit: number) => Math.floor(Math.random() * limit)

export default function soak(rounds: number): Promise<void> {
  return playRounds(rounds, {
    reply: ({ messages }) => answer(messages.findLast(({ role }) => role === 'user')?.text ?? ''),
    prepare(program) {
      const chats = Array.from({ length: rounds }, (_, round) => {
        const greeting = { ...createMessage('assistant', 'Hello'), id: `greeting-${round}` }
        return { name: `Chat ${round}`, messages: [greeting], settings: WORK_MODE }
      })
      return storeChats(program.page, chats)
    },
    plan: round => ({
      round,
      disturbance: chooseDisturbance(round),
      delay: random(1000),
      count: 2 + random(3),
      isSteered: random(3) === 0,
    }),
    play: playRound,
  })
}

/** Some take their time, and some fail. */
function answer(question: string): Reply {
  const text = `to ${question.split('\n').at(-1)}`
  if (question.includes('next')) return text
  const chance = random(10)
  if (chance === 0) return { status: 400 }
  if (chance === 1) return [{ text }, { error: 'broken', status: 400 }]
  return [{ pause: random(200) }, { text }, { pause: random(400) }, { text: '.' }]
}

/** Starting the program takes longer than all else, so few rounds do. */
function chooseDisturbance(round: number): Disturbance {
  if (round % 10 === 4) return 'kill the program'
  if (round % 20 === 9) return 'close the program'
  if (round % 10 === 7) return 'load the page anew'
  return random(2) ? 'stop' : 'none'
}

interface Plan {
  round: number
  disturbance: Disturbance
  delay: number
  count: number
  isSteered: boolean
}

async function playRound(program: DisturbedProgram, plan: Plan): Promise<void> {
  const { round, disturbance, delay, count, isSteered } = plan
  const address = `#/session/chat-${round}`
  const texts = Array.from({ length: count + 1 }, (_, index) => `${round}.${index}`)
  const { chat } = program
  await program.page.evaluate(hash => location.assign(hash), address)
  await program.page.locator(`#greeting-${round}`).waitFor()
  await chat.send(texts[0] ?? '')
  await chat.see(messages => messages.some(({ text }) => text === texts[0]))
  for (const text of texts.slice(1)) {
    await chat.send(text)
    await until(async () => (await program.page.getByTestId('message-input').inputValue()) === '')
  }
  if (isSteered) await chat.press('queued-message-steer', random(count))
  await wait(delay)

  switch (disturbance) {
    case 'stop':
      await chat.press('message-stop')
      break
    case 'load the page anew':
      await program.page.reload()
      break
    case 'close the program':
      await program.closeAndStart()
      break
    case 'kill the program':
      await wait(100)
      await program.killAndStart(killBrowser)
      break
  }
  const after = program.chat
  await after.open(address)
  const messages = await sendAllThatWait(after)
  check(messages, texts, plan)

  await after.send(`next ${round}`)
  await after.see(shown => shown.at(-1)?.text === `to next ${round}` && !shown.at(-1)?.generating)
}

/** People press "Send now" whenever the queue has paused. A message leaves it only when it has been answered. */
function sendAllThatWait(chat: ChatPage): Promise<ShownMessage[]> {
  return until(async () => {
    await chat.press('queued-message-send-now')
    const isWaiting = await chat.page.evaluate(() => localStorage.getItem('parlane-message-queue-state') !== null)
    const messages = await chat.read()
    return isWaiting || messages.some(({ generating }) => generating) ? null : messages
  })
}

function check(messages: readonly ShownMessage[], texts: readonly string[], { disturbance, isSteered }: Plan): void {
  const sent = messages.filter(({ role }) => role === 'user').map(({ text }) => text)
  const inOrder = isSteered ? sent.toSorted() : sent
  if (inOrder.join() !== texts.join()) throw new Error(`Sent were ${sent}`)
  const roles = messages.map(({ role }) => role)
  const isAnsweredTwice = roles.some((role, index) => role === 'assistant' && roles[index - 1] === 'assistant')
  if (isAnsweredTwice) throw new Error('A message was answered twice')
  // The first one didn't wait: a reply that is cut off before its first word leaves it alone.
  const isUnanswered = messages.some(
    ({ role, text }, index) => role === 'user' && text !== texts[0] && roles[index + 1] !== 'assistant',
  )
  if (isUnanswered && disturbance !== 'stop' && !isSteered) throw new Error('A message was not answered')
}
