import type { LanguageModelV4 } from '@ai-sdk/provider'
import {
  type FinishReason,
  isStepCount,
  type ModelMessage,
  type PrepareStepFunction,
  streamText,
  type ToolSet,
} from 'ai'
import { ApiError } from '../../errors/errors'
import { stopWhenPersistentToolCallPause } from '../generation/pause-errors'
import { repairToolCallJson } from '../generation/repair-tool-call'
import { findVainToolCall } from '../generation/vain-tool-calls'
import { extractStreamErrorMessage } from './error-message'
import { withJoinedDeltas } from './joined-deltas'
import type { CallSettings, ChatCallOptions, ChatStreamPart } from './model-call'
import { hideSecrets, toProgramError } from './provider-errors'
import { withRetries } from './retries'
import { StatusQueue } from './status-queue'

interface ReplyRequest extends Pick<ChatCallOptions, 'signal' | 'tools' | 'maxSteps'> {
  model: LanguageModelV4
  messages: ModelMessage[]
  settings: CallSettings
  prepareStep?: PrepareStepFunction<ToolSet>
  provider: { name: string; secrets: readonly (string | undefined)[] }
}

/**
 * One reply with all its steps and tools. The SDK's parts are passed on as they come; a failure is thrown in the
 * program's own terms. Whoever stops reading ends the request.
 */
export async function* streamReply(request: ReplyRequest): AsyncGenerator<ChatStreamPart, void> {
  const { messages, settings, tools, maxSteps, prepareStep, provider } = request
  const statuses = new StatusQueue()
  const call = new AbortController()
  const unfollow = follow(request.signal, call)
  const retried = withRetries(request.model, ({ attempt, maxAttempts, error }) => {
    const message = hideSecrets(extractStreamErrorMessage(error), provider.secrets)
    statuses.push({ type: 'retrying', attempt, maxAttempts, error: message })
  })
  let vainTool: string | undefined
  const stopWhenStuck = ({ steps }: { steps: Parameters<typeof findVainToolCall>[0] }) => {
    vainTool = findVainToolCall(steps)
    return vainTool !== undefined
  }
  const { stream } = streamText({
    model: withJoinedDeltas(retried),
    messages: messages.slice(-1),
    tools,
    prepareStep: withEarlierMessages(messages.slice(0, -1), prepareStep),
    stopWhen: [...(maxSteps ? [isStepCount(maxSteps)] : []), stopWhenPersistentToolCallPause(), stopWhenStuck],
    repairToolCall: repairToolCallJson,
    ...settings,
    abortSignal: call.signal,
    maxRetries: 0,
    allowSystemInMessages: true,
    onError: () => {}, // It arrives as a part, below.
  })

  const parts = stream[Symbol.asyncIterator]()
  // A connection that is lost on the way is thrown, all other failures are parts.
  const readNext = () => parts.next().catch(error => ({ done: false, value: { type: 'error', error } }) as const)
  let next = readNext()
  let isEmpty = true
  let isFinished = false
  try {
    for (;;) {
      for (let status = statuses.shift(); status; status = statuses.shift()) yield { type: 'status', status }
      // A retry is told while its delay is still running.
      const change = statuses.waitForChange(statuses.getVersion())
      const result = await Promise.race([next, change.done])
      change.cancel()
      if (!result) continue
      if (result.done) return
      next = readNext()

      const part = result.value
      if (part.type === 'error') {
        // The connection that a stop has cut may come back as an error.
        if (call.signal.aborted) return yield { type: 'abort' }
        throw toProgramError(part.error, provider)
      }
      if (part.type === 'finish' && vainTool !== undefined) {
        throw new ApiError(`Error from ${provider.name}: The model kept calling "${vainTool}", which failed each time`)
      }
      isEmpty &&= !hasContent(part)
      isFinished ||= part.type === 'finish'
      if (part.type === 'finish' && isEmpty && !EXPLAINED_ENDINGS.has(part.finishReason)) {
        const reason = part.rawFinishReason ?? part.finishReason
        throw new ApiError(`Error from ${provider.name}: The reply is empty (${reason})`)
      }
      yield part
    }
  } finally {
    unfollow()
    // Tools may have started work that goes on after the reply: only an unfinished one is stopped.
    if (!isFinished) call.abort(new DOMException('Nobody reads the reply any more.', 'AbortError'))
    await parts.return?.().catch(() => {}) // How the rest ends matters to nobody.
  }
}

/** People are told what these mean and what helps, with or without a text before them. */
const EXPLAINED_ENDINGS = new Set<FinishReason>(['length', 'content-filter'])

/**
 * The SDK checks every message that it is given at the start, which holds the page for a tenth of a second in a chat of
 * thousands. So it starts with the last one, and gets the others with each step. A tool that looks at the messages of its
 * call sees only what follows them.
 */
function withEarlierMessages(
  earlier: readonly ModelMessage[],
  prepareStep?: PrepareStepFunction<ToolSet>,
): PrepareStepFunction<ToolSet> {
  return async step => {
    // What a step sent is not what the next one begins with: the SDK would hand us the earlier ones again.
    const messages = [...earlier, ...step.initialMessages, ...step.responseMessages]
    const prepared = await prepareStep?.({ ...step, messages })
    return { ...prepared, messages: prepared?.messages ?? messages }
  }
}

function hasContent(part: ChatStreamPart): boolean {
  if (part.type === 'text-delta' || part.type === 'reasoning-delta') return part.text !== ''
  return part.type === 'tool-input-start' || part.type === 'tool-call' || part.type === 'file'
}

/** The SDK knows a stop by the name of its reason; callers give reasons of all kinds. */
function follow(signal: AbortSignal | undefined, call: AbortController): () => void {
  const stop = () => call.abort(new DOMException('The request was stopped.', 'AbortError'))
  if (signal?.aborted) stop()
  else signal?.addEventListener('abort', stop, { once: true })
  return () => signal?.removeEventListener('abort', stop)
}
