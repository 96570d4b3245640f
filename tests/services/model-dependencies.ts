import type { ApiRequest, ModelDependencies } from '../../src/shared/models/call/model-dependencies'
import { openConnection } from '../../src/shared/models/connection'

/** What a model object needs, over this process's own requests, with a record of what it stored and reported. */
export function createTestDependencies({ silenceLimitMs }: { silenceLimitMs?: number } = {}) {
  const images = new Map<string, string>()
  const reported: unknown[] = []
  const dependencies: ModelDependencies = {
    storage: {
      saveImage: async (kind, dataUrl) => {
        const key = `picture:${kind}:${images.size}`
        images.set(key, dataUrl)
        return key
      },
      getImage: async key => images.get(key) ?? '',
    },
    request: {
      fetchWithOptions: () => Promise.reject(new Error('No hosted service in this test')),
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
  const apiRequest = (request: ApiRequest) => {
    sent.push(request)
    const url = request.url.replace(new URL(request.url).origin, standIn)
    return dependencies.request.apiRequest({ ...request, url })
  }
  return { dependencies: { ...dependencies, request: { ...dependencies.request, apiRequest } }, sent }
}
