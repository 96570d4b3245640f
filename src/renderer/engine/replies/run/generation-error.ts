/*
 * Turns a thrown value into a failed reply and reports the failure unless it counts as expected.
 * The reply gets a code, a readable text and details that are drawn from the error's class. The
 * report takes one of two ways: failures with a pending tool call or in agent mode go to the
 * agent-mode report, the others to the general one under the domain `ai-generation`.
 */
import { ApiError, BaseError, NetworkError, OCRError } from '../../../../shared/errors/errors'
import { extractStreamErrorMessage } from '../../../../shared/models/call/error-message'
import { isExpectedGenerationError } from '../../../../shared/models/generation/expected-errors'
import { normalizePlausibleProvider } from '../../../../shared/providers/shipped-names'
import type { Message, MessageToolCallPart } from '../../../../shared/session/message'
import {
  resolveCommandApprovalMode,
  type SessionSettings,
  type WorkModeValue,
} from '../../../../shared/settings/session-settings'
import { failReply } from '../../../core/session/ended-replies'
import { reportError } from '../../../platform/crash-reports/report-error'
import { captureAgentModeException } from '../../../platform/crash-reports/report-work-mode-error'
import type { ToolCallsToRun } from '../generation-dependencies'

interface FailedOperation {
  agentMode?: WorkModeValue
  operationType?: string
  /** Calls that should have run before the model was asked. */
  toolCalls?: ToolCallsToRun
}

/** The reply with what the user reads about its failure; all that had arrived stays. Unexpected failures are reported. */
export function handleGenerationError(
  error: unknown,
  message: Message,
  sessionSettings: SessionSettings,
  operation: FailedOperation = {},
): Message {
  // The report goes out before the reply is built and has no influence on what the user reads.
  if (!isExpectedGenerationError(error)) report(error, sessionSettings, operation)
  return failReply(message, {
    errorCode: error instanceof BaseError ? error.code : undefined,
    error: extractStreamErrorMessage(error),
    errorExtra: describeFailure(error, sessionSettings.provider),
  })
}

/** A failure to read a picture tells of the service that was to read it. */
function describeFailure(error: unknown, provider: string | undefined): Record<string, unknown> {
  const isReading = error instanceof OCRError
  // For `OCRError('gemini', NetworkError)` in a claude session, host and cause code come from the
  // network error and the provider is gemini, while `errorCode` on the reply is still that of the
  // outer error.
  const failure = isReading ? error.cause : error
  const details = {
    aiProvider: isReading ? error.ocrProvider : provider,
    causeErrorCode: isReading && failure instanceof BaseError ? failure.code : undefined,
    host: failure instanceof NetworkError ? failure.host : undefined,
    responseBody: failure instanceof ApiError ? failure.responseBody : undefined,
    httpStatusCode: failure instanceof ApiError ? failure.statusCode : undefined,
    requestId: failure instanceof BaseError ? failure.requestId : undefined,
  }
  // Drops falsy values, so a detail that does not apply is absent instead of undefined. An empty
  // response body or a status of 0 goes as well.
  return Object.fromEntries(Object.entries(details).filter(([, value]) => value))
}

function report(error: unknown, settings: SessionSettings, operation: FailedOperation): void {
  const { provider, modelId: model } = settings
  const { agentMode, operationType, toolCalls } = operation
  // Just the first pending call is described; without calls, or with an empty list, `call` is
  // undefined.
  const [call] = toolCalls?.parts ?? []
  // A pending call takes this way even when the agent mode is off or unknown.
  if (call || agentMode === 'on') {
    const fullAccess = resolveCommandApprovalMode(settings) === 'full_access'
    const failed = call ? describeCall(call) : { operation: 'generation', operationType }
    captureAgentModeException(error, { provider, model, agentMode, fullAccess, ...failed })
    return
  }
  // Reports carry a normalized provider name: `claude` stays, while a self-chosen one such as
  // `home-of-ann` is told as `custom`.
  const tags = provider ? { provider: normalizePlausibleProvider(provider) } : undefined
  reportError(error, { domain: 'ai-generation', operation: operationType ?? 'generation', priority: 'high', tags })
}

/**
 * A pause reason marks a call the user let go on; without one it counts as a retry.
 */
const describeCall = ({ toolName, pauseReason }: MessageToolCallPart) => ({
  operation: pauseReason ? 'tool_pause_continue' : 'tool_retry',
  toolName,
  pauseType: pauseReason?.type,
})
