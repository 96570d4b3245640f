import { addresses } from '../../../shared/addresses'
import { platform } from '../desktop/platform'
import { getLogger } from '../logging/logger'
import { isUseReported } from './consent'
import { type Fields, pageEvents } from './events'
import { normalizePlausibleUrl, normalizePlausibleVersion } from './normalize'

type Events = typeof pageEvents

/** A service that doesn't answer gets no more than these at once; what comes on top is not counted. */
const MOST_WAITING = 5
const LONGEST_WAIT = 10_000

const log = getLogger('analytics')
let waiting = 0

/** Counts that something was used, for people who agreed to it. Nobody waits for it, and it never fails. */
export function trackEvent<Name extends keyof Events>(name: Name, ...details: Parameters<Events[Name]>): void {
  if (!isUseReported()) return
  const describe = pageEvents[name] as (...details: Parameters<Events[Name]>) => Fields
  void send(name, describe(...details))
}

let lastPage: string | undefined

/** Counts the screen that is shown now, unless it was the last one already. */
export function trackPageView(): void {
  const page = isUseReported() ? normalizePlausibleUrl(location.href) : undefined
  if (page !== undefined && page !== lastPage) void send('pageview')
  lastPage = page
}

/** As plain text: for JSON the browser would ask the service first whether it may. */
async function send(name: string, fields?: Fields): Promise<void> {
  const { statisticsOrigin: origin, statisticsSite: domain } = addresses
  if (!origin || !domain || waiting >= MOST_WAITING) return
  waiting++
  try {
    const url = normalizePlausibleUrl(location.href)
    const props = fields && { ...fields, version: normalizePlausibleVersion(await platform.getVersion()) }
    if (!isUseReported()) return
    await fetch(`${origin}/api/event`, {
      method: 'POST',
      body: JSON.stringify({ name, url, domain, props }),
      credentials: 'omit',
      referrerPolicy: 'no-referrer',
      signal: AbortSignal.timeout(LONGEST_WAIT),
    })
  } catch (error) {
    log.debug(`"${name}" was not counted:`, error) // as without a network: the log would be full of it
  } finally {
    waiting--
  }
}
