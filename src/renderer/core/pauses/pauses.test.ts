/*
 * Runs the pause logic on plain message data, from the thrown error over the marked calls to the
 * decision that settles them and the new run. Small builders make the calls and the reply a1, and
 * calls are compared as one string of their ids, which also pins their order. Where an expectation
 * uses toBe on an object or a list, the point is identity: unchanged data has to come back as the
 * same object, not as an equal copy. The last tests cover what a stop, a retry and a repeated call
 * id do to the parts of a reply.
 */
import { expect, test } from 'vitest'
import type {
  Message,
  MessageContentPart,
  MessageToolCallPart,
  ToolCallPauseReason,
} from '../../../shared/session/message'
import { cancelRunningToolCallBatch, finishAbortedGeneration } from '../session/ended-replies'
import { getToolCallPause } from './pause-reasons'
import {
  applyPersistentToolCallPause,
  createPausedToolCallExecutionContext,
  findPausedApprovalBatch,
  findPausedToolCallLimitBatch,
  markToolCallPaused,
} from './paused-tool-calls'
import { hasPendingPauseInteraction, listPendingPauseInteractions } from './pending-interactions'
import { shouldPauseOnToolCallLimit, ToolCallLimitPausedError, withToolCallLimitPause } from './tool-call-limit'
import { findLastRetryableToolCallPart, keepContentPartsThroughToolCall, updateToolCallPart } from './tool-call-parts'

/**
 * The 25 has to agree with the errors built below, because the expected reason takes its number
 * from them.
 */
const limit: ToolCallPauseReason = { type: 'tool_call_limit', maxToolCalls: 25 }
const exec: ToolCallPauseReason = { type: 'user_exec_approval', command: 'ls', workdir: '/home' }
const escalation: ToolCallPauseReason = {
  type: 'command_escalation_approval',
  command: 'ls',
  retryOf: 'c0',
  justification: 'why',
  workdir: '/',
}

/**
 * The fields are spread last, so a test can override the state and the tool name.
 */
const call = (toolCallId: string, fields: Partial<MessageToolCallPart> = {}): MessageToolCallPart => ({
  type: 'tool-call',
  state: 'call',
  toolCallId,
  toolName: 'web_search',
  ...fields,
})
/**
 * Without a step, stepIndex is present but undefined, which toEqual treats like a missing key.
 */
const paused = (toolCallId: string, pauseReason: ToolCallPauseReason, stepIndex?: number) =>
  call(toolCallId, { state: 'paused', pauseReason, stepIndex })
const reply = (...contentParts: MessageContentPart[]): Message => ({ id: 'a1', role: 'assistant', contentParts })
const ids = (parts: MessageToolCallPart[]) => parts.map(part => part.toolCallId).join(' ')

// Errors are told apart by name, so plain objects serve as well. A required field that is missing
// or of the wrong type means no pause at all: '25' as a string gives undefined. A bad optional
// field is only dropped, as with the explanation 5 or the edits 'x', while an unknown stats mode
// such as 'delete' costs the whole stats but not the pause.
test.each<[Record<string, unknown>, unknown]>([
  [new ToolCallLimitPausedError('c', 'find', 25) as never, limit],
  [{ name: 'ToolCallLimitPausedError', maxToolCalls: '25' }, undefined],
  [
    { name: 'UserExecApprovalPausedError', command: 'ls', explanation: 5, explanationError: 'no', workdir: '/home' },
    exec,
  ],
  [{ name: 'UserExecApprovalPausedError' }, undefined],
  [{ ...escalation, name: 'CommandEscalationApprovalPausedError' }, escalation],
  [
    {
      name: 'FileMutationApprovalPausedError',
      title: 't',
      preview: 'p',
      stats: { mode: 'edit', edits: 'x', addedLines: 1, removedLines: 2 },
    },
    {
      type: 'file_mutation_approval',
      title: 't',
      preview: 'p',
      stats: { mode: 'edit', addedLines: 1, removedLines: 2 },
    },
  ],
  [
    {
      name: 'FileMutationApprovalPausedError',
      title: 't',
      preview: 'p',
      stats: { mode: 'delete', addedLines: 1, removedLines: 2 },
    },
    { type: 'file_mutation_approval', title: 't', preview: 'p' },
  ],
  [
    { name: 'AppActionApprovalPausedError', action: 'a', title: 't', preview: 'p' },
    { type: 'app_action_approval', action: 'a', title: 't', preview: 'p' },
  ],
  [{ name: 'AbortError' }, undefined],
])('%o pauses its call with %o', (error, reason) => {
  // Each row gets its call id here; without a pause the optional chaining yields the undefined
  // that the row expects.
  expect(getToolCallPause(Object.assign(error, { toolCallId: 'c' }))?.pauseReason).toEqual(reason)
})

// Call c already has its result, so even the limit leaves it alone.
test('the limit pauses all calls that have not run, an approval only its own', () => {
  const parts = [call('a'), call('b'), call('c', { state: 'result' }), call('d')]
  const pausedIds = (next: MessageContentPart[]) =>
    ids(next.filter(part => part.type === 'tool-call' && part.state === 'paused') as MessageToolCallPart[])
  expect(pausedIds(markToolCallPaused(parts, 'b', limit))).toBe('a b d')
  expect(pausedIds(markToolCallPaused(parts, 'b', exec))).toBe('b')
  // The extra stepIndex shows that fields of the state other than its parts survive the change.
  const state = { contentParts: parts, stepIndex: 3 }
  const next = applyPersistentToolCallPause(state, new ToolCallLimitPausedError('a', 'find', 25))
  expect([next.stepIndex, pausedIds(next.contentParts)]).toEqual([3, 'a b d'])
  // An error that is no pause must come out again, or a real failure would pass for a call that
  // waits.
  const broken = new Error('broken')
  expect(() => applyPersistentToolCallPause(state, broken)).toThrow(broken)
})

test('tools share one count, and what is no tool has none', async () => {
  const ran: string[] = []
  const tool = (name: string) => ({ description: name, execute: async () => ran.push(name) })
  // With a limit of 2, one run of a and one of b use up the shared count, so the third execution
  // is refused whichever tool it is for.
  const tools = withToolCallLimitPause({ a: tool('a'), b: tool('b'), note: 'text' }, 2)
  await tools.a.execute()
  await tools.b.execute()
  // Reflect.apply passes the arguments that the declared type of execute does not have. The
  // wrapper throws at once instead of returning a rejected promise, hence the arrow function
  // around it.
  expect(() => Reflect.apply(tools.a.execute, tools.a, [{}, { toolCallId: 'c3' }])).toThrow(
    new ToolCallLimitPausedError('c3', 'a', 2),
  )
  // Without a call id there is no part that could be paused, so the tool answers with an error
  // object, which needs no await.
  expect(tools.b.execute()).toEqual({ error: 'Tool call limit reached (2). Please continue manually.' })
  expect([ran, tools.note, tools.a.description]).toEqual([['a', 'b'], 'text', 'a'])
})

// The chat's own setting comes first, even with full access. Next, full access switches the limit
// off although the global setting is on. The global setting counts after that, and with no
// settings at all the limit applies.
test.each([
  [{ pauseOnToolCallLimit: false }, { pauseOnToolCallLimit: true }, false],
  [{ pauseOnToolCallLimit: true, agentFullAccess: true }, {}, true],
  [{ commandApprovalMode: 'full_access' as const }, { pauseOnToolCallLimit: true }, false],
  [{}, { pauseOnToolCallLimit: false }, false],
  [undefined, undefined, true],
])('with the session settings %o and the global ones %o the limit applies: %s', (session, global, expected) => {
  expect(shouldPauseOnToolCallLimit(session, global)).toBe(expected)
})

test('a reply asks once for the limit and once for each approval', () => {
  // Call c waits at the same limit as a and adds no second question; d is not paused.
  const messages = [reply(paused('a', limit), paused('b', exec), paused('c', limit), call('d'))]
  const interactions = listPendingPauseInteractions(messages)
  expect(interactions).toEqual([
    { kind: 'tool_call_limit', messageId: 'a1', toolCallId: 'a', maxToolCalls: 25 },
    { kind: 'approval', messageId: 'a1', toolCallId: 'b', pauseReason: exec },
  ])
  // The result is cached by the identity of the list, so a changed conversation needs a new array,
  // or the old interactions come back.
  expect(listPendingPauseInteractions(messages)).toBe(interactions)
  expect(hasPendingPauseInteraction([reply(call('a'))])).toBe(false)
})

test('one decision settles the calls of the limit, or the approvals of one step', () => {
  const message = reply(
    paused('a', limit, 1),
    paused('b', exec, 1),
    paused('c', escalation, 1),
    paused('d', exec, 2),
    paused('e', limit, 2),
    paused('f', exec),
  )
  // The limit batch ignores steps: a is of step 1 and e of step 2.
  expect(ids(findPausedToolCallLimitBatch(message, 'e'))).toBe('a e')
  expect(ids(findPausedToolCallLimitBatch(message, 'b'))).toBe('')
  // The kind of approval does not matter within a step, so b and c go together, while d belongs to
  // step 2.
  expect(ids(findPausedApprovalBatch(message, 'b'))).toBe('b c')
  // A call without a step can't be matched with others and stands alone.
  expect(ids(findPausedApprovalBatch(message, 'f'))).toBe('f')
  expect(ids(findPausedApprovalBatch(message, 'a'))).toBe('')
})

test('an approval reaches only the call that it was given for', () => {
  const part = paused('c', escalation)
  // The command arrives as the preview and retryOf as approvalRetryOf; the justification is not
  // handed on.
  expect(createPausedToolCallExecutionContext(part, 'c')).toEqual({
    toolCallId: 'c',
    approved: true,
    approvalPreview: 'ls',
    approvalWorkdir: '/',
    approvalRetryOf: 'c0',
  })
  // Although the part still holds its reason, none of its details reach the tool without approval.
  expect(createPausedToolCallExecutionContext(part, 'other')).toEqual({ toolCallId: 'c', approved: false })
})

test('a stopped reply closes what was running at the time of the stop', () => {
  const waiting = paused('p', exec)
  const parts = [
    { type: 'reasoning' as const, text: 'hm', startTime: 500 },
    call('r', { toolName: 'code_execution', startTime: 900, resultStorageKey: 'old' }),
    call('w'),
    waiting,
  ]
  const running: Message = { ...reply(), generating: true, status: [{ type: 'sending_file' }] }
  // The stop is at 1000, so the reasoning took 1000 - 500 = 500 and r took 1000 - 900 = 100. Call
  // w never got a start time and gets no duration. The stored result 'old' must not outlive the
  // new one, and the waiting call stays open for its decision.
  expect(finishAbortedGeneration(running, parts, 1000)).toEqual({
    ...reply(
      { type: 'reasoning', text: 'hm', startTime: 500, duration: 500 },
      call('r', {
        toolName: 'code_execution',
        state: 'result',
        startTime: 900,
        duration: 100,
        result: { success: false, exitCode: 130, stdout: '', stderr: '', cancelled: true },
      }),
      call('w', { state: 'error', result: { error: 'Tool execution stopped by user.', cancelled: true } }),
      waiting,
    ),
    generating: false,
    status: [],
    finishReason: 'canceled',
  })
  // Neither a paused nor a finished call is running, so naming them changes nothing and the same
  // message returns.
  const settled = reply(waiting, call('d', { state: 'result' }))
  expect(cancelRunningToolCallBatch(settled, new Set(['p', 'd']))).toBe(settled)
})

test('a retry starts from the last call that does not wait, without what followed it', () => {
  const message = reply(call('a', { state: 'result' }), { type: 'text', text: 'so' }, paused('b', exec))
  // The paused b is passed over, so a is the last one; cutting after it drops the text and b.
  expect(findLastRetryableToolCallPart(message)?.toolCallId).toBe('a')
  expect(keepContentPartsThroughToolCall(message, 'a')).toHaveLength(1)
  expect(keepContentPartsThroughToolCall(message, 'gone')).toHaveLength(3)
})

test('of two calls with one id, which some services give anew in each step, the later one is meant', () => {
  const finished = call('call_0', { state: 'result', result: 'deleted' })
  const message = reply(finished, { type: 'text', text: 'Once more.' }, call('call_0'))
  // Only the later call may change: the finished one would otherwise lose its result and wait for
  // approval again.
  const waiting = markToolCallPaused(message.contentParts, 'call_0', exec)
  expect(waiting).toEqual([finished, message.contentParts[1], paused('call_0', exec)])
  expect(findPausedApprovalBatch(reply(...waiting), 'call_0')).toHaveLength(1)
  expect(keepContentPartsThroughToolCall(message, 'call_0')).toHaveLength(3)
  const approved = updateToolCallPart(reply(...waiting), 'call_0', part => ({ ...part, state: 'call' }))
  expect(approved.contentParts[0]).toBe(finished)
})
