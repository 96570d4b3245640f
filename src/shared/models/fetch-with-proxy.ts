import { serializeHeaders } from '../requests/direct-request'
import type { ModelDependencies } from './classes/model-dependencies'

/**
 * A fetch for the SDK over the requests of this process. What is asked of a model goes out once, since the model
 * object has its own rule for asking again.
 */
export function createFetchWithProxy(
  useProxy: boolean | undefined,
  { request }: Pick<ModelDependencies, 'request'>,
): typeof globalThis.fetch {
  return (input, init = {}) => {
    const url = input instanceof Request ? input.url : String(input)
    const headers = serializeHeaders(new Headers(init.headers))
    const signal = init.signal ?? undefined
    if (init.method?.toUpperCase() !== 'POST')
      return request.apiRequest({ url, method: 'GET', headers, signal, useProxy })
    return request.apiRequest({ url, method: 'POST', headers, body: init.body, signal, useProxy, retry: 0 })
  }
}
