import { addresses } from '../../../shared/addresses'
import type { Priority } from '../../../shared/crash-reports/event-processor'
import { normalizeErrorForSentry } from '../../../shared/crash-reports/thrown-values'
import { rendererApplication } from '../application'
import { platform } from '../desktop/platform'
import { getLogger } from '../logging/logger'

export interface ErrorReport {
  /** The part of the program, such as "ai-generation". */
  domain: string
  operation: string
  priority?: Priority
  handled?: boolean
  tags?: Readonly<Record<string, string | undefined>>
  extras?: Readonly<Record<string, unknown>>
  /** The components around a part of the screen that could not be drawn. */
  componentStack?: string
}

const log = getLogger('crash-reports')

/** Writes the failure into the log, and reports it when people allow that. Never fails. */
export function reportError(error: unknown, report: ErrorReport): void {
  const { domain, operation, priority = 'normal', tags = {} } = report
  log.error(`Unexpected failure in ${domain}, ${operation} (${priority})`, normalizeErrorForSentry(error), tags)
  sendReport(error, report)
}

/** For failures that are in the log already. */
export function sendReport(error: unknown, report: ErrorReport): void {
  if (!mayBeAllowed()) return
  hand(error, report).catch(failure => log.warn('The main process did not take a report:', failure))
}

async function hand(error: unknown, report: ErrorReport): Promise<void> {
  const { priority = 'normal', handled = true, tags = {}, extras = {}, ...rest } = report
  const { name, message, stack = '' } = normalizeErrorForSentry(error)
  const known = Object.entries(tags).filter((tag): tag is [string, string] => tag[1] !== undefined)
  await tellConsent()
  await platform.reportError({
    ...rest,
    ...{ name, message, stack, priority, handled, extras },
    tags: Object.fromEntries(known),
  })
}

/** The main process goes by the stored settings, and people may have changed theirs just now. */
async function tellConsent(): Promise<void> {
  if (isChoiceKnown()) await rendererApplication.settings.flushPersistence().catch(() => {}) // as on a full disk
}

/** Whether somebody hears of a failure without being told of it. */
export function areErrorsReported(): boolean {
  const { allowReportingAndTracking } = rendererApplication?.settings?.getSettings() ?? {}
  return platform.isDesktopLike && addresses.crashReports !== '' && allowReportingAndTracking === true
}

/** Until the page has read the settings, the main process alone knows what people have chosen. */
const mayBeAllowed = () => !isChoiceKnown() || areErrorsReported()

const isChoiceKnown = () => rendererApplication?.settingsStore?.getState().hydrationStatus === 'hydrated'
