// A desktop of its own for tests that look at the window from outside: an X server in memory with a window manager.
import { type ChildProcess, execFile, spawn } from 'node:child_process'
import { once } from 'node:events'
import { promisify } from 'node:util'
import { describe } from 'vitest'
import { findProgram } from '../../scripts/chromium.mjs'

const run = promisify(execFile)
const NEEDED = ['Xvfb', 'openbox', 'wmctrl', 'xdotool', 'import']

/** Skips the tests, and says why, where programs that they need are missing. */
export function describeDesktop(name: string, tests: () => void): void {
  const missing = NEEDED.filter(program => !findProgram(program))
  if (missing.length) describe.skip(`${name} (not tested, as this machine lacks ${missing.join(', ')})`, tests)
  else describe(name, tests)
}

export interface Desktop {
  /** For the program's environment. */
  env: { DISPLAY: string }
  /** The program's visible window; null while it is hidden or closed. */
  findWindow(): Promise<WindowSeen | null>
  /** Presses keys as a person does: "alt+grave". */
  press(keys: string): Promise<void>
  /** Presses the left button at the first point, and lets it go at the last. */
  drag(...points: [x: number, y: number][]): Promise<void>
  doubleClick(x: number, y: number): Promise<void>
  screenshot(file: string): Promise<void>
  stop(): Promise<void>
}

export interface WindowSeen {
  id: string
  x: number
  y: number
  width: number
  height: number
  title: string
  focused: boolean
}

export async function startDesktop(width = 1280, height = 900): Promise<Desktop> {
  // Without "-noreset" the server starts anew, and drops whoever connects just then, when its last client leaves.
  const options = ['-displayfd', '3', '-screen', '0', `${width}x${height}x24`, '-noreset', '-nolisten', 'tcp']
  const server = spawn('Xvfb', options, { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] })
  const [number] = await once(server.stdio[3] as NodeJS.ReadableStream, 'data')
  const env = { DISPLAY: `:${String(number).trim()}` }
  const ask = async (program: string, ...args: string[]) =>
    (await run(program, args, { env: { ...process.env, ...env } })).stdout
  const manager = spawn('openbox', { stdio: 'ignore', env: { ...process.env, ...env } })
  await until(() => ask('wmctrl', '-m').catch(() => null))

  return {
    env,
    async findWindow() {
      const line = (await ask('wmctrl', '-lGx')).split('\n').find(text => text.includes('.Parlane '))
      if (!line) return null
      const [id = '', , x, y, w, h, , , ...title] = line.split(/\s+/)
      const active = await ask('xdotool', 'getactivewindow').catch(() => '') // there may be none
      return {
        id,
        x: Number(x),
        y: Number(y),
        width: Number(w),
        height: Number(h),
        title: title.join(' '),
        focused: Number(active) === Number(id),
      }
    },
    press: async keys => void (await ask('xdotool', 'key', keys)),
    async drag([x, y], ...points) {
      await ask('xdotool', 'mousemove', `${x}`, `${y}`, 'mousedown', '1')
      for (const [nextX, nextY] of points) await ask('xdotool', 'mousemove', `${nextX}`, `${nextY}`)
      await ask('xdotool', 'mouseup', '1')
    },
    async doubleClick(x, y) {
      await ask('xdotool', 'mousemove', `${x}`, `${y}`, 'click', '--repeat', '2', '--delay', '50', '1')
    },
    screenshot: async file => void (await ask('import', '-window', 'root', file)),
    async stop() {
      await end(manager)
      await end(server)
    },
  }
}

/** Waits until the question is answered with yes, or with anything that is there, and gives the answer. */
export async function until<Answer>(ask: () => Promise<Answer>): Promise<NonNullable<Answer>> {
  for (const deadline = Date.now() + 20_000; Date.now() < deadline; ) {
    const answer = await ask()
    if (answer) return answer
    await new Promise(resolve => setTimeout(resolve, 30))
  }
  throw new Error(`Did not come true: ${ask}`)
}

async function end(child: ChildProcess): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return
  child.kill()
  await once(child, 'exit')
}
