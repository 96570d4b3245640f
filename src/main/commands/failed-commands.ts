// A command may ask to run outside the sandbox only after the very same one failed inside, a short while ago.
import { randomUUID } from 'node:crypto'
import { realpathSync } from 'node:fs'
import { resolve } from 'node:path'

const FAILURE_TTL_MS = 30 * 60 * 1000
const MAX_FAILURES_PER_SESSION = 64

interface FailedCommand {
  sessionId: string
  toolCallId?: string
  command: string
  cwd: string
  /** With all links followed, as it was when the command ran. */
  canonicalCwd: string
  shell: string
}

interface FailedCommandRecord extends FailedCommand {
  retryOf: string
  createdAt: number
}

type Retry = Pick<FailedCommand, 'sessionId' | 'command' | 'cwd' | 'shell'>
type Refusal = { valid: false; error: string }

/** The oldest first. */
let records: FailedCommandRecord[] = []

/** Gives the id that a retry must name. */
export function recordFailedSandboxCommand(failed: FailedCommand): string {
  forgetOld()
  const retryOf = `sandbox-retry-${randomUUID()}`
  records.push({ ...failed, cwd: resolve(failed.cwd), retryOf, createdAt: Date.now() })
  const ofSession = records.filter(record => record.sessionId === failed.sessionId)
  const surplus = new Set(ofSession.slice(0, -MAX_FAILURES_PER_SESSION))
  records = records.filter(record => !surplus.has(record))
  return retryOf
}

/** Finds the failure that a retry refers to: the one that it names, or else the latest that matches. */
export function resolveFailedCommandRetry(
  retry: Retry & { retryOf?: string },
): { valid: true; retryOf: string } | Refusal {
  if (retry.retryOf) {
    const checked = checkFailedCommandRetry({ ...retry, retryOf: retry.retryOf })
    return checked.valid ? { valid: true, retryOf: retry.retryOf } : checked
  }
  forgetOld()
  const found = records.findLast(record => record.sessionId === retry.sessionId && matches(record, retry))
  if (found) return { valid: true, retryOf: found.retryOf }
  const error = 'No matching sandbox failure is available. Run the exact command in the sandbox first.'
  return { valid: false, error }
}

/** Each failure allows one retry. */
export function consumeFailedCommandRetry(retry: Retry & { retryOf: string }): { valid: true } | Refusal {
  const checked = checkFailedCommandRetry(retry)
  if (checked.valid) records = records.filter(({ retryOf }) => retryOf !== retry.retryOf)
  return checked
}

export function checkFailedCommandRetry(retry: Retry & { retryOf: string }): { valid: true } | Refusal {
  forgetOld()
  const record = records.find(({ retryOf, sessionId }) => retryOf === retry.retryOf && sessionId === retry.sessionId)
  if (!record) {
    const error =
      'The referenced sandbox failure is unavailable, expired, or already consumed. Run the exact command in the sandbox again.'
    return { valid: false, error }
  }
  if (matches(record, retry)) return { valid: true }
  return { valid: false, error: 'The escalated command, working directory, and shell must match the failed call.' }
}

/** Of one chat, or of all. */
export function clearFailedCommandRetries(sessionId?: string): void {
  records = sessionId === undefined ? [] : records.filter(record => record.sessionId !== sessionId)
}

function forgetOld(): void {
  records = records.filter(({ createdAt }) => Date.now() - createdAt < FAILURE_TTL_MS)
}

function matches(record: FailedCommandRecord, { command, cwd, shell }: Retry): boolean {
  if (record.command !== command || record.shell !== shell || record.cwd !== resolve(cwd)) return false
  try {
    return realpathSync(cwd) === record.canonicalCwd
  } catch {
    return false // the folder has gone
  }
}
