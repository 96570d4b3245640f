// Starts what runs in a closed room on Linux. Nothing but `bwrap` stands between, as each program costs a command some
// milliseconds, and one `bwrap` always waits for the next command.
import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process'
import { closeSync, openSync, readFileSync } from 'node:fs'
import type { Readable, Writable } from 'node:stream'
import { text } from 'node:stream/consumers'
import { setTimeout as wait } from 'node:timers/promises'
import { type ProcessTree, startProcessTree, withFullPaths } from '../../commands/end-process-tree'
import { type ProgramCall, type ProgramResult, runProgram } from '../../commands/run-program'
import { startFolder } from '../../environment/folders'
import { getLogger } from '../../logging/logger'
import { type OutputPipe, takeOutputPipes } from './output-pipes'

/** The numbers of the files by which `bwrap` tells the first process of the room, and reads its last options and its rules. */
export const [REPORT, OPTIONS, CALL_RULES] = [3, 4, 5]

const USUAL_PATH = '/usr/local/bin:/usr/bin:/bin'
const LONGEST_END_MS = 10_000
const log = getLogger('sandbox')

export interface RoomCall extends ProgramCall {
  mounts: readonly string[]
  /** The file with the rules for the kernel. */
  callRules: string
  /** For pipes. */
  pipes: string
}

/** Done when nothing of the command runs any more. */
export async function runInRoom({ mounts, ...call }: RoomCall): Promise<ProgramResult> {
  const room = takeWaiting() ?? (await Room.prepare(call))
  try {
    return await runProgram(call, (_, { cwd = startFolder, env = {} }) => {
      const { PATH, ...variables } = env
      const options = Object.entries(variables).flatMap(([name, value]) =>
        value === undefined ? [] : ['--setenv', name, value],
      )
      room.open([...mounts, ...options, '--chdir', cwd, ...setPath(PATH)])
      return room
    })
  } finally {
    if (room.isOpen) await room.hasEnded()
    else letWait(room)
    setImmediate(() => void prepareNext(call))
  }
}

/** The last option. Before it no program is found, so that none runs in a room of which only a part is closed. */
export const setPath = (path?: string) => ['--setenv', 'PATH', withFullPaths(path) ?? USUAL_PATH]

let waiting: Room | undefined

function takeWaiting(): Room | undefined {
  const room = waiting
  waiting = undefined
  if (room?.isWaiting) return room
  void room?.hasEnded()
  return undefined
}

function letWait(room: Room): void {
  if (waiting?.isWaiting) void room.end().then(() => room.hasEnded())
  else waiting = room
}

async function prepareNext(call: Omit<RoomCall, 'mounts'>): Promise<void> {
  if (waiting?.isWaiting) return
  await Room.prepare(call).then(letWait, () => {}) // the next command tells why
}

class Room implements Pick<ProcessTree, 'root' | 'end'> {
  /** Dead only when all others of the room are. */
  private readonly first: Promise<number | undefined>
  isOpen = false

  static async prepare({ command, callRules, pipes: folder }: Omit<RoomCall, 'mounts'>): Promise<Room> {
    const pipes = await takeOutputPipes(folder)
    const files = [...pipes.map(pipe => pipe.openInput()), openSync(callRules, 'r')] as const
    const [stdout, stderr, rules] = files
    const [program = '', ...args] = command
    const root = spawn(program, args, {
      cwd: startFolder,
      env: { PATH: withFullPaths(process.env.PATH), ...getMark() },
      stdio: ['pipe', stdout, stderr, 'pipe', 'pipe', rules],
    }) as ChildProcessWithoutNullStreams
    for (const file of files) if (file !== undefined) closeSync(file)
    return new Room(root, pipes)
  }

  private constructor(
    readonly root: ChildProcessWithoutNullStreams,
    private readonly pipes: readonly [OutputPipe, OutputPipe],
  ) {
    root.on('error', () => {}) // whoever opens the room is told
    this.first = readFirstProcess(root.stdio?.[REPORT] as Readable | undefined)
    this.setAwaited(false)
  }

  get isWaiting(): boolean {
    return this.root.pid !== undefined && this.root.exitCode === null && this.root.signalCode === null
  }

  open(options: readonly string[]): void {
    this.isOpen = true
    this.setAwaited(true)
    this.root.stdout = this.pipes[0].read()
    this.root.stderr = this.pipes[1].read()
    const input = this.root.stdio?.[OPTIONS] as Writable | undefined
    input?.on('error', () => {}) // it has ended, which its exit tells
    input?.end(options.map(word => `${word}\0`).join(''))
  }

  async end(): Promise<void> {
    // Between these two `bwrap` makes the first process, which does not hang on it yet.
    const id = this.isOpen ? await this.first : undefined
    if (id) kill(id)
    if (this.root.pid) kill(this.root.pid)
  }

  /** What runs in the background ends with the room, but a little later than `bwrap` itself. */
  async hasEnded(): Promise<void> {
    const id = await this.first
    const latest = Date.now() + LONGEST_END_MS
    while (id && isRunning(id)) {
      if (Date.now() > latest) {
        log.warn('Something that a command has started does not end')
        return
      }
      await wait(1)
    }
    for (const pipe of this.pipes) pipe.free()
  }

  /** Nobody stays for a room that only waits. */
  private setAwaited(isAwaited: boolean): void {
    const handles = [this.root, ...(this.root.stdio ?? [])] as ({ ref?(): void; unref?(): void } | null)[]
    for (const handle of handles) isAwaited ? handle?.ref?.() : handle?.unref?.()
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
 * The kernel ends a room with this program, but only some milliseconds after its start. Whoever carries this mark ends also when
 * the program is killed before.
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
