// What no program in a room may ask the kernel for. Files are closed by what is mounted; these ways lead past them.
//
// Every socket of the system's own kind leads to services of the desktop, the session bus among them, and these run whatever
// they are asked to. Pairs of such sockets stay open, as programs talk to their own by them, but not those for datagrams: one
// end of such a pair can send to every service that listens. Queues of the kernel could open sockets past these rules. And in
// the kernel's own store of keys lie the user's tickets and passphrases.

interface Processor {
  /** As the kernel names it. */
  id: number
  socket: number
  socketPair: number
  /** "add_key", "request_key" and "keyctl". */
  keys: readonly number[]
  /** The first number of calls in a second way of writing them, which the rules don't know. */
  others?: number
}

/** On other processors nothing is confined. */
const PROCESSORS: Partial<Record<NodeJS.Architecture, Processor>> = {
  x64: { id: 0xc000003e, socket: 41, socketPair: 53, keys: [248, 249, 250], others: 0x40000000 },
  arm64: { id: 0xc00000b7, socket: 198, socketPair: 199, keys: [217, 218, 219] },
}

/** "io_uring_setup", "io_uring_enter" and "io_uring_register", by the same numbers everywhere. */
const QUEUES = [425, 426, 427]
/** Without the flags of a socket's kind. */
const KIND = 0xf
const [UNIX, DATAGRAMS, DATAGRAMS_TOO] = [1, 2, 3]

const [LOAD, AND, IS_EQUAL, IS_AT_LEAST, RETURN] = [0x20, 0x54, 0x15, 0x35, 0x06]
const [NUMBER, PROCESSOR, FIRST_ARGUMENT, SECOND_ARGUMENT] = [0, 4, 16, 24]
const [ALLOWED, NOT_PERMITTED, ENDED] = [0x7fff0000, 0x00050001, 0]

/** What to do, the value, and how many lines to go on if it is so and if not. */
type Line = readonly [code: number, value: number, ifSo?: number, ifNot?: number]

const answer = (value: number): Line => [RETURN, value]
/** Refuses one value, and goes on with all others. */
const refuse = (value: number, reply = NOT_PERMITTED): Line[] => [[IS_EQUAL, value, 0, 1], answer(reply)]

const buildRules = ({ id, socket, socketPair, keys, others }: Processor): Line[] => [
  // A program for another processor numbers its calls in another way.
  [LOAD, PROCESSOR],
  [IS_EQUAL, id, 1, 0],
  answer(ENDED),
  [LOAD, NUMBER],
  ...(others === undefined ? [] : ([[IS_AT_LEAST, others, 0, 1], answer(ENDED)] as const)),
  ...[...keys, ...QUEUES].flatMap(number => refuse(number)),
  [IS_EQUAL, socket, 0, 4],
  [LOAD, FIRST_ARGUMENT],
  ...refuse(UNIX),
  answer(ALLOWED),
  [IS_EQUAL, socketPair, 0, 6],
  [LOAD, SECOND_ARGUMENT],
  [AND, KIND],
  ...refuse(DATAGRAMS),
  ...refuse(DATAGRAMS_TOO),
  answer(ALLOWED),
]

/** For `bwrap --seccomp`. */
export function buildCallRules(): Buffer {
  const processor = PROCESSORS[process.arch]
  if (!processor) throw new Error(`Nothing is known of this processor: ${process.arch}`)
  const lines = buildRules(processor).map(([code, value, ifSo = 0, ifNot = 0]) => {
    const line = Buffer.alloc(8)
    line.writeUInt16LE(code)
    line.writeUInt8(ifSo, 2)
    line.writeUInt8(ifNot, 3)
    line.writeUInt32LE(value, 4)
    return line
  })
  return Buffer.concat(lines)
}
