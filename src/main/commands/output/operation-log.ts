// What the log tells of each command: enough to find out later what happened, and no secrets.
import { createHash, randomUUID } from 'node:crypto'

const COMMAND_PREVIEW_CHARS = 500
const OUTPUT_PREVIEW_CHARS = 1500

export interface OperationStart {
  operationId: string
  kind: 'sandbox_exec_code' | 'user_exec'
  sessionId?: string
  toolCallId?: string
  /** How a command outside the sandbox was allowed. */
  approvalSource?: string
  cwd: string
  timeoutMs: number
  language?: string
  code: string
}

export interface OperationFinish {
  operationId: string
  success: boolean
  exitCode: number | null
  durationMs: number
  timedOut?: boolean
  stdout: string
  stderr: string
  /** Of everything printed; the texts may be shortened. */
  stdoutBytes?: number
  stderrBytes?: number
}

export const createOperationId = () => randomUUID()

export function buildOperationStartLog({ code, ...start }: OperationStart): string {
  const commandHash = createHash('sha256').update(code).digest('hex').slice(0, 16)
  const commandPreview = operationTextPreview(code, COMMAND_PREVIEW_CHARS)
  const command = code ? { commandHash, commandBytes: Buffer.byteLength(code), commandPreview } : {}
  return `agent_operation start ${JSON.stringify({ ...start, ...command })}`
}

export function buildOperationFinishLog(finish: OperationFinish): string {
  const { operationId, success, exitCode, durationMs, timedOut, stdout, stderr } = finish
  const { stdoutBytes = Buffer.byteLength(stdout), stderrBytes = Buffer.byteLength(stderr) } = finish
  const previews = (!success || timedOut) && {
    stdoutPreview: operationTextPreview(stdout, OUTPUT_PREVIEW_CHARS),
    stderrPreview: operationTextPreview(stderr, OUTPUT_PREVIEW_CHARS),
  }
  const record = { operationId, success, exitCode, durationMs, ...(timedOut && { timedOut }), stdoutBytes, stderrBytes }
  return `agent_operation finish ${JSON.stringify({ ...record, ...previews })}`
}

/** Beginning and end of a long text. */
export function operationTextPreview(text: string, limit: number): string {
  const clean = redactOperationText(text)
  if (clean.length <= limit) return clean
  const head = Math.floor(limit * 0.35)
  return `${clean.slice(0, head)}\n...[truncated ${clean.length - limit} chars]...\n${clean.slice(head - limit)}`
}

const SECRET = '(?:api[_-]?key|token|secret|password|authorization)'
const VALUE = `(?:"[^"]*"|'[^']*'|[^\\s&]+)`
// The numbers bound the work: a command may print long lines that are nearly names, to keep the program busy.
const SECRET_NAME = `(?<!\\w)(?:${SECRET}|[a-z_]\\w{0,100}_${SECRET}\\w{0,100})(?!\\w)`
const SECRETS: readonly [RegExp, string][] = [
  [/\bBearer\s+[\w.~+/=-]+/gi, 'Bearer [REDACTED]'],
  [new RegExp(`(${SECRET_NAME}\\s{0,9}[:=]\\s{0,9})${VALUE}`, 'gi'), '$1[REDACTED]'],
  [new RegExp(`(--${SECRET}(?:=|\\s{1,9}))${VALUE}`, 'gi'), '$1[REDACTED]'],
  [/\bsk-[\w-]{12,}/g, '[REDACTED_KEY]'],
]

/** Every line of the log is cleaned as well; this knows how secrets are given to commands. */
export function redactOperationText(text: string): string {
  return SECRETS.reduce((clean, [secret, replacement]) => clean.replace(secret, replacement), text)
}

/** Takes out what the system's check of signatures prints beside a script's own errors on a Mac. */
export function stripCodesignNoise(text: string): string {
  if (!text.includes('SecCodeCheckValidity')) return text
  const isNoise = (line: string) => /ERROR:codesign_util\.cc\(109\).*SecCodeCheckValidity/.test(line)
  return text
    .split('\n')
    .filter(line => !isNoise(line))
    .join('\n')
}
