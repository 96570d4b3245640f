// Starts what runs in a closed room on Linux. `bwrap` ends the room when this program goes, so no shell has to watch over it.
import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process'
import { closeSync, openSync, readFileSync } from 'node:fs'
import type { Readable } from 'node:stream'
import { text } from 'node:stream/consumers'
import { setTimeout as wait } from 'node:timers/promises'
import {
  type ProcessTree,
  type ProcessTreeOptions,
  startProcessTree,
  withFullPaths,
} from '../../commands/end-process-tree'
import { type ProgramCall, type ProgramResult, runProgram } from '../../commands/run-program'
import { getLogger } from '../../logging/logger'
import { type OutputPipe, takeOutputPipes } from './output-pipes'

/** Where `bwrap` tells the first process of the room. The files for it come behind. */
export const REPORT = 3

const LONGEST_END_MS = 10_000
const log = getLogger('sandbox')

/** Done when nothing of the command runs any more. `files` can be read from those numbers on that follow `REPORT`. */
export async function runInRoom(call: ProgramCall, files: readonly string[], folder: string): Promise<ProgramResult> {
  const pipes = await takeOutputPipes(folder)
  let room: Room | undefined
  try {
    return await runProgram(call, (command, { cwd, env }) => {
      room = startRoom(command, { cwd, env: { ...env, ...getMark() } }, files, pipes)
      return room
    })
  } finally {
    if (!room || (await room.hasEnded())) for (const pipe of pipes) pipe.free()
  }
}

interface Room extends Pick<ProcessTree, 'root' | 'end'> {
  /** What runs in the background ends with the room, but a little later than `bwrap` itself. */
  hasEnded(): Promise<boolean>
}

function startRoom(
  [program = '', ...args]: readonly string[],
  { cwd, env = {} }: ProcessTreeOptions,
  files: readonly string[],
  pipes: readonly [OutputPipe, OutputPipe],
): Room {
  const given = files.map(file => openSync(file, 'r'))
  const [stdout, stderr] = [pipes[0].open(), pipes[1].open()]
  const root = spawn(program, args, {
    cwd,
    env: { ...env, PATH: withFullPaths(env.PATH) },
    detached: true, // a process group of its own
    stdio: ['pipe', stdout.input, stderr.input, 'pipe', ...given],
  }) as ChildProcessWithoutNullStreams
  for (const file of [...given, stdout.input, stderr.input]) closeSync(file)
  root.stdout = stdout.output
  root.stderr = stderr.output
  /** Dead only when all others of the room are. */
  const first = readFirstProcess(root.stdio?.[REPORT] as Readable | undefined)
  return {
    root,
    async end() {
      if (root.pid) kill(-root.pid)
      const id = await first // it may have left the group, and not yet hang on `bwrap`
      if (id) kill(id)
    },
    async hasEnded() {
      const id = await first
      const latest = Date.now() + LONGEST_END_MS
      while (id && isRunning(id)) {
        if (Date.now() > latest) {
          log.warn('Something that a command has started does not end')
          return false
        }
        await wait(1)
      }
      return true
    },
  }
}

/** Undefined when the room was never closed. */
async function readFirstProcess(report: Readable | undefined): Promise<number | undefined> {
  const [, id] = /"child-pid": (\d+)/.exec(report ? await text(report).catch(() => '') : '') ?? []
  return id === undefined ? undefined : Number(id)
}

function kill(id: number): void {
  try {
    process.kill(id, 'SIGKILL')
  } catch {} // it has ended by itself
}

function isRunning(id: number): boolean {
  try {
    return !/\) [ZX] /.test(readFileSync(`/proc/${id}/stat`, 'latin1'))
  } catch {
    return false
  }
}

/**
 * A room hangs on this program only some milliseconds after its start. Whoever carries this mark ends also when the program is
 * killed before.
 */
function getMark(): NodeJS.ProcessEnv {
  if (!watcher) {
    watcher = startProcessTree(['cat'], { grace: 0 })
    const { root } = watcher
    root.unref()
    for (const stream of [root.stdin, root.stdout, root.stderr]) (stream as { unref?(): void } | null)?.unref?.()
    root.once('exit', () => {
      watcher = undefined
    })
    root.on('error', () => {}) // nothing can be started, as the command will tell
  }
  return watcher.mark
}

let watcher: ProcessTree | undefined
