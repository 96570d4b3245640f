import type { PrepareStepFunction, ToolSet } from 'ai'
import type { Message } from '../../../../shared/session/message'
import { findMessage } from '../../../core/session/lookup'
import { rendererApplication } from '../../../platform/application'
import { getLogger } from '../../../platform/logging/logger'
import { insertMessageAfter } from '../../conversation/change-messages'
import type { GenerationEntry } from '../../running/running-replies'
import type { SteeringConsumer } from '../generation-dependencies'
import { ReplyWriter } from './reply-writer'
import { unlessAborted } from './waiting'

const log = getLogger('generation-service')

/** A reply that people can interject into: it then ends, and goes on in a new message below theirs. */
export interface SteerableRun {
  entry: GenerationEntry
  reply: ReplyWriter
  readonly takenSteps: TakenSteps
  readonly options: { onContinued?(messageId: string): void }
}

/** Counts the steps of the model that have arrived in the reply as a whole. */
export class TakenSteps {
  private count = 0
  private proceed = () => {}

  add(steps = 1): void {
    this.count += steps
    this.proceed()
  }

  async waitFor(count: number): Promise<void> {
    while (this.count < count) {
      await new Promise<void>(resolve => {
        this.proceed = resolve
      })
    }
  }
}

/**
 * Lets the model see before each of its steps what people have interjected; without a consumer another reply takes that.
 * `precedingId` names the message before the reply, below which they stand as long as the reply is empty.
 */
export function steerSteps(
  run: SteerableRun,
  consumer: SteeringConsumer | undefined,
  { precedingId, prepareStep }: { precedingId: string; prepareStep?: PrepareStepFunction<ToolSet> },
): PrepareStepFunction<ToolSet> {
  let anchorId = precedingId
  let isInPlace = false
  return async step => {
    const prepared = await prepareStep?.(step)
    // A step is prepared while the results of the one before it are still being stored. They belong above the message,
    // and the step's tools ask more carefully once the chat holds texts of others.
    await unlessAborted(run.entry.abortController.signal, () => run.takenSteps.waitFor(step.stepNumber))
    if (!consumer) return prepared
    const hasBegun = run.reply.hasParts
    if (hasBegun && !isInPlace) anchorId = run.entry.messageId
    const { messages, consumed } = await consumer.inject(prepared?.messages ?? step.messages, anchorId)
    const last = consumed.at(-1)
    if (last) {
      anchorId = last.id
      if (hasBegun) isInPlace = !(await continueBelow(run, last))
      consumer.admitAnchor(run.entry.messageId)
    }
    return messages ? { ...prepared, messages } : prepared
  }
}

/** False when the reply has to go on where it is. */
async function continueBelow(run: SteerableRun, { id }: Message): Promise<boolean> {
  const { generationRuntime, sessionQueryBridge } = rendererApplication
  const { sessionId, abortController } = run.entry
  if (abortController.signal.aborted) return false
  const next = run.reply.createContinuation()
  run.options.onContinued?.(next.id)
  try {
    await insertMessageAfter(sessionId, next, id, { requireAnchor: true })
  } catch (error) {
    const session = await sessionQueryBridge.getSession(sessionId).catch(() => null)
    if (!session || !findMessage(session, next.id)) {
      log.error('Steering continuation insert failed, continuing in place', error)
      return false
    }
  }
  try {
    await run.reply.endSteered()
  } catch (error) {
    log.error('The first part of a steered reply could not be stored yet', error)
  }
  const entry = generationRuntime.retarget(sessionId, run.entry.messageId, next.id, run.entry)
  if (!entry) return false // It is being stopped.
  run.entry = entry
  run.reply = new ReplyWriter(sessionId, next)
  return true
}
