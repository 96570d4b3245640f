// Decides which errors are reported, names them alike in both processes, and scrubs what is sent.
import type { ErrorEvent, Event, EventHint, Exception } from '@sentry/core'
import { sanitizeEvent } from './sanitize'

export type Priority = 'critical' | 'high' | 'normal'

export interface EventProcessorOptions {
  /** Report each exception object once. */
  dedupeOriginalExceptions: boolean
  /** The share of events of priority "normal" that is sent, from 0 to 1. */
  normalSampleRate: number
  source: 'main' | 'renderer'
  random?: () => number
}

const HIGH_PRIORITY_OPERATIONS = new Set([
  'app_initialization',
  'database_access',
  'database_initialization',
  'initialization',
  'migration',
  'transaction_failure',
  'transaction_rollback',
  'vector_store_access',
  'vector_store_initialization',
  'worker_loop',
])

const IGNORED_ERROR_MESSAGES = [
  /^\s*script error\.?\s*$/i,
  /resizeobserver loop (completed with undelivered notifications|limit exceeded)/i,
]

/** Gives a function that takes an event and returns the one to send, or null. */
export function createSentryEventProcessor(options: EventProcessorOptions) {
  const { dedupeOriginalExceptions, normalSampleRate, source, random = Math.random } = options
  const reported = new WeakSet<object>()

  return (event: ErrorEvent, hint: EventHint = {}): ErrorEvent | null => {
    try {
      const original = dedupeOriginalExceptions ? asObject(hint.originalException) : null
      if (shouldIgnoreEvent(event) || (original && reported.has(original))) return null

      const tags = event.tags ?? {}
      const operation = inferOperation(event, tags)
      const priority = inferPriority(event, tags, operation)
      const sampleRate = priority === 'normal' ? normalSampleRate : 1
      if (sampleRate < 1 && random() >= sampleRate) return null

      const clean = sanitizeEvent({
        ...event,
        tags: {
          ...tags,
          error_domain: inferDomain(tags),
          error_handled: String(inferHandled(event, tags)),
          error_operation: operation,
          error_priority: priority,
          error_sample_rate: String(sampleRate),
          error_source: source,
        },
      })
      if (original) reported.add(original)
      return clean
    } catch {
      return null // an event that can't be scrubbed must not leave the machine
    }
  }
}

type Tags = NonNullable<Event['tags']>

export function inferPriority(event: Event, tags: Tags, operation: string): Priority {
  const given = tags.error_priority
  if (given === 'critical' || given === 'high' || given === 'normal') return given
  const unhandled = lastException(event)?.mechanism?.handled === false
  if (tags.errorBoundary || isGlobalError(tags) || unhandled || event.level === 'fatal') return 'critical'
  if (HIGH_PRIORITY_OPERATIONS.has(operation) || tags.component === 'agent-mode') return 'high'
  return 'normal'
}

/** What was stopped on purpose, and what browsers say of pages where nothing is wrong. */
export function isNoise(name: string | undefined, message: string): boolean {
  return name === 'AbortError' || IGNORED_ERROR_MESSAGES.some(ignored => ignored.test(message))
}

function shouldIgnoreEvent(event: Event): boolean {
  const exception = lastException(event)
  return isNoise(exception?.type, exception?.value ?? event.message ?? '')
}

function inferOperation(event: Event, tags: Tags): string {
  const named = tags.error_operation ?? tags.operation ?? tags.errorBoundary ?? tags.errorType
  return String(named ?? lastException(event)?.mechanism?.type ?? 'unknown')
}

function inferDomain(tags: Tags): string {
  if (tags.error_domain) return String(tags.error_domain)
  const component = String(tags.component ?? '')
  const family = ['session-attachment-rag', 'knowledge-base'].find(prefix => component.startsWith(prefix))
  if (family) return family
  if (component === 'agent-mode') return component
  return tags.errorBoundary ? 'ui' : component || 'application'
}

function inferHandled(event: Event, tags: Tags): boolean {
  if (tags.error_handled === 'true' || tags.error_handled === 'false') return tags.error_handled === 'true'
  return !isGlobalError(tags) && (lastException(event)?.mechanism?.handled ?? true)
}

function isGlobalError(tags: Tags): boolean {
  return tags.errorType === 'global' || tags.errorType === 'unhandledRejection'
}

function lastException(event: Event): Exception | undefined {
  return event.exception?.values?.at(-1)
}

function asObject(value: unknown): object | null {
  return (typeof value === 'object' && value !== null) || typeof value === 'function' ? value : null
}
