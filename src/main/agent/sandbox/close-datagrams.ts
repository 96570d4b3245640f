// The library forbids sockets of the system's own kind, but not pairs of them. One end of a pair for datagrams can send to
// every service of the desktop that listens for those, so the kernel gets a rule of ours as well. It also closes the
// kernel's own store of keys, in which the user's tickets and passphrases lie.

interface Calls {
  socketPair: number
  /** "add_key", "request_key" and "keyctl". */
  keys: readonly [number, number, number]
}

/** The numbers of what is closed. On other processors the library confines nothing. */
const CALLS: Partial<Record<NodeJS.Architecture, Calls>> = {
  x64: { socketPair: 53, keys: [248, 249, 250] },
  arm64: { socketPair: 199, keys: [217, 218, 219] },
}

const [LOAD, AND, IS_EQUAL, RETURN] = [0x20, 0x54, 0x15, 0x06]
const [NUMBER, SECOND_ARGUMENT] = [0, 24]
const [ALLOWED, NOT_PERMITTED] = [0x7fff0000, 0x00050001]

/** Each line: what to do, how many lines to go on if equal, how many if not, the value. */
const buildRule = ({ socketPair, keys }: Calls) => [
  [LOAD, 0, 0, NUMBER],
  [IS_EQUAL, 7, 0, keys[0]],
  [IS_EQUAL, 6, 0, keys[1]],
  [IS_EQUAL, 5, 0, keys[2]],
  [IS_EQUAL, 0, 5, socketPair],
  [LOAD, 0, 0, SECOND_ARGUMENT],
  [AND, 0, 0, 0xf], // without its flags
  [IS_EQUAL, 1, 0, 2], // datagrams
  [IS_EQUAL, 0, 1, 3], // another name for them
  [RETURN, 0, 0, NOT_PERMITTED],
  [RETURN, 0, 0, ALLOWED],
]

/** For `bwrap --seccomp`. */
export function buildDatagramRule(): Buffer {
  const calls = CALLS[process.arch]
  if (!calls) throw new Error(`Nothing is known of this processor: ${process.arch}`)
  const lines = buildRule(calls).map(([code = 0, ifEqual = 0, ifNot = 0, value = 0]) => {
    const line = Buffer.alloc(8)
    line.writeUInt16LE(code)
    line.writeUInt8(ifEqual, 2)
    line.writeUInt8(ifNot, 3)
    line.writeUInt32LE(value, 4)
    return line
  })
  return Buffer.concat(lines)
}
