// People set up their tools in the files of their shell, which a program started from the desktop never reads.
import { type ChildProcess, spawn } from 'node:child_process'
import { userInfo } from 'node:os'

const LONGEST_READ = 15_000
/** What a shell prints before and after is no part of its environment. */
const MARK = '_PARLANE_ENVIRONMENT_'
/** Else the one may wait for an answer, and the other ends the shell where there is no terminal. */
const NO_QUESTIONS = { DISABLE_AUTO_UPDATE: 'true', ZSH_TMUX_AUTOSTART: 'false' }

let reading: Promise<NodeJS.ProcessEnv> | null = null

/** The variables that the user's login shell sets: read once for all who ask, and anew after a failure. */
export function getLoginShellEnvironment(): Promise<NodeJS.ProcessEnv> {
  reading ??= readLoginShellEnvironment().catch(error => {
    reading = null
    throw error
  })
  return reading
}

/** Takes as long as people's shells do, which may be seconds. */
export async function readLoginShellEnvironment(timeLimit = LONGEST_READ): Promise<NodeJS.ProcessEnv> {
  if (process.platform === 'win32') return process.env
  const shell = process.env.SHELL || userInfo().shell || '/bin/sh'
  // In a session of its own, as an interactive shell would take over the terminal that we were started in.
  const child = spawn(shell, ['-ilc', `printf ${MARK}; command env -0; printf ${MARK}; exit`], {
    detached: true,
    env: { ...process.env, ...NO_QUESTIONS },
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  return new Promise((resolve, reject) => {
    let output = ''
    const timer = setTimeout(() => {
      reject(new Error(`${shell} did not start within ${timeLimit} ms`))
      endGroup(child)
    }, timeLimit)
    child.stdout.setEncoding('utf8').on('data', piece => {
      output += piece
      const [, variables, end] = output.split(MARK)
      if (variables === undefined || end === undefined) return
      // Whatever the shell does now, such as keeping its output open for a program in the background, holds up nobody.
      clearTimeout(timer)
      child.stdout.destroy()
      resolve(parseVariables(variables))
    })
    const failed = (error: Error) => {
      clearTimeout(timer)
      reject(error)
    }
    child.on('error', failed)
    child.on('close', code => failed(new Error(`${shell} ended with ${code} and named no environment`)))
  })
}

function endGroup({ pid }: ChildProcess): void {
  try {
    if (pid !== undefined) process.kill(-pid, 'SIGKILL')
  } catch {
    // It has ended by itself, and only a program that left the group holds its output open.
  }
}

function parseVariables(text: string): Record<string, string> {
  const lines = text.split('\0').filter(line => line.includes('='))
  return Object.fromEntries(lines.map(line => [line.slice(0, line.indexOf('=')), line.slice(line.indexOf('=') + 1)]))
}
