// Lets a model run commands in the real window and disturbs them at some random moment: the reply is stopped, the page is
// loaded anew, the program is closed or killed. No command may run twice or go on running, and every chat must go on.
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { createMessage } from '../../src/shared/session/message'
import { until } from '../app/desktop'
import { storeChats, WORK_MODE } from '../app/stored-chats'
import type { Reply } from '../services/replies'
import { type DisturbedProgram, playRounds } from './disturbed-program'
import { killBrowser } from './kill-browser'

type Disturbance = 'none' | 'stop' | 'load the page anew' | 'close the program' | 'kill the program'

interface Plan {
  round: number
  disturbance: Disturbance
  delay: number
}

const random = (limit: number) => Math.floor(Math.random() * limit)

export default async function soak(rounds: number): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'parlane-soak-runs-'))
  try {
    await playRounds(rounds, {
      reply: ({ messages }) => answer(folder, messages.at(-1)?.role, messages.findLast(isAsked)?.text ?? ''),
      prepare(program) {
        const chats = Array.from({ length: rounds }, (_, round) => ({
          name: `Chat ${round}`,
          messages: [{ ...createMessage('assistant', 'Hello'), id: `greeting-${round}` }],
          settings: { ...WORK_MODE, workingDirectories: [folder], ...(isOnHost(round) && FULL_ACCESS) },
        }))
        return storeChats(program.page, chats)
      },
      plan: round => ({ round, disturbance: chooseDisturbance(round), delay: random(3000) }),
      play: (program, plan) => playRound(program, plan, folder),
    })
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

const isAsked = ({ role }: { role: string }) => role === 'user'

/** Every other chat runs its commands without a closed room. */
const isOnHost = (round: number) => round % 2 === 1
const FULL_ACCESS = { commandApprovalMode: 'full_access' } as const

/** The seconds tell the processes of one round from all others, also of a second test beside this one. */
const secondsOf = (round: number) => `1.${process.pid}${String(round).padStart(4, '0')}`

function answer(folder: string, lastRole: string | undefined, question: string): Reply {
  const [, kind, round] = /(work|next) (\d+)$/.exec(question) ?? []
  if (kind !== 'work' || lastRole === 'tool') return `to ${kind} ${round}`
  const command = `echo run >> '${folder}/${round}'; sleep ${secondsOf(Number(round))}; echo end >> '${folder}/${round}'`
  return [{ pause: random(300) }, { toolCall: 'run_command', input: { command } }]
}

/** Starting the program takes longer than all else, so few rounds do. */
function chooseDisturbance(round: number): Disturbance {
  if (round % 10 === 4 || round % 20 === 13) return 'kill the program'
  if (round % 20 === 9) return 'close the program'
  if (round % 5 === 2) return 'load the page anew'
  return random(4) ? 'stop' : 'none'
}

async function playRound(program: DisturbedProgram, { round, disturbance, delay }: Plan, folder: string) {
  const address = `#/session/chat-${round}`
  await program.page.evaluate(hash => location.assign(hash), address)
  await program.page.locator(`#greeting-${round}`).waitFor()
  await program.chat.send(`work ${round}`)
  await program.chat.see(messages => messages.some(({ text }) => text === `work ${round}`))
  await wait(delay)
  switch (disturbance) {
    case 'none':
      await program.chat.see(messages => messages.at(-1)?.text.includes(`to work ${round}`) ?? false)
      break
    case 'stop':
      await program.chat.press('message-stop')
      break
    case 'load the page anew':
      await program.page.reload()
      break
    case 'close the program':
      await program.closeAndStart()
      break
    case 'kill the program':
      await program.killAndStart(killBrowser)
      break
  }
  await until(async () => !isRunning(round))

  const { chat } = program
  await chat.open(address)
  await chat.send(`next ${round}`)
  await chat.see(shown => shown.at(-1)?.text === `to next ${round}` && !shown.at(-1)?.generating)
  const lines = readLines(join(folder, String(round)))
  const isWhole = lines.join() === 'run,end'
  if (disturbance === 'none' ? !isWhole : !isWhole && lines.join() !== 'run' && lines.length)
    throw new Error(`The command wrote "${lines}"`)
  if (isRunning(round)) throw new Error('A command runs again')
}

function readLines(file: string): string[] {
  try {
    return readFileSync(file, 'utf8').trimEnd().split('\n')
  } catch {
    return [] // it was stopped before it began
  }
}

function isRunning(round: number): boolean {
  return readdirSync('/proc').some(name => {
    try {
      return /^\d+$/.test(name) && readFileSync(`/proc/${name}/cmdline`, 'utf8').includes(`sleep\0${secondsOf(round)}`)
    } catch {
      return false // it has just ended
    }
  })
}
