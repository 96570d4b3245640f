import type { CrashReporter, CrashReportScope } from '../../../shared/models/call/model-dependencies'
import { getLogger } from '../../platform/logging/logger'

const log = getLogger('models')

/** Stands in for crash reporting, which the page doesn't have yet: the log gets what would be reported. */
export class RendererSentryAdapter implements CrashReporter {
  captureException(error: unknown) {
    log.error('Unexpected failure:', error)
  }

  withScope(callback: (scope: CrashReportScope) => void) {
    callback({ setTag: () => {}, setExtra: () => {} })
  }
}
