// The library forbids sockets of the system's own kind, but not pairs of them. One end of a pair for datagrams can send to
// every service of the desktop that listens for those, so the kernel gets a rule of ours as well.

import { randomUUID } from 'node:crypto'
import { mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** The number of "socketpair". On other processors the library confines nothing. */
const SOCKET_PAIR: Partial<Record<NodeJS.Architecture, number>> = { x64: 53, arm64: 199 }

const [LOAD, AND, IS_EQUAL, RETURN] = [0x20, 0x54, 0x15, 0x06]
const [NUMBER, SECOND_ARGUMENT] = [0, 24]
const [ALLOWED, NOT_PERMITTED] = [0x7fff0000, 0x00050001]

/** Each line: what to do, how many lines to go on if equal, how many if not, the value. */
const buildRule = (socketPair: number) => [
  [LOAD, 0, 0, NUMBER],
  [IS_EQUAL, 0, 5, socketPair],
  [LOAD, 0, 0, SECOND_ARGUMENT],
  [AND, 0, 0, 0xf], // without its flags
  [IS_EQUAL, 1, 0, 2], // datagrams
  [IS_EQUAL, 0, 1, 3], // another name for them
  [RETURN, 0, 0, NOT_PERMITTED],
  [RETURN, 0, 0, ALLOWED],
]

/** Gives "bwrap" the rule by way of a file in the program's own folder, which no command reaches. */
export function closeDatagrams([program = '', ...args]: readonly string[], userData: string): string[] {
  const socketPair = SOCKET_PAIR[process.arch]
  if (socketPair === undefined) throw new Error(`Nothing is known of this processor: ${process.arch}`)
  const lines = buildRule(socketPair).map(([code = 0, ifEqual = 0, ifNot = 0, value = 0]) => {
    const line = Buffer.alloc(8)
    line.writeUInt16LE(code)
    line.writeUInt8(ifEqual, 2)
    line.writeUInt8(ifNot, 3)
    line.writeUInt32LE(value, 4)
    return line
  })
  const path = join(userData, 'datagrams.rule')
  const unfinished = `${path}.${randomUUID()}`
  mkdirSync(userData, { recursive: true })
  writeFileSync(unfinished, Buffer.concat(lines))
  renameSync(unfinished, path) // another command may be reading it
  return ['sh', '-c', 'exec "$@" 9<"$0"', path, program, '--seccomp', '9', ...args]
}
