/**
 * Random sequences of every change of a conversation. Whatever people do, in whatever order: each message stands in one
 * place, the branch that is shown stands in its host list, and nothing goes but what was deleted.
 *
 * A failing sequence is printed with its number; `SEQUENCE=number npx vitest run --project unit random-conversations`
 * runs just that one again.
 */
import { expect, test } from 'vitest'
import type { Message } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { buildCompactionCommitPatch } from '../compaction/commit-compaction'
import { copyConversation } from './copy-conversation'
import {
  buildCreateForkPatch,
  buildDeleteForkPatch,
  buildExpandForkPatch,
  buildSaveAndResendForkPatch,
  buildSwitchForkPatch,
  buildSwitchForkToPatch,
  showMessage,
} from './forks'
import { applyMessageInsert } from './insert-message'
import type { SessionMessagesPatch } from './lookup'
import { applyMessageRemoval } from './remove-message'
import { removeThread, startThread, switchThread } from './threads'
import { applyMessageUpdate } from './update-message'

const SEQUENCES = 20_000
const STEPS = 14

test(`${SEQUENCES} random sequences lose no message and keep the storage rule`, () => {
  // Without the variable this is NaN, which counts as false, so the seeds 1 to 20000 all run. They
  // start at 1, as a 0 would be taken for no number.
  const only = Number(process.env.SEQUENCE)
  const seeds = only ? [only] : Array.from({ length: SEQUENCES }, (_, index) => index + 1)
  for (const seed of seeds) runSequence(seed)
}, 60_000)

function runSequence(seed: number) {
  const random = createRandom(seed)
  const steps: string[] = []
  let session = startConversation(random)
  try {
    for (let step = 0; step < STEPS; step++) {
      const change = chooseChange(session, random)
      // Noted before the change runs, so that a change that throws stands last in the list of the
      // error.
      steps.push(change.name)
      const next = change.run()
      checkStorageRule(next)
      checkMessages(session, next, change)
      // What the next step receives is frozen, so it cannot alter the records in place, and
      // checkMessages can compare them with what comes out.
      session = freeze(next)
    }
    steps.push('copy it all')
    checkCopy(session, { ...session, ...copyConversation(session) })
  } catch (error) {
    throw new Error(`Sequence ${seed} fails after: ${steps.join(', ')}`, { cause: error })
  }
}

/**
 * The expectation is worked out from the session before the change, while `run` holds the call
 * under test. Where a builder may refuse, it is asked beforehand whether it returns a patch.
 */
interface Change {
  name: string
  run: () => Session
  /** Ids that are to be there afterwards. */
  expected: Set<string>
  /** The one message that becomes another record. */
  updated?: string
}

/** Any change, of any message that people can see or could see after switching branches. */
function chooseChange(session: Session, random: Random): Change {
  const present = collectIds(session)
  const target = random.pick([...present]) ?? ''
  // A message picked at random may have no branches. So in 70 of 100 cases the anchor is one that
  // has a fork, and the target serves when there is none.
  const anchor = random.chance(0.7) ? (random.pick(Object.keys(session.messageForksHash ?? {})) ?? target) : target
  // A null patch means that there is nothing to change. The same session then goes on, and the
  // checks must hold for it as well.
  const lay = (patch: SessionMessagesPatch | null) => (patch ? { ...session, ...patch } : session)
  const message = random.message()
  const withMessage = new Set(present).add(message.id)
  const thread = random.pick(session.threads ?? [])
  const others = session.threads?.filter(other => other !== thread)

  // The list holds functions, and just the picked one is called. So the builders of the other
  // changes do not run, and their draws do not disturb the sequence.
  return random.pickOne<() => Change>([
    () => ({
      name: `insert ${message.id} after ${target}`,
      run: () => applyMessageInsert(session, session.id, message, target),
      expected: withMessage,
    }),
    () => ({
      name: `insert ${message.id} at the end`,
      run: () => applyMessageInsert(session, session.id, message),
      expected: withMessage,
    }),
    () => ({
      name: `update ${target}`,
      run: () => applyMessageUpdate(session, session.id, target, { generating: false, updatedAt: random.next() }),
      expected: present,
      updated: target,
    }),
    () => ({
      name: `open a branch at ${anchor}`,
      run: () => lay(buildCreateForkPatch(session, anchor, random.identity)),
      expected: present,
    }),
    () => ({
      name: `regenerate ${message.id} at ${anchor}`,
      run: () => {
        // When no branch can be opened at the anchor, `lay` returns the session as it was and the
        // message is inserted all the same. One expectation therefore covers both cases.
        const opened = lay(buildCreateForkPatch(session, anchor, random.identity))
        return applyMessageInsert(opened, session.id, message, anchor)
      },
      expected: withMessage,
    }),
    () => ({
      name: `edit ${target} and send it as ${message.id}`,
      run: () => lay(buildSaveAndResendForkPatch(session, target, message, random.identity)),
      expected: buildSaveAndResendForkPatch(session, target, message, random.identity) ? withMessage : present,
    }),
    () => ({
      name: `show the next branch at ${anchor}`,
      run: () => lay(buildSwitchForkPatch(session, anchor, 'next')),
      expected: present,
    }),
    () => ({
      name: `show the previous branch at ${anchor}`,
      run: () => lay(buildSwitchForkPatch(session, anchor, 'prev')),
      expected: present,
    }),
    () => ({
      name: `show branch 1 at ${anchor}`,
      run: () => lay(buildSwitchForkToPatch(session, anchor, 1)),
      expected: present,
    }),
    () => ({
      name: `show ${target}`,
      run: () => {
        const shown = showMessage(session, target)
        // The ids alone would not tell whether it worked, as collectIds also counts the branches
        // that are not shown. The target has to end up in a list that people see.
        if (target && !visibleLists(shown).some(list => list.some(({ id }) => id === target))) throw new Error('Hidden')
        return shown
      },
      expected: present,
    }),
    () => ({
      name: `expand the branches at ${anchor}`,
      run: () => lay(buildExpandForkPatch(session, anchor)),
      expected: present,
    }),
    () => ({
      name: `delete the branch at ${anchor}`,
      run: () => lay(buildDeleteForkPatch(session, anchor)),
      // The messages behind the anchor go, and what only they lead to.
      expected: buildDeleteForkPatch(session, anchor) ? collectIds(session, { cutBehind: anchor }) : present,
    }),
    () => ({
      name: `remove ${target}`,
      run: () => applyMessageRemoval(session, session.id, target),
      // With an anchor go the branches that it alone leads to.
      expected: collectIds(session, { without: target }),
    }),
    () => {
      // Started at once, as the expectation needs the id of the first message in the new thread.
      // `run` merely hands the result over.
      const started = startThread(session)
      return {
        name: 'start a thread',
        run: () => started,
        expected: new Set(present).add(started.messages[0]?.id ?? ''),
      }
    },
    () => ({
      name: `switch to thread ${thread?.id}`,
      run: () => switchThread(session, thread?.id ?? ''),
      expected: present,
    }),
    () => ({
      name: `remove thread ${thread?.id}`,
      // When there was no thread to pick, `others` leaves none out, and everything is expected to
      // stay.
      run: () => removeThread(session, thread?.id ?? ''),
      expected: collectIds({ ...session, threads: others }),
    }),
    () => {
      // Without saved threads the first system message of the shown list is expected to stay, but
      // no branches behind it. With saved threads, just what these lead to stays.
      const instructions = session.threads?.length ? undefined : session.messages.find(({ role }) => role === 'system')
      const expected = collectIds({ ...session, messages: [] })
      if (instructions) expected.add(instructions.id)
      return { name: 'remove the shown thread', run: () => removeThread(session, session.id), expected }
    },
    () => ({
      name: `summarise up to ${target} as ${message.id}`,
      run: () => {
        const point = { summaryMessageId: message.id, boundaryMessageId: target, createdAt: 0 }
        return buildCompactionCommitPatch(session, { ...message, isSummary: true }, point) ?? session
      },
      expected: target ? withMessage : present,
    }),
  ])()
}

/** The storage rule that every change of a fork relies on. */
function checkStorageRule(session: Session) {
  for (const [anchor, fork] of Object.entries(session.messageForksHash ?? {})) {
    const sizes = fork.lists.map(list => list.messages.length)
    // The messages of the shown branch stand in the host list, so its own list must be empty and
    // the others must not. At position 1, sizes of 2, 0 and 3 are sound, but 2, 1 and 3 are not.
    const sound = sizes.length > 0 && sizes.every((size, index) => (index === fork.position ? size === 0 : size > 0))
    if (!sound) throw new Error(`The fork at ${anchor} shows ${fork.position} of ${sizes}`)
  }
}

function checkMessages(before: Session, after: Session, change: Change) {
  const records = new Map(allLists(before).flatMap(list => list.map(message => [message.id, message] as const)))
  const seen = new Set<string>()
  // Goes through the saved branches of every fork, even one whose anchor is gone. An id repeated
  // there would escape collectIds, which follows anchors and gathers a set.
  for (const message of allLists(after).flat()) {
    if (seen.has(message.id)) throw new Error(`${message.id} stands in two places`)
    seen.add(message.id)
    const record = records.get(message.id)
    // A record must be the very same object as before, unless it is the updated one. A new message
    // has no earlier record and passes.
    if (record && record !== message && message.id !== change.updated) throw new Error(`${message.id} was copied`)
  }
  const present = collectIds(after)
  // Equal sizes and no stranger mean equal sets. The sorted comparison runs just when they differ,
  // to print which ids are missing or too many.
  if (present.size !== change.expected.size || [...present].some(id => !change.expected.has(id)))
    expect([...present].sort()).toEqual([...change.expected].sort())
}

/** The same conversation, and no message that the two have in common. */
function checkCopy(original: Session, copy: Session) {
  checkStorageRule(copy)
  const ids = collectIds(original)
  const shared = allLists(copy)
    .flat()
    .filter(({ id }) => ids.has(id))
  if (shared.length > 0) throw new Error(`${shared[0]?.id} stands in both`)
  const [copied, expected] = [copy, original].map(describe)
  // Pieces are compared by identity. Random messages all have empty parts, so their content would
  // tell none apart: the copy must pass on the very same `contentParts` array.
  if (copied?.length !== expected?.length || copied?.some((piece, index) => piece !== expected?.[index])) {
    throw new Error('The copy differs')
  }
}

/** All that is said, in the order in which it can be reached: a copy shares it. */
function describe(session: Session): unknown[] {
  const ids = collectIds(session)
  // Without its boundary a summary stands for nothing.
  const points = session.compactionPoints?.filter(point => ids.has(point.boundaryMessageId))
  const summaries = new Set(points?.map(point => point.summaryMessageId))
  const walk = (list: Message[]): unknown[] =>
    list.flatMap(message => {
      const fork = session.messageForksHash?.[message.id]
      const branches = fork
        ? [fork.position, ...fork.lists.flatMap(branch => ['branch', ...walk(branch.messages)])]
        : []
      // `flatMap` takes away one level of nesting, so `contentParts` stays one piece here instead
      // of being spread into its parts.
      return [message.contentParts, summaries.has(message.id), ...branches]
    })
  // The words between the lists mark where each begins. Without them, a message that slipped from
  // the end of one thread to the start of the next would go unnoticed.
  return visibleLists(session).flatMap(list => ['thread', ...walk(list)])
}

/** Walks the conversation as people do, by itself: the rules under test must not vouch for themselves. */
function collectIds(session: Session, options: { without?: string; cutBehind?: string } = {}): Set<string> {
  const ids = new Set<string>()
  const walk = (list: Message[]) => {
    let cut = false
    for (const message of list) {
      // Cut behind a in the list a, s, b, c, where s is a summary: a and s stay, while b and c go
      // with the branches that only they lead to.
      if (cut && !message.isSummary) break
      // Skipped before its branches are walked, so they are lost with it. The messages after it in
      // the list remain.
      if (message.id === options.without) continue
      ids.add(message.id)
      // The saved branches of the anchor are walked even at a cut, as only the shown one is
      // deleted. Which list holds a message makes no difference to the set, so switching branches
      // must leave it equal.
      for (const branch of session.messageForksHash?.[message.id]?.lists ?? []) walk(branch.messages)
      if (message.id === options.cutBehind) cut = true
    }
  }
  for (const list of visibleLists(session)) walk(list)
  return ids
}

function visibleLists(session: Session): Message[][] {
  return [session.messages, ...(session.threads ?? []).map(thread => thread.messages)]
}

function allLists(session: Session): Message[][] {
  const forks = Object.values(session.messageForksHash ?? {})
  return [...visibleLists(session), ...forks.flatMap(fork => fork.lists.map(list => list.messages))]
}

function startConversation(random: Random): Session {
  // One to five messages, as `below(5)` gives 0 to 4. Forks come about only through the steps.
  const talk = () => Array.from({ length: 1 + random.below(5) }, random.message)
  return freeze({
    id: 'session',
    name: 'Talk',
    messages: talk(),
    threads: [{ id: 'thread', name: 'Earlier', createdAt: 0, messages: talk() }],
  })
}

/** Whoever changes a record in place fails at once. */
function freeze<Value>(value: Value): Value {
  // A frozen value is taken to be frozen all the way down, so records shared with the step before
  // are not walked again.
  if (typeof value !== 'object' || value === null || Object.isFrozen(value)) return value
  Object.freeze(value)
  for (const inner of Object.values(value)) freeze(inner)
  return value
}

type Random = ReturnType<typeof createRandom>

/**
 * The same seed gives the same numbers, which is what makes a failing sequence repeatable. Each
 * draw moves the state on, so one more draw anywhere changes the later steps of every numbered
 * sequence.
 */
function createRandom(seed: number) {
  let state = Math.imul(seed, 0x9e3779b9)
  // Shared by messages and other records: "m7" and "7" cannot clash, and no number is given twice.
  let count = 0
  const next = () => {
    state = (state + 0x6d2b79f5) | 0
    let bits = Math.imul(state ^ (state >>> 15), 1 | state)
    bits = (bits + Math.imul(bits ^ (bits >>> 7), 61 | bits)) ^ bits
    // `>>> 0` makes the 32 bits unsigned, so the result runs from 0 up to, but not including, 1,
    // and `below` stays under its limit.
    return ((bits ^ (bits >>> 14)) >>> 0) / 2 ** 32
  }
  const below = (limit: number) => Math.floor(next() * limit)
  // For an empty list `below(0)` is 0, and there is no item 0, so the result is undefined.
  const pick = <Item>(items: Item[]): Item | undefined => items[below(items.length)]
  return {
    next,
    below,
    chance: (share: number) => next() < share,
    pick,
    pickOne: <Item>(items: Item[]) => pick(items) as Item,
    message: (): Message => ({ id: `m${++count}`, role: next() < 0.5 ? 'user' : 'assistant', contentParts: [] }),
    identity: { createId: () => `${++count}`, now: () => 0 },
  }
}
