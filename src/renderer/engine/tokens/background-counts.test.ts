// What a chat lacks is found, counted and stored.
import { expect, test, vi } from 'vitest'
import type { Message } from '../../../shared/session/message'
import { readMessage, readMessages } from '../../core/session/test-conversations'
import { analyzeContextTokens, type CountingRules, type TokenTask } from './analyze-tokens'
import { ComputationQueue } from './computation-queue'
import type { TokenCount } from './count-tasks'
import { recordExactTokenizationFallback } from './exact-count-failures'
import { applyResult, type TokenResult } from './store-counts'

/**
 * Rules given by a test override the default tokenizer type.
 */
const analyze = (messages: Message[], rules: Partial<CountingRules> = {}) =>
  analyzeContextTokens(messages, { tokenizerType: 'default', ...rules })
const message = (fields: Partial<Message> = {}): Message => ({ ...readMessage('u1'), ...fields })
/**
 * The storage key matters: without one the file would be skipped and no task would appear.
 */
const file = { id: 'f', name: 'f.txt', fileType: 'text/plain', storageKey: 'key' }
/**
 * The two counts differ, so the sum shows whether the whole text or the preview was taken.
 */
const counted = { lineCount: 10, byteLength: 99, tokenCountMap: { default: 7, default_preview: 3 } }

test('the latest messages are counted first', () => {
  const messages = [...readMessages('u1 a1'), message({ id: 'u2', files: [file] })]
  // Within a message the text comes before its file.
  expect(analyze(messages).pendingTasks.map(({ type, messageId }) => `${messageId} ${type}`)).toEqual([
    'u2 message-text',
    'u2 attachment',
    'a1 message-text',
    'u1 message-text',
  ])
})

// Each row gives the fields, then the expected text tokens and the number of tasks. A stale count
// of 10 is still reported while its task waits, and a count for another tokenizer type is not
// used: there the 5 of `tokenCount` stands in.
test.each<[string, Partial<Message>, number, number]>([
  ['counts', { tokenCountMap: { default: 10 } }, 10, 0],
  ['is counted when its text is younger than its count', changedAt(2), 10, 1],
  ['is not when the count is younger', changedAt(1), 10, 0],
  ['is counted for each way to count', { tokenCountMap: { deepseek: 10 }, tokenCount: 5 }, 5, 1],
])('a text that has been counted %s', (_, fields, tokens, tasks) => {
  const { breakdown, pendingTasks } = analyze([message(fields)])
  expect([breakdown.text, pendingTasks.length]).toEqual([tokens, tasks])
})

/**
 * Declared as a function so that the table above can call it before this line is reached.
 */
function changedAt(updatedAt: number): Partial<Message> {
  // The count was made at 1: a change at 2 makes it stale, and one at 1 does not.
  return { tokenCountMap: { default: 10 }, tokenCalculatedAt: { default: 1 }, updatedAt }
}

test('what could only be estimated is tried twice more, as long as it stays the same text', () => {
  // There is a count but no time for it, so it is current, and only the mark of an estimate asks
  // for another try.
  const estimated = message({ tokenCountMap: { default: 10 }, tokenCountApproximate: { default: true } })
  const tries = () => analyze([estimated]).pendingTasks.length
  expect(tries()).toBe(1)
  // Stands for a failed exact count. The first leaves one more try, the second leaves none.
  recordExactTokenizationFallback(estimated.contentParts)
  expect(tries()).toBe(1)
  recordExactTokenizationFallback(estimated.contentParts)
  expect(tries()).toBe(0)
  expect(analyze([estimated]).hasApproximateText).toBe(true)
  // The copied array holds the same parts but is another object, so the failures recorded for the
  // old one do not apply.
  expect(analyze([{ ...estimated, contentParts: [...estimated.contentParts] }]).pendingTasks).toHaveLength(1)
})

// Each row gives the file's fields, the rules, the expected tokens and the modes of the tasks. The
// 501 lines are enough for a preview, but only when the model can read files itself: 7 tokens
// without that rule, 3 with it. A single named file costs 40 + 15 = 55.
test.each<[string, object, Partial<CountingRules>, number, string[]]>([
  ['that is not counted', {}, {}, 0, ['full']],
  ['that is counted', counted, {}, 7, []],
  ['whose size is not known', { ...counted, lineCount: undefined }, {}, 0, ['full']],
  ['that is long', { ...counted, lineCount: 501 }, {}, 7, []],
  ['that is cut to a preview', { ...counted, lineCount: 501 }, { modelSupportToolUseForFile: true }, 3, []],
  ['that is only searched', { ...counted, ragMode: 'session-retrieval' }, {}, 0, []],
  ['that is only named', counted, { sandboxMode: true }, 55, []],
])('a file %s', (_, fields, rules, tokens, modes) => {
  const { breakdown, pendingTasks } = analyze([message({ files: [{ ...file, ...fields }] })], rules)
  expect(breakdown.attachments).toBe(tokens)
  // The message has a text as well, whose task must not be mixed up with those of the file.
  expect(pendingTasks.flatMap(task => (task.type === 'attachment' ? task.contentMode : []))).toEqual(modes)
})

/**
 * A queue with a fake counter and store. Each call of the store adds one entry to `writes`, so the
 * tests can tell one write with three results from three writes.
 */
function start(countOne: (task: TokenTask) => Promise<TokenCount>) {
  // Starts the counts of all tasks handed over together, and fails as a whole when one of them
  // does.
  const count = (tasks: readonly TokenTask[]) => Promise.all(tasks.map(countOne))
  const writes: string[][] = []
  const store = async (_: string, results: readonly TokenResult[]) => {
    writes.push(results.map(({ messageId, tokens }) => `${messageId}: ${tokens}`))
  }
  const queue = new ComputationQueue('chat', count, store, async () => {})
  return { queue, writes }
}

test('all that is counted in a second is stored with one write', async () => {
  const asked: string[] = []
  const { queue, writes } = start(async ({ messageId }) => {
    asked.push(messageId)
    return { tokens: 1 }
  })
  const { pendingTasks } = analyze(readMessages('u1 a1 u2'))
  // The second call passes the same task objects, so the queue has to recognise work it already
  // has.
  queue.setTasks(pendingTasks)
  queue.setTasks(pendingTasks) // Drawn again: nothing is counted twice.
  await vi.waitFor(() => expect(writes).toEqual([['u2: 1', 'a1: 1', 'u1: 1']]))
  expect(asked).toEqual(['u2', 'a1', 'u1'])
  // The queue goes on working after a write: a later task gets a write of its own.
  queue.setTasks(analyze(readMessages('u3')).pendingTasks)
  await vi.waitFor(() => expect(writes.at(-1)).toEqual(['u3: 1']))
})

test('who leaves the chat ends its work, and what was done is stored', async () => {
  const asked: string[] = []
  const { queue, writes } = start(async ({ messageId }) => {
    asked.push(messageId)
    // Stops the queue in the middle of a count and then fails that count, as an aborted one would.
    // The result for u2 is there by then and must still be written.
    if (messageId === 'a1') queue.stop()
    if (messageId === 'a1') throw new Error('aborted')
    return { tokens: 1 }
  })
  // The texts are long so that the queue does not hand over all three at once. Otherwise `start`
  // would ask for u1 too, and the check that only u2 and a1 were asked for would fail.
  const long = { contentParts: [{ type: 'text' as const, text: 'x'.repeat(70_000) }] }
  queue.setTasks(analyze(readMessages('u1 a1 u2').map(short => ({ ...short, ...long }))).pendingTasks)
  await vi.waitFor(() => expect(writes).toEqual([['u2: 1']]))
  expect(asked).toEqual(['u2', 'a1'])
})

test('a count is stored with the text that was counted, and with no other', () => {
  const [task] = analyze([message()]).pendingTasks
  const result = { ...task!, tokens: 4, calculatedAt: 9 }
  // Takes over the array of the task itself, because the result belongs to that object and not to
  // equal text.
  const original = message({ contentParts: (task as { contentParts: Message['contentParts'] }).contentParts })
  // The count for the other tokenizer type has to survive the new one.
  const stored = applyResult({ ...original, tokenCountMap: { deepseek: 5 } }, { ...result, isApproximate: true })
  expect(stored).toMatchObject({
    tokenCountMap: { default: 4, deepseek: 5 },
    tokenCalculatedAt: { default: 9 },
    tokenCountApproximate: { default: true },
  })
  // An exact result for the same text removes the mark of the estimate.
  expect(applyResult(stored, result).tokenCountApproximate).toBeUndefined()
  // Reads the message anew, which gives equal parts in another array. The result is dropped, and
  // the same object comes back, so nothing counts as changed.
  const edited = message()
  expect(applyResult(edited, result)).toBe(edited)
})
