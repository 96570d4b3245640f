// Hears of failures that nobody catches, from the moment it is loaded.
import { isNoise } from '../../../shared/crash-reports/event-processor'
import { reportError } from './report-error'

addEventListener('error', ({ error, message }) => tell(error ?? new Error(message), 'global'))
addEventListener('unhandledrejection', ({ reason }) => tell(reason, 'unhandledRejection'))

function tell(error: unknown, errorType: 'global' | 'unhandledRejection'): void {
  if (error instanceof Error && isNoise(error.name, error.message)) return
  reportError(error, {
    domain: 'application',
    operation: errorType,
    priority: 'critical',
    handled: false,
    tags: { errorType },
  })
}
