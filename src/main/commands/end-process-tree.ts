// Starts programs so that each can be ended with all that it started. They end with this program too, however it ends.
import { type ChildProcessWithoutNullStreams, execFile, spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import type { Socket } from 'node:net'
import { isAbsolute } from 'node:path'
import { promisify } from 'node:util'
import { startFolder } from '../environment/folders'

export interface ProcessTreeOptions {
  /** Must exist. Without it, the folder in which this program was started. */
  cwd?: string
  env?: NodeJS.ProcessEnv
  /** How long programs may take to end by themselves, in milliseconds. */
  grace?: number
  /**
   * Node's outputs are sockets, which scripts can't open as "/dev/stderr". Pipes can be opened, but cost a copy. One that
   * is droppable costs a little more: whoever has read enough destroys the stream, and the program prints on unhindered.
   */
  pipes?: 'pipes' | 'droppable'
}

export interface ProcessTree {
  /**
   * Has the program's id, streams and exit code. One that isn't there ends with 127 and says so on its error output.
   * Use the streams after "spawn": when the system can start nothing at all, there are none.
   */
  root: ChildProcessWithoutNullStreams
  /**
   * Ends the program and all that it started; done when nothing of it runs. What a program that ended by itself left in
   * the background runs on without this, but no longer than we do.
   */
  end(): Promise<void>
  /** Other programs with this in their environment end with the tree, too. */
  mark: NodeJS.ProcessEnv
}

export function startProcessTree(command: readonly string[], options: ProcessTreeOptions = {}): ProcessTree {
  const { cwd = startFolder, env = process.env, grace = 3000, pipes = '' } = options
  if (process.platform === 'win32') return startOnWindows(command, { cwd, env })
  const mark = randomUUID()
  const settings = [`${MARK}=${mark}`, String(Math.ceil(grace / 100)), pipes]
  const root = spawn('bash', [...WITHOUT_START_FILES, '-c', LIFELINE, 'command', ...settings, ...command], {
    cwd,
    env: { ...env, PATH: withFullPaths(env.PATH) },
    detached: true, // a process group of its own
    stdio: ['pipe', 'pipe', 'pipe', 'pipe'],
  }) as ChildProcessWithoutNullStreams
  const line = root.stdio?.[3] as Socket | undefined // missing when nothing could be started
  const gone = new Promise<void>(resolve => (line ? line.once('close', () => resolve()) : resolve()))
  line?.on('error', () => {}) // the other end has gone, which is what "close" tells
  line?.resume().unref()
  root.once('exit', () => line?.writable && line.write('\n'))
  return {
    root,
    end() {
      line?.ref().end()
      return gone
    },
    mark: { [MARK]: mark },
  }
}

const MARK = 'PARLANE_COMMAND'

/**
 * A shell that no other shell started takes our socket for a remote login and runs "~/.bashrc". Whatever keys people set
 * there, or in the file that BASH_ENV names, would reach the program, also in a room that closes these files to it.
 */
const WITHOUT_START_FILES = ['--norc', '-p']

/** A folder such as "./bin" may be one that a model writes in, and its programs would run outside of any sandbox. */
export const withFullPaths = (path = '') => path.split(':').filter(isAbsolute).join(':') || undefined

/**
 * The program hangs on a line to this one, and a watcher holds the other end. When the line breaks, for whatever reason,
 * the watcher ends everything and then lets go of the line. A line feed says that the program has ended by itself; then
 * the watcher stays only as long as something runs in the background.
 *
 * The watcher stays in the program's process group. Programs that left the group, as those below `timeout` do, are found
 * by a mark in their environment. Each is asked to end only once: many take a second time as the order to drop everything.
 */
const LIFELINE = `
mark=$1 patience=$2 pipes=$3
shift 3
{
  PATH=$PATH:/usr/bin:/bin
  marked() { grep -lszxF "$mark" /proc/[0-9]*/environ | cut -d/ -f3; }
  trap '' TERM
  if read -r _ <&3; then
    while [ "$(marked)" ] || exit; do read -r -t 2 _ <&3; [ $? -gt 128 ] || break; done
  fi
  kill -TERM -$$
  for id in $(marked); do
    stat=$(</proc/$id/stat)
    set -- \${stat##*) }
    [ "$3" = $$ ] || kill -TERM $id
  done
  for ((i = 0; i < patience; i++)); do sleep .1; [ "$(marked)" ] || break; done
  for _ in {1..50}; do left=$(marked); [ "$left" ] || break; kill -KILL $left; sleep .02; done
  kill -KILL -$$
} </dev/null >/dev/null 2>&1 &
exec 3<&-
copy() {
  trap '' TERM PIPE
  [ "$pipes" = droppable ] || exec cat
  cat 2>/dev/null || exec cat >/dev/null
}
[ "$pipes" ] && exec > >(copy) 2> >(copy >&2)
export "$mark"
exec "$@"
`

function startOnWindows([program = '', ...args]: readonly string[], options: ProcessTreeOptions): ProcessTree {
  const root = spawn(program, args, { ...options, windowsHide: true })
  const end = async () => {
    if (root.pid === undefined || root.exitCode !== null) return
    await promisify(execFile)('taskkill', ['/PID', String(root.pid), '/T', '/F']).catch(() => {}) // it has just ended
  }
  return { root, end, mark: {} }
}
