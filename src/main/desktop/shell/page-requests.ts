// Every page load, and every data request of the page, passes here.
// - The window stays on our own page: other addresses go to the system's browser.
// - The page may read any server's answer, as it calls the model services itself. The same-origin rules stay on for
//   everything else, above all for framed pages that a model has written.
import type { Commands, Header, PausedRequest } from './devtools-pipe'
import { ORIGIN } from './page-server'

export const PAUSED_REQUESTS: Parameters<Commands['Fetch.enable']>[0]['patterns'] = [
  { urlPattern: '*', resourceType: 'Document', requestStage: 'Request' },
  ...['XHR', 'Fetch', 'EventSource', 'Image', 'Media', 'Font'].map(resourceType => ({
    urlPattern: 'http*',
    resourceType,
    requestStage: 'Response' as const,
  })),
]

export type Verdict =
  | { kind: 'pass' }
  | { kind: 'leave' }
  | { kind: 'readable'; status: number; headers: Header[] }
  | { kind: 'allowed'; headers: Header[] }

export class PageRequests {
  /** Request id of a redirect → the origin that it came from; "null" after it has crossed origins. */
  private readonly redirects = new Map<string, string>()

  /**
   * A request passes as it is, would leave our page, gets an answer that the page may read,
   * or is the browser's question before a request, which is allowed.
   */
  judge(paused: PausedRequest, fromMainFrame: boolean): Verdict {
    const { url } = paused.request
    if (!fromMainFrame) return { kind: 'pass' }
    if (paused.resourceType === 'Document') return { kind: new URL(url).href === `${ORIGIN}/` ? 'pass' : 'leave' }
    if (url.startsWith(`${ORIGIN}/`)) return { kind: 'pass' }
    if (paused.responseErrorReason || !paused.responseStatusCode) return { kind: 'pass' }

    const status = paused.responseStatusCode
    const origin = this.originAfterRedirects(paused, status)
    const kept = (paused.responseHeaders ?? []).filter(header => !/^access-control-/i.test(header.name))
    const added = [
      { name: 'access-control-allow-origin', value: origin },
      { name: 'access-control-allow-credentials', value: 'true' },
      { name: 'access-control-expose-headers', value: [...new Set(kept.map(header => header.name))].join(', ') },
    ]
    if (paused.request.method !== 'OPTIONS') {
      return { kind: 'readable', status, headers: [...kept, ...added] }
    }
    return {
      kind: 'allowed',
      headers: [
        ...added,
        {
          name: 'access-control-allow-headers',
          value: headerOf(paused.request.headers, 'access-control-request-headers'),
        },
        { name: 'access-control-allow-methods', value: 'GET, HEAD, POST, PUT, PATCH, DELETE' },
      ],
    }
  }

  /** The origin that the browser compares the answer with: a redirect from one foreign origin to another drops ours. */
  private originAfterRedirects(paused: PausedRequest, status: number): string {
    const before = this.redirects.get(paused.redirectedRequestId ?? '')
    this.redirects.delete(paused.redirectedRequestId ?? '')
    const here = new URL(paused.request.url).origin
    const dropped = before !== undefined && before !== here
    if (status >= 300 && status < 400) this.redirects.set(paused.requestId, dropped ? 'null' : here)
    return dropped ? 'null' : ORIGIN
  }
}

function headerOf(headers: Record<string, string>, wanted: string): string {
  return Object.entries(headers).find(([name]) => name.toLowerCase() === wanted)?.[1] ?? ''
}
