// How a tool call stands, and the one line that says so.
import { cutText, endOfText } from '../../../../../shared/cut-text'
import { asRecord, numberField } from '../../../../../shared/records'
import type { MessageToolCallPart } from '../../../../../shared/session/message'
import type { Translate } from '../../../../locales/translate'
import { getArtifactPath, getLocalFileName } from '../tool-calls/artifact-files'
import {
  getCommandExecutionCode,
  isCommandExecutionPart,
  parseCommandExecutionResult,
} from '../tool-calls/command-result'
import { getFirstStringValue, isBashNotAvailableResult } from '../tool-calls/payload'

/** "Stopped" is a call that people ended, or that nobody runs any more. */
export type StepOutcome = 'running' | 'paused' | 'stopped' | 'failed' | 'succeeded'

interface Step {
  part: MessageToolCallPart
  /** Of a command: all of what it gave back. */
  commandResult?: Record<string, unknown>
}

export function getStepOutcome({ part, commandResult }: Step, isReplyGenerating: boolean): StepOutcome {
  const { state, result } = part
  if (state === 'paused') return 'paused'
  if (state === 'call') return isReplyGenerating ? 'running' : 'stopped'
  if ((commandResult ?? parseCommandExecutionResult(result))?.cancelled === true) return 'stopped'
  if (state === 'error' || isBashNotAvailableResult(part)) return 'failed'
  return hasFailed(commandResult ?? asRecord(result)) ? 'failed' : 'succeeded'
}

/** Many tools give their failures back as a result, so that the model can try something else. */
function hasFailed(result: Record<string, unknown> | undefined): boolean {
  if (!result || result.success === true) return false
  const exitCode = numberField(result, 'exitCode')
  const hasError = typeof result.error === 'string' && result.error.trim() !== ''
  return result.success === false || result.isError === true || hasError || (exitCode !== undefined && exitCode !== 0)
}

export function getStepSummary(step: Step, outcome: StepOutcome, t: Translate): string {
  const { part, commandResult } = step
  if (outcome === 'stopped') return t('Stopped')
  if (outcome === 'paused') return t('Paused')
  if (outcome === 'running') return t('Running')
  if (isBashNotAvailableResult(part)) return t('Bash is not available on this Windows device.')
  const exitCode = numberField(commandResult, 'exitCode')
  const exit = exitCode === undefined ? '' : ` · exit ${exitCode}`
  if (outcome === 'failed') return t('Failed') + exit
  const path = getFileSubject(part)
  if (path !== undefined) return path.length > SUMMARY_LENGTH ? `…${endOfText(path, SUMMARY_LENGTH - 1)}` : path
  return truncateSummary(getSubject(part) || getResultSummary(part) || t('Completed')) + exit
}

/** The file or folder that the tool worked on. Where it is too long, its end tells most. */
export const getFileSubject = ({ toolName, args }: MessageToolCallPart): string | undefined =>
  toolName === 'create_download' ? undefined : getFirstStringValue(args, ['path', 'file_path'])

/** What the tool worked on. */
function getSubject(part: MessageToolCallPart): string | undefined {
  const { toolName, args, result } = part
  if (toolName === 'create_download') return getLocalFileName(getArtifactPath(part))
  if (toolName === 'parse_link')
    return getFirstStringValue(args, ['url']) ?? getFirstStringValue(result, ['title', 'url'])
  if (toolName === 'save_memory') return getFirstStringValue(args, ['content'])
  if (isCommandExecutionPart(part)) return getCommandExecutionCode(part)
  return getFirstStringValue(args, ['query', 'pattern', 'command', 'skillName', 'name'])
}

const getResultSummary = ({ result }: MessageToolCallPart) =>
  getFirstStringValue(result, ['summary', 'title', 'content', 'stdout', 'stderr'])

const SUMMARY_LENGTH = 56

export function truncateSummary(text: string, maxLength = SUMMARY_LENGTH): string {
  return text.length > maxLength ? `${cutText(text, maxLength - 1)}…` : text
}
