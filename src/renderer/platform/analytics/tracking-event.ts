import { rendererApplication } from '../application'
import { platform } from '../desktop/platform'
import { getLogger } from '../logging/logger'

const log = getLogger('analytics')

/** Counts that something was used, for people who agreed to it; for others it does nothing. */
export function trackingEvent(name: string, params: Readonly<Record<string, unknown>> = {}): void {
  if (!rendererApplication.settings.getSettings().allowReportingAndTracking) return
  platform.trackingEvent(name, params).catch(error => log.warn(`The event "${name}" was not sent:`, error))
}
