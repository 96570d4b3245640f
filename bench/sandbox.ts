// A confined command that the page asks for, against the same one under plain `bwrap`; and what a long output costs.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync, readFileSync } from 'node:fs'
import { setTimeout } from 'node:timers/promises'
import type { Channels } from '../src/shared/channels/channels'
import { type Program, startProgram } from '../tests/app/program'
import type { Ratio } from './ratio'

const ROUNDS = 60
/** The program makes ready for the next command, as it does while a model writes that. */
const PAUSE_MS = 50
const MOST_MEMORY = 30
const MB = 1024 // kilobytes, as the system counts memory

export default async function bench(): Promise<Ratio[]> {
  const program = await startProgram()
  const ask = <Name extends keyof Channels>(name: Name, ...call: Parameters<Channels[Name]>) =>
    program.page.evaluate(
      async call => {
        const started = performance.now()
        const reply = await (globalThis as any).parlaneBridge.invoke(...call)
        return { reply, time: performance.now() - started }
      },
      [name, ...call] as unknown[],
    )
  await ask('sandbox:init-temp', { sessionId: 'bench' })
  const command = { command: 'true', shell: 'bash', sessionId: 'bench' }

  const [ours, plain]: [number[], number[]] = [[], []]
  for (let round = 0; round <= ROUNDS; round++) {
    const { reply, time } = await ask('sandbox:run-command', command)
    if (reply.exitCode !== 0) throw new Error(`The command failed: ${reply.stderr}`)
    await setTimeout(PAUSE_MS)
    const floor = await runPlain()
    if (!round) continue // the first one also loads what confines it
    ours.push(time)
    plain.push(floor)
  }

  const memory = await measureMemory(program, async () => {
    const code = { language: 'bash', code: 'seq 12650000', sessionId: 'bench' } as const
    const { reply } = await ask('sandbox:exec-code', code)
    if (reply.exitCode !== 0) throw new Error(`The command failed: ${reply.stderr}`)
  })
  await program.stop()
  const [time, floor] = [median(ours), median(plain)]
  return [
    {
      name: 'a confined `true` over its channel, to plain bwrap',
      ratio: time / floor,
      limit: 2, // each large folder that others keep in the temporary one adds a third of a millisecond
      detail: `${time.toFixed(0)} ms, bare ${floor.toFixed(0)} ms`,
    },
    {
      name: `memory for 100 MB of output, to ${MOST_MEMORY} MB`,
      ratio: memory / MOST_MEMORY,
      limit: 1,
      detail: `${memory.toFixed(0)} MB`,
    },
  ]
}

async function runPlain(): Promise<number> {
  const started = performance.now()
  const room = ['--ro-bind', '/', '/', '--dev', '/dev', '--unshare-pid', '--proc', '/proc', '--die-with-parent']
  const child = spawn('bwrap', [...room, 'bash'])
  child.stdin.end('true\n')
  const [code] = await once(child, 'close')
  if (code !== 0) throw new Error(`bwrap ended with ${code}`)
  return performance.now() - started
}

/** By how many megabytes the main process grows at most. */
async function measureMemory({ userData }: Program, work: () => Promise<void>): Promise<number> {
  const read = (pid: string, file: string) => {
    try {
      return readFileSync(`/proc/${pid}/${file}`, 'utf8')
    } catch {
      return '' // it has just ended
    }
  }
  const isOurs = (pid: string) => /^[^\0]*node\0/.test(read(pid, 'cmdline')) && read(pid, 'cmdline').includes(userData)
  const pid = readdirSync('/proc').find(name => /^\d+$/.test(name) && isOurs(name)) ?? ''
  const rss = () => Number(/VmRSS:\s*(\d+)/.exec(read(pid, 'status'))?.[1]) / MB
  const before = rss()
  let most = before
  const timer = setInterval(() => {
    most = Math.max(most, rss())
  }, 5)
  await work()
  clearInterval(timer)
  if (Number.isNaN(most)) throw new Error('The main process was not found')
  return most - before
}

const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0
