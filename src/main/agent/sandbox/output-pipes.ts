// Node gives a program sockets for its outputs, and no script can open those as "/dev/stderr". Named pipes can be opened. They
// are made once and used again: to put another program between costs each command some milliseconds.
import { type ChildProcess, execFile, spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { closeSync, constants, mkdirSync, openSync } from 'node:fs'
import { Socket } from 'node:net'
import { join } from 'node:path'
import { promisify } from 'node:util'

const unused: OutputPipe[] = []

/** One for each output of a command. */
export async function takeOutputPipes(folder: string): Promise<[OutputPipe, OutputPipe]> {
  const [one, other] = [unused.pop(), unused.pop()]
  if (one && other) return [one, other]
  const paths = [join(folder, randomUUID()), join(folder, randomUUID())] as const
  mkdirSync(folder, { recursive: true })
  await promisify(execFile)('mkfifo', ['-m', '600', ...paths])
  return [new OutputPipe(paths[0]), new OutputPipe(paths[1])]
}

export class OutputPipe {
  private held: number | undefined
  private output: Socket | undefined
  private rest: ChildProcess | undefined

  constructor(private readonly path: string) {}

  /** For the program. Close it as soon as that has started, and the output ends with the program. */
  openInput(): number {
    this.held = this.openOutput() // nobody can print where nobody reads
    return openSync(this.path, 'w')
  }

  /** Whoever has read enough destroys it, and the program prints on unhindered. */
  read(): Socket {
    const output = new Socket({ fd: this.openOutput(), readable: true, writable: false })
    output.once('close', () => {
      const isCutOff = !output.readableEnded && this.output === output
      if (isCutOff) this.rest = spawn('cat', [this.path], { stdio: 'ignore' })
    })
    this.output = output
    return output
  }

  private openOutput(): number {
    return openSync(this.path, constants.O_RDONLY | constants.O_NONBLOCK)
  }

  /** For the next command, when nothing of this one runs any more. */
  free(): void {
    this.output?.destroy()
    this.output = undefined
    this.rest?.kill()
    this.rest = undefined
    if (this.held !== undefined) closeSync(this.held)
    this.held = undefined
    unused.push(this)
  }
}
