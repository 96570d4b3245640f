// Passes the page's usage events on. The page sends them only while people allow it.
import { version } from '../../../package.json'
import { addresses } from '../../shared/addresses'
import { log } from '../logging/logger'
import { getConfig } from '../store/store'

const OPERATING_SYSTEMS: Record<string, string> = { darwin: 'macOS', linux: 'Linux', win32: 'Windows' }

/** A service that doesn't answer gets no more than these at once; what comes on top is not told. */
const MOST_WAITING = 20

let waiting = 0
let isAnswered = true

/** For those who don't wait for it. Without a network the log says so once, not at every click. */
export function passOn(name: string, params: Record<string, unknown>): void {
  event(name, params).then(
    response => {
      isAnswered ||= response !== null
    },
    error => {
      if (isAnswered) log.warn('Usage events do not arrive:', error)
      isAnswered = false
    },
  )
}

/** Sends one event; without the build's measurement id and secret nothing is sent. */
export async function event(name: string, params: Record<string, unknown>): Promise<Response | null> {
  if (waiting >= MOST_WAITING) return null
  waiting++
  try {
    return await send(name, params)
  } finally {
    waiting--
  }
}

async function send(name: string, params: Record<string, unknown>): Promise<Response | null> {
  const { PARLANE_ANALYTICS_ID: id, PARLANE_ANALYTICS_SECRET: secret } = process.env
  if (!id || !secret) return null
  const { uuid } = getConfig()
  const system = String(params.parlane_platform ?? process.platform)
  const response = await fetch(
    `${addresses.analyticsOrigin}/mp/collect?${new URLSearchParams({ measurement_id: id, api_secret: secret })}`,
    {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({
        user_id: uuid,
        client_id: uuid,
        device: { category: 'desktop', operating_system: OPERATING_SYSTEMS[system] ?? system },
        events: [
          {
            name,
            params: {
              app_name: 'parlane',
              app_version: version,
              parlane_platform_type: 'desktop',
              parlane_platform: process.platform,
              app_platform: process.platform,
              ...params,
            },
          },
        ],
      }),
      signal: AbortSignal.timeout(30_000),
    },
  )
  await response.body?.cancel() // or the connection stays open for it
  if (!response.ok) throw new Error(`The analytics service answered with status ${response.status}`)
  return response
}
