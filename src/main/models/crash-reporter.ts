import type { CrashReporter } from '../../shared/models/classes/model-dependencies'
import { getLogger } from '../logging/logger'

const log = getLogger('models')

/** Stands in for crash reporting, which the main process doesn't have yet: the log gets what would be reported. */
export const crashReporter: CrashReporter = {
  captureException: error => log.error('Unexpected failure:', error),
  withScope(callback) {
    callback({
      setTag: () => {},
      setExtra: () => {},
    })
  },
}
