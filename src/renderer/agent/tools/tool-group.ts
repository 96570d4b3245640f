import type { ToolSet } from 'ai'
import type { PausedToolCallExecutionContext } from '../../core/pauses/paused-tool-calls'

/** Tools that belong together, with what the system prompt says of them. */
export interface ToolGroup {
  tools: ToolSet
  description: string
}

/** What a tool is told of its call. A call that waited for the user comes with their decision. */
export type ToolCallContext = Pick<PausedToolCallExecutionContext, 'toolCallId'> &
  Partial<PausedToolCallExecutionContext> & {
    /** By which the reply knows the call, where `toolCallId` is one that no other call ever has. */
    replyCallId?: string
  }
