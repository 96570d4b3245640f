/**
 * What writing to a very long chat costs, against a plain copy of its list of messages. A reply is inserted once and then
 * written many times a second while it streams, so these two must not grow with what else the chat holds.
 */
import { applyMessageInsert } from '../src/renderer/core/session/insert-message'
import { applyMessageUpdate } from '../src/renderer/core/session/update-message'
import type { Message } from '../src/shared/session/message'
import type { MessageFork, Session } from '../src/shared/session/session'
import type { Ratio } from './ratio'

const MESSAGES = 10_000
const FORKS = 250
const ROUNDS = 200
const WRITES_PER_ROUND = 10
const LIMIT = 3

type Write = (session: Session) => Session

export default async function bench(): Promise<Ratio[]> {
  const insert: Write = session =>
    applyMessageInsert(session, session.id, createReply(), session.messages.at(-1)?.id, { requireAnchor: true })
  return [
    measure('insert a reply', insert),
    measure('update the last reply', streamInto(MESSAGES - 1)),
    measure('update a reply in the middle', streamInto(MESSAGES / 2)),
    measureFirstWrite(insert),
  ]
}

function streamInto(index: number): Write {
  let text = ''
  return session => {
    text += 'word '
    const id = session.messages[index]?.id ?? ''
    return applyMessageUpdate(session, session.id, id, { contentParts: [{ type: 'text', text }] })
  }
}

/** Each write gets what the one before it returned, as in the program. */
function measure(name: string, write: Write): Ratio {
  let session = write(loadLongChat())
  let copy: Message[] = []
  const writes: number[] = []
  const copies: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    copies.push(
      time(() => {
        copy = session.messages.slice()
      }),
    )
    writes.push(
      time(() => {
        session = write(session)
      }),
    )
  }
  if (copy.length < MESSAGES) throw new Error('The copy is not whole')
  return compare(name, writes, copies, LIMIT)
}

/** Notes where each message stands, which later writes rely on. It happens once for each chat that is opened. */
function measureFirstWrite(write: Write): Ratio {
  const writes: number[] = []
  const copies: number[] = []
  for (let round = 0; round < 20; round++) {
    const session = loadLongChat()
    copies.push(time(() => session.messages.slice()))
    const start = performance.now()
    write(session)
    writes.push(performance.now() - start)
  }
  return compare('the first write after opening the chat', writes, copies)
}

function compare(name: string, writes: number[], copies: number[], limit?: number): Ratio {
  const [write, copy] = [median(writes), median(copies)]
  const detail = `${(write * 1000).toFixed(1)} µs, a copy of the list ${(copy * 1000).toFixed(1)} µs`
  return { name, ratio: write / copy, limit, detail }
}

function time(action: () => void): number {
  const start = performance.now()
  for (let count = 0; count < WRITES_PER_ROUND; count++) action()
  return (performance.now() - start) / WRITES_PER_ROUND
}

function median(values: number[]): number {
  return values.toSorted((one, other) => one - other)[values.length >> 1] ?? 0
}

/** As it comes from disk, so that no text is shared with the code. */
function loadLongChat(): Session {
  const messages = Array.from({ length: MESSAGES }, createReply)
  const createFork = (): MessageFork => ({
    position: 1,
    lists: [
      { id: 'saved', messages: Array.from({ length: 10 }, createReply) },
      { id: 'shown', messages: [] },
    ],
    createdAt: 0,
  })
  const anchors = messages.filter((_, index) => index % (MESSAGES / FORKS) === 0)
  const messageForksHash = Object.fromEntries(anchors.map(message => [message.id, createFork()]))
  return JSON.parse(JSON.stringify({ id: 'long', name: 'Long chat', messages, messageForksHash } satisfies Session))
}

function createReply(): Message {
  return { id: crypto.randomUUID(), role: 'assistant', contentParts: [{ type: 'text', text: 'A few words.' }] }
}
