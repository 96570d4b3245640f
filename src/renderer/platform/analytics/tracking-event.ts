import { mapValues } from 'es-toolkit'
import { cutText } from '../../../shared/cut-text'
import { platform } from '../desktop/platform'
import { getLogger } from '../logging/logger'
import { isUseReported } from './consent'
import { type Fields, usageEvents } from './events'
import { getUsageSession } from './usage-session'

type Events = typeof usageEvents

/** In characters: the service drops longer ones. */
const LONGEST_VALUE = 100

const log = getLogger('analytics')

/** Tells that something was done, for people who agreed to it; for others it does nothing. */
export function trackingEvent<Name extends keyof Events>(name: Name, ...details: Parameters<Events[Name]>): void {
  if (!isUseReported()) return
  const describe = usageEvents[name] as (...details: Parameters<Events[Name]>) => Fields
  const fields = mapValues(describe(...details), value =>
    typeof value === 'string' ? cutText(value, LONGEST_VALUE) : value,
  )
  platform
    .trackingEvent(name, { ...getUsageSession(), ...fields })
    .catch(error => log.warn(`The event "${name}" was not sent:`, error))
}
