import type { ToolSet } from 'ai'
import { ToolUnavailableError } from '../../../../shared/errors/errors'
import { createPausedToolCallExecutionContext } from '../../../core/pauses/paused-tool-calls'
import { isExecutable } from '../../../core/pauses/tool-call-limit'
import type { ToolCallsToRun } from '../generation-dependencies'
import type { ReplyWriter } from './reply-writer'
import { unlessAborted } from './waiting'

/**
 * Runs calls of a reply outside of the stream that has brought them. The reply takes what comes of them as if it came
 * from there: large results and pictures are put away, and a call may have to wait for the user once more.
 */
export async function runToolCalls(
  reply: ReplyWriter,
  { parts, approvedId }: ToolCallsToRun,
  tools: ToolSet,
  signal: AbortSignal,
): Promise<void> {
  let missing: Error | undefined
  for (const part of parts) {
    const { toolCallId, toolName, args: input } = part
    const call = { toolCallId, toolName, input, dynamic: true } as const
    const fail = (error: unknown) => reply.take({ type: 'tool-error', ...call, error })
    const tool: unknown = tools[toolName]
    if (!isExecutable(tool)) {
      const error = new ToolUnavailableError(toolName)
      missing ??= error
      await fail(error)
      continue
    }
    const context = createPausedToolCallExecutionContext(part, approvedId, signal)
    try {
      const output = await unlessAborted(signal, async () => tool.execute(input, context))
      await reply.take({ type: 'tool-result', ...call, output })
    } catch (failure) {
      signal.throwIfAborted()
      await fail(failure)
    }
  }
  // A call that has to ask once more keeps the reply open.
  if (missing && !reply.isPaused) throw missing
}
