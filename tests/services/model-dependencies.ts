/*
 * Supplies model objects with what they need in a test: pictures kept in a map, errors gathered in
 * a list, and requests that really leave this process. The watched variant wraps the same
 * dependencies, notes each request and then sends it to another origin, so a test sees the
 * provider's address while a local server answers.
 */
import type { ApiRequest, HostedServiceFetch, ModelDependencies } from '../../src/shared/models/call/model-dependencies'
import { openConnection } from '../../src/shared/models/connection'
import { createAfetch } from '../../src/shared/models/hosted-service'

/** What a model object needs, over this process's own requests, with a record of what it stored and reported. */
export function createTestDependencies({ silenceLimitMs }: { silenceLimitMs?: number } = {}) {
  const images = new Map<string, string>()
  const reported: unknown[] = []
  const dependencies: ModelDependencies = {
    storage: {
      saveImage: async (kind, dataUrl) => {
        // The size is read before the insert, so the first picture of kind "x" is "picture:x:0".
        // Nothing is removed from the map, which keeps the keys distinct.
        const key = `picture:${kind}:${images.size}`
        images.set(key, dataUrl)
        return key
      },
      getImage: async key => images.get(key) ?? '',
    },
    request: {
      fetchWithOptions: createAfetch({ type: 'desktop', platform: 'linux', os: 'Linux', version: '1.0.0' }),
      apiRequest: ({ url, method, headers, body, signal }) =>
        openConnection({ url, headers, signal, silenceLimitMs }, init =>
          fetch(url, { method, headers, body, ...init }),
        ),
    },
    sentry: {
      captureException: error => void reported.push(error),
      withScope: callback => callback({ setTag: () => {}, setExtra: () => {} }),
    },
    getRemoteConfig: () => ({}),
    platformType: 'desktop',
  }
  return { dependencies, images, reported }
}

/** Notes what is sent to a provider, at its own address, and lets the stand-in answer in its place. */
export function createWatchedDependencies(standIn: string) {
  const { dependencies } = createTestDependencies()
  const sent: ApiRequest[] = []
  // Path and query stay as they are, so the local server can tell the wire format from the path.
  const toStandIn = (url: string) => url.replace(new URL(url).origin, standIn)
  const apiRequest = (request: ApiRequest) => {
    // Noted before the address is changed.
    sent.push(request)
    return dependencies.request.apiRequest({ ...request, url: toStandIn(request.url) })
  }
  const fetchWithOptions: HostedServiceFetch = (url, init, options) => {
    // This route records the address alone, without headers or body.
    sent.push({ url: String(url) })
    return dependencies.request.fetchWithOptions(toStandIn(String(url)), init, options)
  }
  return { dependencies: { ...dependencies, request: { apiRequest, fetchWithOptions } }, sent }
}
