import type { RendererApplication } from '../application'
import { platform } from '../desktop/platform'
import { getLogger } from '../logging/logger'
import { trackPageView } from './track-event'
import { trackingEvent } from './tracking-event'
import { enterForeground } from './usage-session'

const log = getLogger('analytics')

/** Who only passes by has not opened the program. */
const APP_OPEN_ENGAGEMENT_DELAY_MS = 1000

/** Tells when people come to the window and which screens they see, while they allow it. The returned function ends that. */
export function followUse({ settings }: Pick<RendererApplication, 'settings'>): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const scheduleAppOpen = () => {
    clearTimeout(timer)
    if (!settings.getSettings().allowReportingAndTracking) return
    const start = Date.now()
    const session = enterForeground(start)
    timer = setTimeout(async () => {
      const isFocused = await platform.isWindowFocused().catch(() => true)
      if (isFocused) trackingEvent('app_open', session, Math.max(1, Date.now() - start))
    }, APP_OPEN_ENGAGEMENT_DELAY_MS)
  }
  const followConsent = () => {
    trackPageView()
    scheduleAppOpen()
  }
  const stopFollowing = [
    platform.onWindowFocused(scheduleAppOpen),
    settings.subscribe((current, previous) => {
      if (current.allowReportingAndTracking === previous.allowReportingAndTracking) return
      followConsent()
      // The main process reports its own failures, and goes by what is stored.
      settings.flushPersistence().catch(error => log.warn('The choice about reports is not stored yet:', error))
    }),
  ]
  const history = globalThis.navigation as Navigation | undefined // which older browsers lack
  history?.addEventListener('currententrychange', trackPageView)

  trackingEvent('app_launch')
  followConsent()
  return () => {
    clearTimeout(timer)
    history?.removeEventListener('currententrychange', trackPageView)
    for (const stop of stopFollowing) stop()
  }
}
