/*
 * Carries one reply from its start to its stored ending. `orchestrate` registers an entry for the
 * run, `begin` loads the chat and stores the opening message, `ask` talks to the model, and
 * `writeToItsEnd` picks the ending that fits: suggested, paused, completed, canceled or failed.
 * The steps share a `Run` object and the abort signal of its entry, and long waits race against
 * that signal so that a stop takes effect at once. Because entry and reply on the `Run` can be
 * replaced during streaming, code that runs after it reads them from there again.
 */
import type { ChatCallOptions, ChatStreamPart } from '../../../../shared/models/call/model-call'
import type { ModelDependencies } from '../../../../shared/models/call/model-dependencies'
import type { ModelObject } from '../../../../shared/models/providers/model-object'
import { resolveReasoningProviderOptions } from '../../../../shared/models/reasoning/stored-options'
import type { Message } from '../../../../shared/session/message'
import type { Session } from '../../../../shared/session/session'
import { getLastUserMessage, isFirstUserTurn } from '../../../../shared/session/user-turns'
import type { SessionSettings } from '../../../../shared/settings/session-settings'
import type { Settings } from '../../../../shared/settings/settings'
import {
  MAX_TOOL_CALLS_BEFORE_CONFIRMATION,
  shouldPauseOnToolCallLimit,
  withToolCallLimitPause,
} from '../../../core/pauses/tool-call-limit'
import { finishAbortedGeneration } from '../../../core/session/ended-replies'
import { isOutside } from '../../../core/session/outside-texts'
import { SessionNotFoundError } from '../../../core/session/session-errors'
import { getAbortStoppedAt, isStopped } from '../../../core/session/streaming'
import { createModel } from '../../../models/dependencies/create-model'
import { createModelDependencies } from '../../../models/dependencies/page-model-dependencies'
import { attachmentResolver } from '../../../models/messages/attachment-resolver'
import { rendererApplication } from '../../../platform/application'
import { captureAgentModeException } from '../../../platform/crash-reports/report-work-mode-error'
import { platform } from '../../../platform/desktop/platform'
import { getLogger } from '../../../platform/logging/logger'
import { markSessionReplyCompleted } from '../../actions/session-activity'
import { setSessionAgentMode } from '../../actions/work-mode'
import { getSessionAgentModeEntry } from '../../actions/work-mode-entry'
import type { GenerationEntry } from '../../running/running-replies'
import { askForText } from '../../sessions/ask-for-text'
import { markFirstSuccessfulChatCompleted } from '../../sessions/first-successful-chat'
import { getSessionSettings } from '../../sessions/session-settings'
import type {
  GenerationDependencies,
  GenerationOptions,
  PreparationRequest,
  PreparedReply,
  SteeringConsumer,
  ToolCallsToRun,
} from '../generation-dependencies'
import { persistStreamingMessage, updateStreamingCache } from '../store/streaming-persistence'
import { trackGenerateEvent } from './generate-event'
import { handleGenerationError } from './generation-error'
import { ReplyWriter } from './reply-writer'
import { runToolCalls } from './run-tool-calls'
import { type SteerableRun, steerSteps, TakenSteps } from './steer-reply'
import { findTargetMessageIndex, getCompactionPointsForTarget, initializeTargetMessage } from './target-message'
import { settledWithin, unlessAborted } from './waiting'
import { trackSuggestionDecision } from './work-mode-events'
import { askAboutWorkMode, parseAgentModeSuggestionDecision, type WorkModeDecision } from './work-mode-suggestion'

const log = getLogger('generation-service')

/** The next message of the chat waits for a stream that was left, but not for one that never closes. */
const LONGEST_CLOSING_MS = 5000

/** The answer to a first message waits for this one. */
const LONGEST_DECISION_MS = 20_000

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
  /** Those that still have to run before the model is asked. */
  toolCalls?: ToolCallsToRun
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
      if (!(error instanceof SessionNotFoundError)) throw error
    }
  }

  async orchestrateExistingSession(sessionId: string, target: Message, options: GenerationOptions = {}): Promise<void> {
    const { queue } = this.dependencies
    const { generationRuntime } = rendererApplication
    // A caller that has registered the run already hands in its entry; otherwise one is started
    // here.
    const started = options.entry ?? generationRuntime.start(sessionId, target.id)
    const unfollow = followAbort(options.externalAbortSignal, started.abortController)
    let run: Run | undefined
    try {
      run = await this.begin(started, target, options)
      if (run) await this.write(run)
    } finally {
      unfollow()
      // People who interject can give the run another entry, so the current one is finished.
      // `started` is right only when `begin` gave no run.
      const { entry } = run ?? { entry: started }
      generationRuntime.finishActive(sessionId, entry.messageId, entry)
      // After a stop the queue is paused before it is woken, so that the wake finds it paused.
      if (isStopped(entry.abortController.signal)) queue.pause(sessionId)
      queue.wake(sessionId)
    }
  }

  /** Marks the message as one that is being written. Nothing when the run is over already. */
  private async begin(entry: GenerationEntry, target: Message, options: GenerationOptions): Promise<Run | undefined> {
    const { generationRuntime, sessionQueryBridge } = rendererApplication
    const { sessionId } = entry
    const { signal } = entry.abortController
    const settings = rendererApplication.settings.getSettings()
    const session = await sessionQueryBridge.getSession(sessionId)
    const sessionSettings = await getSessionSettings(sessionId)
    const config = await platform.getConfig()
    // Without a chat or its settings there is nothing to write to; the caller's cleanup still
    // runs.
    if (!session || !sessionSettings) return undefined

    let message = target
    // The stop may have come during any of the loads above, so the signal is looked at again
    // before each step. A run that is stopped by now keeps the target as it was handed in.
    if (!signal.aborted) {
      message = await initializeTargetMessage(target, sessionSettings, settings, session.type)
    }
    if (!signal.aborted) {
      // A new reply has just been stored as one that is being written: the model needn't wait for a second write.
      if (options.entry) updateStreamingCache(sessionId, message)
      else await persistStreamingMessage(sessionId, message)
    }
    // Reads `message` when called, so it ends whichever version exists by then, the given or the
    // initialised one, with the content it has.
    const cancel = async () => {
      const stoppedAt = getAbortStoppedAt(signal, Date.now())
      const canceled = finishAbortedGeneration(message, message.contentParts, stoppedAt)
      await persistStreamingMessage(sessionId, canceled, { refreshCounting: true })
      return undefined
    }
    if (signal.aborted) return cancel()
    // Runs stopped before this line are not tracked, while one that is stopped in the wait below
    // has been counted.
    trackGenerateEvent(sessionId, sessionSettings, settings, session.type, options)

    // Messages passed by the caller come before those of the stored chat, which are searched only
    // if the target isn't among the former or stands first there.
    const context = findContext(options.contextMessages, target.id) ?? findTargetMessageIndex(session, target.id)
    if (!context) return undefined

    // Another stream may have been left while the run waited for the last one, so it asks again
    // until none is open. Otherwise two streams of one chat could run side by side.
    for (;;) {
      const closing = generationRuntime.waitForUnsettledStreamDrains(sessionId)
      if (!closing) break
      try {
        await unlessAborted(signal, () => closing)
      } catch {
        return cancel()
      }
    }
    const reply = new ReplyWriter(sessionId, message)
    const takenSteps = new TakenSteps()
    const { toolCalls } = options
    const loaded = { session, sessionSettings, settings, config, context, message, toolCalls }
    return { entry, reply, takenSteps, options, ...loaded }
  }

  private async write(run: Run): Promise<void> {
    const contextIds = new Set(run.context.messages.map(({ id }) => id))
    // The consumer is told which messages the model will see already. It is released on every way
    // out, also after a failure.
    const steering = this.dependencies.queue.registerSteeringConsumer(run.entry.sessionId, contextIds)
    try {
      await this.writeToItsEnd(run, steering)
    } finally {
      steering?.release()
    }
  }

  private async writeToItsEnd(run: Run, steering: SteeringConsumer | undefined): Promise<void> {
    let suggestion: WorkModeDecision | undefined
    // Only the asking is guarded. If storing an ending further down fails, the error goes to the
    // caller and is not written on the reply.
    try {
      suggestion = await this.ask(run, steering)
    } catch (error) {
      return this.endEarly(run, error)
    }
    if (suggestion) return run.reply.endSuggesting(suggestion.reason)
    // A paused reply must not be completed: it is left open for the user's decision.
    if (run.reply.isPaused) return this.pause(run)

    const message = await run.reply.complete()
    if (run.options.operationType === 'send_message') markFirstSuccessfulChatCompleted()
    markSessionReplyCompleted(run.entry.sessionId, message)
  }

  /** Takes the model's reply to its end, or gives what is suggested in its place; fails when the run is stopped. */
  private async ask(run: Run, steering: SteeringConsumer | undefined): Promise<WorkModeDecision | undefined> {
    const { preparation } = this.dependencies
    const { entry, reply, options, toolCalls } = run
    const { signal } = entry.abortController
    const { model, context } = await unlessAborted(signal, () => loadModel(run.sessionSettings))
    // Comes before pending calls are run, since they belong to parts that the resumed reply
    // already holds.
    if (options.appendToMessage) reply.resume()
    const decision = await this.decideOnWorkMode(run, model)
    // Leaves before anything is prepared or streamed; the suggestion becomes the content of the
    // reply.
    if (decision?.suggest) return decision
    if (toolCalls) {
      // The tools are built for the paused reply itself, so the index that `describeRequest` moves
      // one further for a continued reply is set back to the reply's own.
      const request = { ...this.describeRequest(run, model, context), targetMessageIndex: run.context.index }
      const tools = await unlessAborted(signal, () => preparation.buildToolsForPausedToolCall(request))
      await runToolCalls(reply, toolCalls, tools, signal)
      // Cleared once the calls have run, so that a later failure of the model isn't reported as
      // one of the tool call. If a call throws, this line is not reached and `endEarly` still
      // finds them.
      run.toolCalls = undefined
    }
    // Running the pending calls can pause the reply again; then the model isn't asked.
    if (reply.isPaused) return undefined
    // The request is described a second time because the reply may hold new tool results by now,
    // and they have to be in the prompt.
    const prepared = await unlessAborted(signal, () => preparation.prepare(this.describeRequest(run, model, context)))
    // A continued reply keeps its parts; a new one begins with those from the preparation.
    if (!options.appendToMessage) {
      reply.begin(prepared.infoParts, prepared.fallbackToolCallPart ? [prepared.fallbackToolCallPart] : [])
    }
    // Only messages before the reply count: what comes after it had no influence on it.
    const before = run.context.messages.slice(0, run.context.index)
    if (prepared.isToldByOthers || before.some(isOutside)) reply.noteTextsOfOthers()

    const chunks = model.chatStream(prepared.coreMessages, this.steer(run, steering, addTools(run, prepared)))
    rendererApplication.generationRuntime.setPhase(entry.sessionId, entry.messageId, 'streaming', entry)
    await this.read(chunks, run)
    // Uses `run.reply` and not the local `reply`, which may be outdated after an interjection. A
    // paused reply isn't settled, since it will go on.
    if (!run.reply.isPaused) run.reply.settle((parts, reason) => model.normalizeCompletedResponse(parts, reason))
    return undefined
  }

  /** Before the first message of a chat whose mode is open gets its answer; nothing in all other cases. */
  private async decideOnWorkMode(run: Run, model: ModelObject): Promise<WorkModeDecision | undefined> {
    const { entry, session, sessionSettings, options, context } = run
    const { sessionId } = entry
    const isAnswer = options.operationType === 'send_message' && !options.appendToMessage
    // The model is asked only for a fresh answer to a sent message, not when it is written anew or
    // continued. Undefined means that nobody was asked, unlike a decision with `suggest: false`.
    if (!isAnswer || options.skipAgentModeSuggestion || !supportsWorkMode(model)) return undefined
    if (getSessionAgentModeEntry(sessionId, session).value !== 'auto') return undefined
    const userMessage = getLastUserMessage(context.messages, context.index)
    if (!userMessage || !isFirstUserTurn(context.messages, context.index)) return undefined

    const decision = await unlessAborted(entry.abortController.signal, () => shouldSuggestAgentMode(run, userMessage))
    const fileCount = userMessage.files?.length ?? 0
    trackSuggestionDecision(sessionSettings, decision.suggest, fileCount)
    // With the mode stored as `off`, the check for `auto` above keeps later runs from asking
    // again.
    if (!decision.suggest) keepPlain(sessionId)
    return decision
  }

  private steer(run: Run, steering: SteeringConsumer | undefined, options: ChatCallOptions): ChatCallOptions {
    const { messages, index } = run.context
    // At index 0 there is no message before the reply and the options go out unchanged. The
    // `prepareStep` they may already have is handed on to `steerSteps`, not lost.
    const precedingId = messages[index - 1]?.id
    if (!precedingId) return options
    const { prepareStep } = options
    return { ...options, prepareStep: steerSteps(run, steering, { precedingId, prepareStep }) }
  }

  private describeRequest(run: Run, model: ModelObject, modelContext: ModelDependencies): PreparationRequest {
    const { session, sessionSettings, settings, config, context, options, entry, reply } = run
    const { sessionId } = entry
    const { index } = context
    const agentModeSupported = supportsWorkMode(model)
    const agentMode = getSessionAgentModeEntry(sessionId, session)
    // When a reply is continued, its current state is part of the prompt and the target lies one
    // place behind it. With the reply at index 3, `with(3, …)` puts the current version into a
    // copy of the list and the target index becomes 4. A new reply at 3 keeps target 3 and the
    // list as it is.
    return {
      session,
      settings: sessionSettings,
      globalSettings: settings,
      config,
      messages: options.appendToMessage ? context.messages.with(index, reply.current) : context.messages,
      targetMessageIndex: options.appendToMessage ? index + 1 : index,
      compactionPoints: getCompactionPointsForTarget(session, run.message.id),
      model,
      modelContext,
      attachments: attachmentResolver,
      agentModeValue: agentModeSupported ? agentMode.value : 'off',
      agentModeLocked: agentMode.locked,
      agentModeSupported,
      signal: entry.abortController.signal,
      providerOptions: resolveReasoning(sessionSettings),
      preserveLastPromptMessageToolCalls: options.appendToMessage ?? false,
    }
  }

  private async read(chunks: AsyncIterable<ChatStreamPart>, run: Run): Promise<void> {
    const { sessionId, abortController } = run.entry
    const { signal } = abortController
    // Iterates by hand, because a `for await` loop could not be left while the model is silent;
    // here each wait for a chunk gives way to a stop.
    const reader = chunks[Symbol.asyncIterator]()
    try {
      for (;;) {
        const { done, value } = await unlessAborted(signal, () => reader.next())
        if (done) break
        // Awaited before the step is counted below, so that a waiting next step finds the whole
        // last one on the reply.
        await run.reply.take(value)
        if (value.type === 'finish-step') run.takenSteps.add()
      }
      // Some streams simply end when they are aborted. Without this check a half reply would count
      // as complete.
      signal.throwIfAborted()
      // Only now, with the stream at its end, are calls that were still running beside a refused
      // one done.
      run.reply.pauseAtLimit()
    } finally {
      // No more chunks will be taken, so whoever still waits for a step to be counted is let go
      // and doesn't hang.
      run.takenSteps.add(Number.POSITIVE_INFINITY)
      // Nobody has to wait for this but the next run, before it asks its model.
      const closing = settledWithin(LONGEST_CLOSING_MS, reader.return?.())
      rendererApplication.generationRuntime.registerUnsettledStreamDrain(sessionId, closing)
    }
  }

  private async endEarly(run: Run, error: unknown): Promise<void> {
    const { entry, reply, session, sessionSettings, options, toolCalls } = run
    const { signal } = entry.abortController
    // The chat is gone, so there is no message left to write an ending on.
    if (error instanceof SessionNotFoundError) return
    // A stop comes back in many forms, as an error of the connection or as its bare reason: only the signal tells.
    if (signal.aborted) return reply.endAborted(getAbortStoppedAt(signal, Date.now()))
    // A pause arrives as an error too. `pause` tells whether this is one and, if so, takes it onto
    // the reply; other errors go on to the failure below.
    if (reply.pause(error)) {
      reply.pauseAtLimit()
      return this.pause(run)
    }
    const { operationType } = options
    const agentMode = getSessionAgentModeEntry(entry.sessionId, session).value
    // `toolCalls` is still set if the failure came before the pending calls were done, and the
    // report then names the first of them.
    await reply.endFailed(message =>
      handleGenerationError(error, message, sessionSettings, { agentMode, operationType, toolCalls }),
    )
  }

  /** The entry stays until the user has decided. */
  private async pause({ entry, reply }: Run): Promise<void> {
    // The phase changes only after the paused reply has been stored, so nobody sees a pause that
    // isn't on the message yet.
    await reply.endPaused()
    rendererApplication.generationRuntime.setPhase(entry.sessionId, entry.messageId, 'paused', entry)
  }
}

async function loadModel(settings: SessionSettings): Promise<{ model: ModelObject; context: ModelDependencies }> {
  const context = await createModelDependencies()
  // The dependencies are returned together with the model that was built from them, because the
  // preparation needs the same ones.
  return { model: await createModel(settings, context), context }
}

const supportsWorkMode = (model: ModelObject) => platform.isDesktopLike && model.isSupportToolUse('agent')

/** Never fails: without a clear answer nothing is suggested. */
async function shouldSuggestAgentMode(run: Run, userMessage: Message): Promise<WorkModeDecision> {
  const { session, sessionSettings, settings } = run
  const { signal } = run.entry.abortController
  try {
    // The question ends with the run's stop or after 20 seconds, whichever comes first.
    const answer = await askForText({
      session: { ...session, settings: sessionSettings },
      messages: askAboutWorkMode(userMessage),
      firstChoice: settings.threadNamingModel,
      providerOptions: resolveReasoning(sessionSettings),
      signal: AbortSignal.any([signal, AbortSignal.timeout(LONGEST_DECISION_MS)]),
    })
    // An answer that holds no readable decision counts as a no.
    return parseAgentModeSuggestionDecision(answer) ?? { suggest: false }
  } catch (error) {
    // Looks at the run's own signal and not at the combined one, so a timeout is logged and
    // reported while a stop by the user is not.
    if (!signal.aborted) {
      log.warn('Agent mode suggestion decision failed', error)
      captureAgentModeException(error, { operation: 'suggestion', model: sessionSettings.modelId })
    }
    return { suggest: false }
  }
}

/** Nobody waits for it. */
function keepPlain(sessionId: string): void {
  // The rejection is caught here because the promise is dropped; otherwise it would surface as an
  // unhandled one.
  setSessionAgentMode(sessionId, 'off', { source: 'system' }).catch(error =>
    log.warn('The mode of a chat could not be stored:', error),
  )
}

const resolveReasoning = (settings: SessionSettings) =>
  resolveReasoningProviderOptions(settings, settings.provider, settings.modelId)

/** Tools are counted anew in each run. */
function addTools({ sessionSettings, settings }: Run, { tools, chatOptions }: PreparedReply): ChatCallOptions {
  // Without tools the options go out as they are, so the call has no empty `tools` entry.
  if (Object.keys(tools).length === 0) return chatOptions
  const isLimited = shouldPauseOnToolCallLimit(sessionSettings, settings)
  return {
    ...chatOptions,
    tools: isLimited ? withToolCallLimitPause(tools, MAX_TOOL_CALLS_BEFORE_CONFIRMATION) : tools,
  }
}

function findContext(messages: Message[] | undefined, targetId: string) {
  // A missing list or target gives -1. Index 0 is refused as well, since a reply needs at least
  // one message before it; with null the caller turns to the stored chat.
  const index = messages?.findIndex(message => message.id === targetId) ?? -1
  return messages && index > 0 ? { messages, index } : null
}

function followAbort(signal: AbortSignal | undefined, abortController: AbortController): () => void {
  const abort = () => abortController.abort(signal?.reason)
  // A signal that is aborted already won't fire its event again, so the stop is passed on
  // directly, with the same reason.
  if (signal?.aborted) abort()
  signal?.addEventListener('abort', abort, { once: true })
  // Must be called when the run is over, or a signal that outlives the run would keep the listener
  // and its controller.
  return () => signal?.removeEventListener('abort', abort)
}
