// The service that takes usage events shows them only with the session to which they belong, and with the time that
// people have spent.

/** Whoever comes back to the window after a longer time begins another session. */
const SESSION_TIMEOUT_MS = 30 * 60 * 1000

let id: number | undefined
let lastForeground = 0

/** People have come to the window. Gives the number of their session: its start, in seconds. */
export function enterForeground(now = Date.now()): number {
  if (id === undefined || now - lastForeground > SESSION_TIMEOUT_MS) id = Math.floor(now / 1000)
  lastForeground = now
  return id
}

/** For an event by itself. The time in the window is told once, by "app_open". */
export const getUsageSession = () => ({ session_id: id ?? enterForeground(), engagement_time_msec: 1 })
