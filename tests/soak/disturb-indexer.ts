import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createInterface } from 'node:readline'
import type { ModelService } from '../services/model-service'

/** What can go wrong while a file is made searchable. */
export type Disturbance = 'program' | 'databases' | 'service'

/**
 * Starts a program that indexes a file in the folder, and disturbs it some time after it has begun. The program writes
 * "working", "done" or another word whenever it looks, and the process of its databases behind it.
 * False when the file was done before anything could happen.
 */
export async function indexAndDisturb(
  indexer: string,
  folder: string,
  models: ModelService,
  disturbances: readonly Disturbance[],
): Promise<boolean> {
  const path = new URL(indexer, import.meta.url).pathname
  const program = spawn(process.execPath, ['--import', 'tsx', path, folder, models.origin], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const what = disturbances[Math.floor(Math.random() * disturbances.length)]
  let isPlanned = false
  let isDisturbed = false
  let isDone = false
  let databases = 0
  const disturb = () => {
    if (isDone) return
    isDisturbed = true
    if (what === 'program') program.kill('SIGKILL')
    if (what === 'databases' && databases) process.kill(databases, 'SIGKILL')
    // It is asked three times before the attempt fails.
    if (what === 'service')
      for (let time = 0; time < 3; time++) models.script(['break'], ({ embeds }) => Boolean(embeds))
  }
  createInterface(program.stdout).on('line', line => {
    const [state, pid] = line.split(' ')
    databases = Number(pid)
    if (state === 'working' && !isPlanned) setTimeout(disturb, Math.random() * 4000)
    isPlanned ||= state === 'working'
    if (state === 'done') {
      isDone = true
      program.kill('SIGKILL')
    }
  })
  const [, signal] = await once(program, 'close')
  if (signal !== 'SIGKILL') throw new Error('The indexer ended by itself')
  return isDisturbed
}
