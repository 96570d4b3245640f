import { normalizeErrorForSentry } from '../../../shared/crash-reports/thrown-values'
import { getLogger } from '../logging/logger'

export interface ErrorReport {
  /** The part of the program, such as "ai-generation". */
  domain: string
  operation: string
  priority?: 'normal' | 'high'
  handled?: boolean
  tags?: Readonly<Record<string, string | undefined>>
  extras?: Readonly<Record<string, unknown>>
}

const log = getLogger('crash-reports')

/** Stands in for crash reporting, which the page doesn't have yet: the log gets what would be reported. */
export function reportError(error: unknown, { domain, operation, priority = 'normal', tags }: ErrorReport): void {
  log.error(`Unexpected failure in ${domain}, ${operation} (${priority})`, normalizeErrorForSentry(error), tags ?? {})
}
