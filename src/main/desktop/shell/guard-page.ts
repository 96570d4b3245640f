// Sets up a new page before it loads, and keeps the window on it from then on.
import type { Browser } from './browser'
import type { PausedRequest } from './devtools-pipe'
import { PAUSED_REQUESTS, PageRequests } from './page-requests'
import { ORIGIN } from './page-server'

export interface PageSetup {
  /** Readable for the page, unless `hidden`. */
  cookies: { name: string; value: string; hidden?: boolean }[]
  /** A title that the page cannot change. */
  title?: string
  openOutside(url: string): void
}

/** Framed pages get those for which the browser asks the page around them, such as notifications: there are none. */
const PERMISSIONS = ['clipboard-read', 'clipboard-write', 'persistent-storage']

export async function guardPage(browser: Browser, { cookies, title, openOutside }: PageSetup): Promise<void> {
  const requests = new PageRequests()
  browser.on('event', event => {
    switch (event.method) {
      case 'Target.attachedToTarget': {
        // A window of its own is never wanted; its address comes with "Page.windowOpen".
        const { targetId, type, url } = event.params.targetInfo
        if (type === 'iframe') closeCalls(browser, event.params.sessionId)
        if (type !== 'page' && type !== 'worker') break
        const handled =
          type === 'worker' || url.startsWith('devtools:')
            ? browser.send('Runtime.runIfWaitingForDebugger', undefined, event.params.sessionId)
            : browser.send('Target.closeTarget', { targetId })
        handled.catch(() => {}) // it has closed by itself
        break
      }
      case 'Page.windowOpen':
        openOutside(event.params.url)
        break
      case 'Fetch.requestPaused':
        answer(event.params, event.params.frameId === browser.page).catch(() => {}) // the page has given it up
    }
  })

  async function answer(paused: PausedRequest, fromMainFrame: boolean): Promise<void> {
    const { requestId } = paused
    const verdict = requests.judge(paused, fromMainFrame)
    switch (verdict.kind) {
      case 'pass':
        return browser.sendToPage('Fetch.continueRequest', { requestId })
      case 'leave':
        openOutside(paused.request.url)
        return browser.sendToPage('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      case 'readable': {
        const { status: responseCode, headers: responseHeaders } = verdict
        return browser.sendToPage('Fetch.continueResponse', { requestId, responseCode, responseHeaders })
      }
      case 'allowed':
        return browser.sendToPage('Fetch.fulfillRequest', {
          requestId,
          responseCode: 204,
          responseHeaders: verdict.headers,
        })
    }
  }

  // These two are answered when the page's process has started, which need not be waited for.
  for (const events of [
    browser.sendToPage('Page.enable'),
    browser.sendToPage('Page.setLifecycleEventsEnabled', { enabled: true }),
  ]) {
    events.catch(() => {}) // the window has closed
  }
  await Promise.all([
    browser.send('Storage.setCookies', {
      cookies: cookies.map(({ name, value, hidden }) => ({
        url: ORIGIN,
        sameSite: 'Strict',
        name,
        value,
        httpOnly: hidden,
      })),
    }),
    ...PERMISSIONS.map(name =>
      browser.send('Browser.setPermission', { permission: { name }, setting: 'granted', origin: ORIGIN }),
    ),
    browser.sendToPage('Fetch.enable', { patterns: PAUSED_REQUESTS }),
    browser.sendToPage('Page.addScriptToEvaluateOnNewDocument', { source: NO_CALLS }),
    browser.sendToPage('Target.setAutoAttach', FRAMES),
    title && browser.sendToPage('Page.addScriptToEvaluateOnNewDocument', { source: fixTitle(title) }),
  ])
}

/**
 * Video calls are the one way to others that no policy of a page closes, and a framed page must not tell them what it
 * holds. The program makes none.
 */
const NO_CALLS = 'delete globalThis.RTCPeerConnection; delete globalThis.webkitRTCPeerConnection'
/**
 * Those with a process of their own; all others belong to the page. Workers would wait as well, and for ever if they were
 * not named.
 */
const FRAMES = {
  autoAttach: true,
  waitForDebuggerOnStart: true,
  flatten: true,
  filter: [{ type: 'iframe' }, { type: 'worker' }],
} as const

function closeCalls(browser: Browser, frame: string): void {
  for (const done of [
    browser.send('Page.enable', undefined, frame), // else the script would wait for it
    browser.send('Page.addScriptToEvaluateOnNewDocument', { source: NO_CALLS }, frame),
    browser.send('Target.setAutoAttach', FRAMES, frame),
    browser.send('Runtime.runIfWaitingForDebugger', undefined, frame),
  ])
    done.catch(() => {}) // it has gone
}

const fixTitle = (title: string) => `addEventListener('DOMContentLoaded', () => {
  document.title = ${JSON.stringify(title)}
  Object.defineProperty(document, 'title', { get: () => ${JSON.stringify(title)}, set() {} })
})`
