import type { Priority } from '../../../shared/crash-reports/event-processor'
import { ReportContext } from '../../../shared/crash-reports/report-context'
import type { CrashReporter } from '../../../shared/models/call/model-dependencies'
import { reportError } from '../../platform/crash-reports/report-error'

/** Reports what fails in the model layer, which says in tags where it was. */
export class RendererSentryAdapter extends ReportContext implements CrashReporter {
  captureException(error: unknown): void {
    const { tags, extras } = this.current
    const { component = 'models', operation = 'unknown' } = tags
    const priority = tags.error_priority as Priority | undefined
    reportError(error, { domain: tags.error_domain ?? component, operation, priority, tags, extras })
  }
}
