// The program starts itself anew, as after a restored backup: nobody has the new process for a child.
import { execFileSync } from 'node:child_process'
import { setTimeout } from 'node:timers/promises'
import { chromium } from 'playwright'
import type { Program } from './program'

/** Resolves when the page of the next start has loaded. Its `stop` ends that one. */
export async function followRestart(program: Program): Promise<Pick<Program, 'page' | 'stop'>> {
  await program.ended
  while (true) {
    try {
      const browser = await chromium.connectOverCDP(`http://127.0.0.1:${program.port}`)
      const page = browser.contexts()[0]?.pages()[0]
      if (page) return { page, stop: () => endRestarted(program.userData) }
      await browser.close()
    } catch {
      // It is still starting.
    }
    await setTimeout(200)
  }
}

/** Also where nobody has followed it; there may be none. */
export async function endRestarted(userData: string): Promise<void> {
  const pid = findProgram(userData)
  if (pid) process.kill(pid, 'SIGTERM')
  while (findProgram(userData)) await setTimeout(100)
}

/** The id of the main process that has this folder. */
export function findProgram(userData: string): number | undefined {
  const processes = execFileSync('ps', ['-eo', 'pid=,args='], { encoding: 'utf8' }).split('\n')
  const main = processes.find(line => {
    const [, , script, ...args] = line.trim().split(' ')
    return script?.endsWith('main.js') && args.includes(`--user-data-dir=${userData}`)
  })
  return main === undefined ? undefined : Number.parseInt(main, 10)
}
