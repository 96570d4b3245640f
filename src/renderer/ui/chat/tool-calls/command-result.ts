/*
 * Tells which tool calls run a command and reads the command and its result from them. A result
 * may come as a record or as its text, and the hook tries two sources for it in turn.
 */
import { useMemo } from 'react'
import { asRecord, parseRecord } from '../../../../shared/records'
import type { MessageToolCallPart } from '../../../../shared/session/message'
import { getFirstStringValue } from './payload'
import { useToolResult } from './use-tool-result'

const COMMAND_TOOLS = new Set(['run_command', 'user_exec', 'code_execution'])

export function isCommandExecutionPart({ toolName }: MessageToolCallPart): boolean {
  return COMMAND_TOOLS.has(toolName)
}

export function getCommandExecutionCode({ toolName, args }: MessageToolCallPart): string | undefined {
  // Only code_execution keeps its input under "code"; the other tools are read from "command".
  return getFirstStringValue(args, [toolName === 'code_execution' ? 'code' : 'command'])
}

/** Older chats hold the result as the text of a record. */
export function parseCommandExecutionResult(value: unknown): Record<string, unknown> | undefined {
  return typeof value === 'string' ? parseRecord(value) : asRecord(value)
}

export function useCommandExecutionResult(part: MessageToolCallPart): Record<string, unknown> | undefined {
  const { result } = useToolResult(part)
  // The part's own result is used when the loaded one gives no record. The memo keeps the parsed
  // object the same until one of the two changes.
  return useMemo(
    () => parseCommandExecutionResult(result) ?? parseCommandExecutionResult(part.result),
    [result, part.result],
  )
}
