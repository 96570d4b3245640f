/*
 * Writes a failed operation to the log and passes it on to the crash reports. An error that counts
 * as an expected state of a file ends as a warning and is not reported. The error isn't thrown
 * again, so callers answer it themselves.
 */
import { isExpectedKnowledgeBaseFileStateError } from '../../../shared/errors/knowledge-base-errors'
import { reportMainProcessError } from '../../crash-reports/crash-reports'
import { getLogger } from '../../logging/logger'

const log = getLogger('knowledge-base')

/** Tells the log, and the crash-report service of what is nobody's own doing. */
export function reportFailure(component: string, operation: string, error: unknown, extras: object = {}): void {
  const text = `${operation} failed: ${JSON.stringify(extras)}`
  if (isExpectedKnowledgeBaseFileStateError(error)) {
    log.warn(text, error)
    return
  }
  log.error(text, error)
  reportMainProcessError(error, {
    domain: component,
    operation,
    handled: true,
    priority: 'normal',
    extras: { ...extras },
  })
}
