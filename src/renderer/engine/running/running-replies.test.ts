/*
 * Drives the runtime store alone, with a new store in each test, and judges it by three things:
 * what its calls return, which entries it still lists, and whether the abort signal of a run has
 * fired. Runs, stops, chat-wide gates, preparation leases and stream drains meet in the same
 * store, so many tests check that ending one of them leaves the others as they should be.
 */
import { expect, test, vi } from 'vitest'
import { GenerationRuntimeStore } from './running-replies'
import { messageStopOperationKey, sessionStopOperationKey } from './stop-operations'

/**
 * A change of phase makes a new entry but keeps the controller, so this signal tells of an abort
 * however often the entry is replaced.
 */
const start = (store: GenerationRuntimeStore, messageId = 'reply') => {
  const entry = store.start('chat', messageId)
  return { entry, signal: entry.abortController.signal }
}

test('a stop that came before its run strikes that run, once', () => {
  const store = new GenerationRuntimeStore()
  store.requestAbort('chat', 'reply', 7)
  const first = start(store)
  expect(first.signal).toMatchObject({ aborted: true, reason: 7 })
  expect(store.get('chat', 'reply')).toBe(first.entry)
  // The first run has used up the reason 7, so this one starts unharmed and takes the place of the
  // first.
  expect(start(store).signal.aborted).toBe(false)

  // Nothing was there to abort, hence false, but the reason is kept for later. The second call
  // finds it and returns true.
  expect(store.discard('chat', 'other', 'message-deleted')).toBe(false)
  expect(store.discard('chat', 'other', 'message-deleted')).toBe(true)
  expect(start(store, 'other').signal.aborted).toBe(true)
})

test('while a chat is being stopped, runs start aborted and unseen, and nothing new is prepared', () => {
  const store = new GenerationRuntimeStore()
  const earlier = store.beginSessionStop('chat', 1)
  // A second stop replaces the gate of the first, so runs get reason 2 and the earlier gate can no
  // longer open the chat.
  const gate = store.beginSessionStop('chat', 2)
  expect(start(store).signal).toMatchObject({ aborted: true, reason: 2 })
  expect(store.get('chat')).toBeUndefined()
  expect(store.acquireGenerationPreparationLease('chat')).toBeUndefined()
  expect(store.clearSessionStop('chat', earlier)).toBe(false)
  expect(store.clearSessionStop('chat', gate)).toBe(true)
  expect(start(store).signal.aborted).toBe(false)
})

test('an earlier run can do nothing to a newer one of the same message', () => {
  const store = new GenerationRuntimeStore()
  const old = start(store)
  const current = start(store)
  expect(old.signal.aborted).toBe(true)
  for (const act of [
    () => store.finishActive('chat', 'reply', old.entry),
    () => store.clear('chat', 'reply', old.entry),
    () => store.setPhase('chat', 'reply', 'paused', old.entry),
    () => store.beginStop('chat', 'reply', 0, old.entry),
    () => store.retarget('chat', 'reply', 'next', old.entry),
    () => store.abort('chat', 'reply', 0, old.entry),
  ]) {
    // Some of these return false and others undefined. Each compares the controller of the entry
    // passed with that of the current run, and does nothing when they differ.
    expect(act()).toBeFalsy()
  }
  expect(store.list('chat')).toEqual([current.entry])
  expect(current.signal.aborted).toBe(false)
})

test('a paused run can not be stopped, a stopping one keeps its phase, and both outlive their end', () => {
  const store = new GenerationRuntimeStore()
  const paused = start(store, 'paused')
  store.setPhase('chat', 'paused', 'paused', paused.entry)
  expect(store.beginStop('chat', 'paused', 1)).toBeUndefined()
  expect(paused.signal.aborted).toBe(false)

  const stopped = start(store)
  const stopping = store.beginStop('chat', 'reply', 1)
  // The second stop gets the entry of the first and its reason 2 is dropped, as the signal shows
  // below.
  expect(store.beginStop('chat', 'reply', 2)).toBe(stopping)
  expect(store.setPhase('chat', 'reply', 'streaming')).toBe(stopping)
  expect(store.retarget('chat', 'reply', 'next')).toBeUndefined()
  expect(stopped.signal.reason).toBe(1)

  for (const messageId of ['paused', 'reply']) expect(store.finishActive('chat', messageId)).toBe(false)
  // This entry still says 'preparing', but it has the controller of the stopping one and so is
  // accepted.
  expect(store.clear('chat', 'reply', stopped.entry)).toBe(true)
  expect([...store.getActiveMessageIds('chat')]).toEqual(['paused'])
})

test('a stop ends with what it is for, whether it has failed or not', async () => {
  const store = new GenerationRuntimeStore()
  const ofReply = messageStopOperationKey('chat', 'reply')
  const ofChat = sessionStopOperationKey('chat')
  const fail = async () => {
    // The run must start before the chat's gate is set, or it would not be stored and there would
    // be no phase to see.
    start(store)
    store.beginStop('chat', 'reply', 1)
    store.beginSessionStop('chat', 1)
    for (const key of [ofReply, ofChat]) {
      await store.stops.startGenerationStop(key, () => Promise.reject(new Error('full'))).catch(() => {})
    }
  }
  // In order: the phase of the reply, whether the chat is being stopped, the stop status of the
  // reply, and that of the chat.
  const describe = () => [
    store.get('chat', 'reply')?.phase,
    store.isSessionStopRequested('chat'),
    ...[ofReply, ofChat].map(key => store.stops.getGenerationStopStatus(key)),
  ]
  await fail()
  expect(describe()).toEqual(['stopping', true, 'failed', 'failed'])
  store.settle('chat', 'reply')
  expect(describe()).toEqual([undefined, true, 'idle', 'failed'])
  store.forgetSession('chat', 'session-deleted')
  expect(describe()).toEqual([undefined, false, 'idle', 'idle'])

  await fail()
  store.discard('chat', 'reply', 'message-deleted')
  expect(describe()).toEqual([undefined, true, 'idle', 'failed'])
  // The gate has to go first: a run that starts behind it returns early and would leave the failed
  // stop of the chat standing.
  store.clearSessionStop('chat')
  start(store, 'next')
  expect(describe()).toEqual([undefined, false, 'idle', 'idle'])
})

test('a run moves to another message unless that has one', () => {
  const store = new GenerationRuntimeStore()
  const { entry } = start(store)
  start(store, 'taken')
  expect(store.retarget('chat', 'reply', 'taken', entry)).toBeUndefined()
  // The entry moves with its controller, so whoever holds the signal still follows the same run.
  // It is stored anew under 'next' and therefore comes after 'taken'.
  expect(store.retarget('chat', 'reply', 'next', entry)?.abortController).toBe(entry.abortController)
  expect([...store.getActiveMessageIds('chat')]).toEqual(['taken', 'next'])
})

test('a stop waits for all replies that are being set up, and the end of the store for none', async () => {
  const store = new GenerationRuntimeStore()
  expect(store.waitForGenerationPreparationLeases('chat')).toBeUndefined()
  const leases = [1, 2].map(() => store.acquireGenerationPreparationLease('chat')!)
  const proceeded = vi.fn()
  const waiting = store.waitForGenerationPreparationLeases('chat')!.then(proceeded)
  store.releaseGenerationPreparationLease(leases[0]!)
  // Gives a promise turn to a waiter that was released too early, so that it would be noticed.
  await Promise.resolve()
  expect(proceeded).not.toHaveBeenCalled()
  store.releaseGenerationPreparationLease(leases[1]!)
  await waiting

  // This lease is never given back; only `dispose` can let the waiter go on.
  store.acquireGenerationPreparationLease('chat')
  const { signal } = start(store)
  const left = store.waitForGenerationPreparationLeases('chat')
  store.dispose()
  await left
  expect(signal.aborted).toBe(true)
})

test('abandoned streams are waited for until they have closed, however they end', async () => {
  const store = new GenerationRuntimeStore()
  store.registerUnsettledStreamDrain('chat', Promise.reject(new Error('cut')))
  store.registerUnsettledStreamDrain('chat', Promise.resolve())
  await store.waitForUnsettledStreamDrains('chat')
  // Each drain takes itself out of the set when it ends, by failure too, and the empty set is
  // removed before the wait above is over.
  expect(store.waitForUnsettledStreamDrains('chat')).toBeUndefined()
})

test('screens hear of each change once', () => {
  const store = new GenerationRuntimeStore()
  const versions: number[] = []
  const unsubscribe = store.subscribe(() => versions.push(store.getVersion()))
  const { entry } = start(store)
  store.setPhase('chat', 'reply', 'streaming', entry)
  // There is no run to abort, so the reason is only remembered and the version stays at 2. The
  // second `finishActive` finds nothing either, which leaves three changes: start, phase and end.
  store.requestAbort('chat', 'none', 1)
  store.finishActive('chat', 'reply', entry)
  store.finishActive('chat', 'reply', entry)
  unsubscribe()
  start(store)
  expect(versions).toEqual([1, 2, 3])
})
