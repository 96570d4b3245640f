import type { ToolSet } from 'ai'
import type { Message } from '../../../../shared/session/message'
import { isExecutable } from '../../../core/pauses/tool-call-limit'

/** What stands for the reply's own id in the ids of its calls, once it was written anew. */
const writings = new Map<string, string>()

/** The reply as it begins again in its old place: its calls are none of those that it had before. */
export function startCallsAnew(reply: Message): Message {
  if (reply.contentParts.some(({ type }) => type === 'tool-call')) writings.set(reply.id, crypto.randomUUID())
  return { ...reply, contentParts: [] }
}

/**
 * Gives each call an id that no other call ever has. Some services number their calls anew in each step or reply, and
 * commands are known by their id: the second "run the tests" would get the output of the first one. A call that waited
 * for the user has the same id again when it goes on.
 */
export function withUniqueCallIds<Tools extends ToolSet>(tools: Tools, reply: Message): Tools {
  const writing = writings.get(reply.id) ?? reply.id
  const counts = new Map<string, number>()
  for (const part of reply.contentParts)
    if (part.type === 'tool-call' && (part.state === 'result' || part.state === 'error')) count(part.toolCallId)

  /** How often the id has come before. */
  function count(toolCallId: string): number {
    const earlier = counts.get(toolCallId) ?? 0
    counts.set(toolCallId, earlier + 1)
    return earlier
  }

  const wrapped = Object.entries(tools).map(([name, tool]) => {
    if (!isExecutable(tool)) return [name, tool]
    const execute = async (input: unknown, context: { toolCallId: string }) => {
      const { toolCallId: replyCallId } = context
      const toolCallId = `${writing}:${replyCallId}:${count(replyCallId)}`
      const unique = { ...context, toolCallId, replyCallId }
      try {
        return await tool.execute(input, unique)
      } catch (error) {
        // A pause names its call, which the reply knows by the model's own id.
        const isOfCall = error instanceof Error && 'toolCallId' in error && error.toolCallId === toolCallId
        throw isOfCall ? Object.assign(error, { toolCallId: replyCallId }) : error
      }
    }
    return [name, { ...tool, execute }]
  })
  return Object.fromEntries(wrapped)
}
