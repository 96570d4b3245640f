/*
 * Tells which tools run commands, and finds the command and its result in a call. The traits of a
 * tool decide both: "runs" marks it as one that executes, and names the argument that holds the
 * code.
 */
import { useMemo } from 'react'
import { asRecord, parseRecord } from '../../../../../shared/records'
import type { MessageToolCallPart } from '../../../../../shared/session/message'
import { getToolTraits } from '../../../../core/tools/tools'
import { getFirstStringValue } from './payload'
import { useToolResult } from './use-tool-result'

export function isCommandExecutionPart({ toolName }: MessageToolCallPart): boolean {
  return getToolTraits(toolName).runs !== undefined
}

export function getCommandExecutionCode({ toolName, args }: MessageToolCallPart): string | undefined {
  // A tool without "runs" is read by its "command" argument.
  return getFirstStringValue(args, [getToolTraits(toolName).runs ?? 'command'])
}

/** Older chats hold the result as the text of a record. */
export function parseCommandExecutionResult(value: unknown): Record<string, unknown> | undefined {
  return typeof value === 'string' ? parseRecord(value) : asRecord(value)
}

export function useCommandExecutionResult(part: MessageToolCallPart): Record<string, unknown> | undefined {
  const { result } = useToolResult(part)
  // The loaded result goes first; until it can be read as a record, what the part itself holds is
  // used.
  return useMemo(
    () => parseCommandExecutionResult(result) ?? parseCommandExecutionResult(part.result),
    [result, part.result],
  )
}
