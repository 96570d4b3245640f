/*
 * Drives one reply of a chat from a message that already exists to its stored end. Control goes
 * from orchestrate to begin, which loads the chat and waits for earlier streams to close, and on
 * to ask, which runs the tool calls it was handed, prepares the request and feeds the model's
 * stream into the reply. writeToItsEnd then completes the reply, pauses it or hands the error to
 * endEarly. All steps share one mutable Run: its entry carries the abort signal, and steering can
 * swap both entry and reply while the stream is read.
 */
import type { ChatCallOptions, ChatStreamPart } from '../../../shared/models/call/model-call'
import type { ModelDependencies } from '../../../shared/models/call/model-dependencies'
import type { ModelObject } from '../../../shared/models/providers/model-object'
import { resolveReasoningProviderOptions } from '../../../shared/models/reasoning/stored-options'
import type { Message } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import type { SessionSettings } from '../../../shared/settings/session-settings'
import type { Settings } from '../../../shared/settings/settings'
import {
  MAX_TOOL_CALLS_BEFORE_CONFIRMATION,
  shouldPauseOnToolCallLimit,
  withToolCallLimitPause,
} from '../../core/pauses/tool-call-limit'
import { finishAbortedGeneration } from '../../core/session/ended-replies'
import { getAbortStoppedAt, isStopped } from '../../core/session/streaming'
import type {
  GenerationDependencies,
  GenerationOptions,
  PreparationRequest,
  PreparedGeneration,
  SteeringConsumer,
} from './generation-dependencies'
import { ReplyWriter } from './reply-writer'
import { runToolCalls } from './run-tool-calls'
import type { GenerationEntry } from './runtime-store'
import { type SteerableRun, steerSteps, TakenSteps } from './steer-reply'
import { settledWithin, unlessAborted } from './waiting'

/** The next message of the chat waits for a stream that was left, but not for one that never closes. */
const LONGEST_CLOSING_MS = 5000

/** What a run has loaded and settled before it asks a model. Entry and reply change when people interject. */
interface Run extends SteerableRun {
  options: GenerationOptions
  session: Session
  sessionSettings: SessionSettings
  settings: Settings
  config: { uuid: string }
  /** The conversation that leads to the reply. */
  context: { messages: Message[]; index: number }
  /** Initialised. */
  message: Message
}

/**
 * Writes replies. A run takes a message that already stands in its chat, asks the model, shows and stores what arrives,
 * and leaves the message finished, paused, canceled or failed. Nothing is kept between runs.
 */
export class GenerationService {
  constructor(readonly dependencies: GenerationDependencies) {}

  /** A chat that is deleted on the way ends its run quietly. */
  async orchestrate(sessionId: string, target: Message, options: GenerationOptions = {}): Promise<void> {
    try {
      await this.orchestrateExistingSession(sessionId, target, options)
    } catch (error) {
      if (!this.dependencies.sessions.isSessionMissingError(error)) throw error
    }
  }

  /**
   * Reuses the caller's entry or starts one. Whatever happens in between, the finally block
   * detaches the outer signal, finishes the entry and wakes the queue, and errors still reach the
   * caller.
   */
  async orchestrateExistingSession(sessionId: string, target: Message, options: GenerationOptions = {}): Promise<void> {
    const { runtime, queue } = this.dependencies
    const started = options.entry ?? runtime.start(sessionId, target.id)
    const unfollow = followAbort(options.externalAbortSignal, started.abortController)
    let run: Run | undefined
    try {
      run = await this.begin(started, target, options)
      if (run) await this.write(run)
    } finally {
      unfollow()
      // Read from the run again, since the entry may have been swapped meanwhile. Without a run,
      // because begin threw or returned nothing, the started entry is the one to finish.
      const { entry } = run ?? { entry: started }
      runtime.finishActive(sessionId, entry.messageId, entry)
      // The pause comes before the wake, so that a queue woken after a stop is paused already.
      if (isStopped(entry.abortController.signal)) queue.pause(sessionId)
      queue.wake(sessionId)
    }
  }

  /** Marks the message as one that is being written. Nothing when the run is over already. */
  private async begin(entry: GenerationEntry, target: Message, options: GenerationOptions): Promise<Run | undefined> {
    const { sessions, settings: settingsService, host, analytics, runtime } = this.dependencies
    const { sessionId } = entry
    const { signal } = entry.abortController
    const settings = settingsService.getSettings()
    const session = await sessions.getSession(sessionId)
    const sessionSettings = await sessions.getSessionSettings(sessionId)
    const config = await host.getConfig()
    if (!session || !sessionSettings) return undefined

    let message = target
    // The signal is tested again after the waits. A run stopped during loading skips both blocks,
    // and cancel then works on the target as it was passed in.
    if (!signal.aborted) {
      message = await sessions.initializeTargetMessage(target, sessionSettings, settings, session.type)
    }
    if (!signal.aborted) {
      // A new reply has just been stored as one that is being written: the model needn't wait for a second write.
      if (options.entry) sessions.updateStreamingCache(sessionId, message)
      else await sessions.persistStreamingMessage(sessionId, message)
    }
    // Reads message when it is called, so it finishes the initialised message if there is one. The
    // undefined result makes the caller skip write.
    const cancel = async () => {
      const stoppedAt = getAbortStoppedAt(signal, host.now())
      const canceled = finishAbortedGeneration(message, message.contentParts, stoppedAt)
      await sessions.persistStreamingMessage(sessionId, canceled, { refreshCounting: true })
      return undefined
    }
    if (signal.aborted) return cancel()
    analytics.trackGenerate(sessionId, sessionSettings, settings, session.type, options)

    // Messages given by the caller win, provided the target is among them and not first; otherwise
    // the stored session is searched.
    const context =
      findContext(options.contextMessages, target.id) ?? sessions.findTargetMessageIndex(session, target.id)
    if (!context) return undefined

    // Asks again after each wait, because another stream may have been registered in the meantime.
    // The loop ends once none is left, and a rejected wait ends the run as canceled.
    for (;;) {
      const closing = runtime.waitForUnsettledStreamDrains(sessionId)
      if (!closing) break
      try {
        await unlessAborted(signal, () => closing)
      } catch {
        return cancel()
      }
    }
    const reply = new ReplyWriter(this.dependencies, sessionId, message)
    const takenSteps = new TakenSteps()
    return { entry, reply, takenSteps, options, session, sessionSettings, settings, config, context, message }
  }

  private async write(run: Run): Promise<void> {
    // The ids of the conversation as it stands before the model is asked. The consumer exists only
    // while the reply is written and is released on failure too.
    const contextIds = new Set(run.context.messages.map(({ id }) => id))
    const steering = this.dependencies.queue.registerSteeringConsumer(run.entry.sessionId, contextIds)
    try {
      await this.writeToItsEnd(run, steering)
    } finally {
      steering?.release()
    }
  }

  private async writeToItsEnd(run: Run, steering: SteeringConsumer | undefined): Promise<void> {
    const { host } = this.dependencies
    // Only ask is covered by the catch. An error thrown while a complete reply is stored goes to
    // the caller and doesn't turn the reply into a failed one.
    try {
      await this.ask(run, steering)
    } catch (error) {
      return this.endEarly(run, error)
    }
    if (run.reply.isPaused) return this.pause(run)

    const message = await run.reply.complete()
    if (run.options.operationType === 'send_message') host.markFirstSuccessfulChatCompleted()
    host.afterMessageGenerated(run.entry.sessionId, message)
  }

  /** Takes the model's reply to its end; fails when the run is stopped. */
  private async ask(run: Run, steering: SteeringConsumer | undefined): Promise<void> {
    const { models, preparation, runtime } = this.dependencies
    const { entry, reply, options, message } = run
    const { signal } = entry.abortController
    const { model, context } = await unlessAborted(signal, () => models.createContext(run.sessionSettings))
    // An appended reply takes up its existing parts first, because the tool calls below write into
    // it.
    if (options.appendToMessage) reply.begin([], message.contentParts)
    if (options.toolCalls) {
      // Overrides the index from describeRequest, which points past the reply when appending. With
      // the reply at index 4, the tools are built for 4, while the later preparation gets 5.
      const request = { ...this.describeRequest(run, model, context), targetMessageIndex: run.context.index }
      const tools = await unlessAborted(signal, () => preparation.buildToolsForPausedToolCall(request))
      await runToolCalls(reply, options.toolCalls, tools, signal)
    }
    // The tool calls may have paused the reply again, and then the model isn't asked.
    if (reply.isPaused) return
    // The request is described anew, since reply.current may have changed while the tool calls
    // ran.
    const prepared = await unlessAborted(signal, () => preparation.prepare(this.describeRequest(run, model, context)))
    if (!options.appendToMessage) {
      reply.begin(prepared.infoParts, prepared.fallbackToolCallPart ? [prepared.fallbackToolCallPart] : [])
    }

    const chunks = model.chatStream(prepared.coreMessages, this.steer(run, steering, addTools(run, prepared)))
    runtime.setPhase(entry.sessionId, entry.messageId, 'streaming', entry)
    await this.read(chunks, run)
    // Goes through run.reply and not the local reply, which may be outdated after steering.
    if (!run.reply.isPaused) run.reply.settle((parts, reason) => model.normalizeCompletedResponse(parts, reason))
  }

  private steer(run: Run, steering: SteeringConsumer | undefined, options: ChatCallOptions): ChatCallOptions {
    const { messages, index } = run.context
    const precedingId = messages[index - 1]?.id
    // A reply at index 0 has no message before it, so it can't be steered and keeps its options
    // unchanged.
    if (!steering || !precedingId) return options
    const { prepareStep } = options
    return { ...options, prepareStep: steerSteps(run, steering, this.dependencies, { precedingId, prepareStep }) }
  }

  private describeRequest(run: Run, model: ModelObject, modelContext: ModelDependencies): PreparationRequest {
    const { sessions, attachments, capabilities, host } = this.dependencies
    const { session, sessionSettings, settings, config, context, options, entry, reply } = run
    const { sessionId } = entry
    const { index } = context
    const agentModeSupported = capabilities.supports('agent-mode') && model.isSupportToolUse('agent')
    const agentMode = host.getAgentModeEntry(sessionId, session)
    // When appending, the copy of the list made by with() holds the reply as it is now, and the
    // context itself stays untouched.
    return {
      session,
      settings: sessionSettings,
      globalSettings: settings,
      config,
      messages: options.appendToMessage ? context.messages.with(index, reply.current) : context.messages,
      targetMessageIndex: options.appendToMessage ? index + 1 : index,
      compactionPoints: sessions.getCompactionPointsForTarget(session, run.message.id),
      model,
      modelContext,
      attachments,
      knowledgeBase: host.getKnowledgeBase(sessionId),
      webBrowsing: host.getWebBrowsing(sessionId, sessionSettings.provider),
      agentModeValue: agentModeSupported ? agentMode.value : 'off',
      agentModeLocked: agentMode.locked,
      agentModeSupported,
      signal: entry.abortController.signal,
      providerOptions: resolveReasoningProviderOptions(
        sessionSettings,
        sessionSettings.provider,
        sessionSettings.modelId,
      ),
      preserveLastPromptMessageToolCalls: options.appendToMessage ?? false,
    }
  }

  private async read(chunks: AsyncIterable<ChatStreamPart>, run: Run): Promise<void> {
    const { sessionId, abortController } = run.entry
    const { signal } = abortController
    // Iterated by hand, because for await would wait for the iterator to close when the loop is
    // left early. Here a stop ends the wait for the next piece at once, and closing goes on in the
    // background.
    const reader = chunks[Symbol.asyncIterator]()
    try {
      for (;;) {
        const { done, value } = await unlessAborted(signal, () => reader.next())
        if (done) break
        // Each piece is taken in full before the next is requested, which keeps them in order. A
        // step counts only after its closing piece is in the reply.
        await run.reply.take(value)
        if (value.type === 'finish-step') run.takenSteps.add()
      }
      // A stream may simply end when it is aborted. Throwing here sends such a reply to endEarly,
      // so that it isn't completed as if it were whole.
      signal.throwIfAborted()
      run.reply.pauseAtLimit()
    } finally {
      run.takenSteps.add(Number.POSITIVE_INFINITY)
      // Nobody has to wait for this but the next run, before it asks its model.
      const closing = settledWithin(LONGEST_CLOSING_MS, reader.return?.())
      this.dependencies.runtime.registerUnsettledStreamDrain(sessionId, closing)
    }
  }

  private async endEarly(run: Run, error: unknown): Promise<void> {
    const { sessions, host } = this.dependencies
    const { entry, reply, session, sessionSettings, options } = run
    const { signal } = entry.abortController
    // The order of the cases matters: a deleted chat has nothing left to write to, a stop outranks
    // whatever error it caused, and only an error that isn't a pause counts as a failure.
    if (sessions.isSessionMissingError(error)) return
    // A stop comes back in many forms, as an error of the connection or as its bare reason: only the signal tells.
    if (signal.aborted) return reply.endAborted(getAbortStoppedAt(signal, host.now()))
    if (reply.pause(error)) {
      reply.pauseAtLimit()
      return this.pause(run)
    }
    const { operationType } = options
    const agentMode = host.getAgentModeEntry(entry.sessionId, session).value
    await reply.endFailed(message =>
      sessions.handleGenerationError(error, message, sessionSettings, { agentMode, operationType }),
    )
  }

  /** The entry stays until the user has decided. */
  private async pause({ entry, reply }: Run): Promise<void> {
    await reply.endPaused()
    this.dependencies.runtime.setPhase(entry.sessionId, entry.messageId, 'paused', entry)
  }
}

/** Tools are counted anew in each run. */
function addTools({ sessionSettings, settings }: Run, { tools, chatOptions }: PreparedGeneration): ChatCallOptions {
  // Without tools the options go out with no tools added at all, not even an empty set.
  if (Object.keys(tools).length === 0) return chatOptions
  const isLimited = shouldPauseOnToolCallLimit(sessionSettings, settings)
  return {
    ...chatOptions,
    tools: isLimited ? withToolCallLimitPause(tools, MAX_TOOL_CALLS_BEFORE_CONFIRMATION) : tools,
  }
}

function findContext(messages: Message[] | undefined, targetId: string) {
  // A missing list and an unknown id both give -1. Index 0 is refused as well, since no message
  // would lead to the reply.
  const index = messages?.findIndex(message => message.id === targetId) ?? -1
  return messages && index > 0 ? { messages, index } : null
}

function followAbort(signal: AbortSignal | undefined, abortController: AbortController): () => void {
  const abort = () => abortController.abort(signal?.reason)
  // A signal that has already aborted fires no further event, so this case is handled by hand. The
  // returned function removes the listener, so that an outer signal that outlives the run doesn't
  // keep the controller.
  if (signal?.aborted) abort()
  signal?.addEventListener('abort', abort, { once: true })
  return () => signal?.removeEventListener('abort', abort)
}
