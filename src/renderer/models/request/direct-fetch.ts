import { serializeHeaders } from '../../../shared/requests/direct-request'
import { platform } from '../../platform/desktop/platform'
import { desktopDirectRequest } from './desktop-direct-request'

/**
 * `fetch` by way of the main process. A browser tells each service from which page it is asked, which some refuse, and
 * tells the page of no redirect where it leads.
 */
export const directFetch: typeof fetch = (input, init = {}) =>
  desktopDirectRequest(platform.ipc, {
    url: input instanceof Request ? input.url : String(input),
    method: init.method ?? 'GET',
    headers: serializeHeaders(new Headers(init.headers)),
    body: init.body,
    redirect: init.redirect === 'manual' ? 'manual' : 'follow',
    signal: init.signal ?? undefined,
  })
