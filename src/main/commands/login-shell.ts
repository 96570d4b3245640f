// People set up their tools in the files of their shell, which a program started from the desktop never reads.
import { once } from 'node:events'
import { userInfo } from 'node:os'
import { startProcessTree } from './end-process-tree'

const LONGEST_READ = 30_000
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
  const script = `printf ${MARK}; command env -0; printf ${MARK}; exit`
  // Ended too fast, what people start there may leave locks behind for which all their shells wait from then on.
  const tree = startProcessTree([shell, '-ilc', script], { env: { ...process.env, ...NO_QUESTIONS } })
  await once(tree.root, 'spawn')
  const { stdin, stdout, stderr } = tree.root
  stdin.end()
  stderr.resume()
  let timer: NodeJS.Timeout | undefined
  try {
    const variables = await new Promise<string>((resolve, reject) => {
      let output = ''
      stdout.setEncoding('utf8').on('data', piece => {
        output += piece
        const [, variables, end] = output.split(MARK)
        if (variables !== undefined && end !== undefined) resolve(variables)
      })
      stdout.on('end', () => reject(new Error(`${shell} ended and named no environment`)))
      timer = setTimeout(() => reject(new Error(`${shell} did not start within ${timeLimit} ms`)), timeLimit)
    })
    // What people start there runs on, such as the program that holds their keys.
    return parseVariables(variables)
  } catch (error) {
    await tree.end()
    throw error
  } finally {
    clearTimeout(timer)
    stdout.destroy()
  }
}

function parseVariables(text: string): Record<string, string> {
  const lines = text.split('\0').filter(line => line.includes('='))
  return Object.fromEntries(lines.map(line => [line.slice(0, line.indexOf('=')), line.slice(line.indexOf('=') + 1)]))
}
