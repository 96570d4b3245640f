import { ApiError } from '../errors/errors'
import { serializeHeaders } from '../requests/direct-request'
import { isHtmlResponse } from './call/error-bodies'
import type { ModelDependencies } from './call/model-dependencies'
import { withBody } from './event-frames'

/**
 * A fetch for the SDK over the requests of this process. What is asked of a model goes out once, since the model
 * object has its own rule for asking again.
 */
export function createFetchWithProxy(
  useProxy: boolean | undefined,
  { request }: Pick<ModelDependencies, 'request'>,
): typeof globalThis.fetch {
  return async (input, init = {}) => {
    const url = input instanceof Request ? input.url : String(input)
    const headers = serializeHeaders(new Headers(init.headers))
    const signal = init.signal ?? undefined
    const isPost = init.method?.toUpperCase() === 'POST'
    const method = isPost ? { method: 'POST', body: init.body, retry: 0 } : { method: 'GET' }
    return refuseWebPage(await request.apiRequest({ url, headers, signal, useProxy, ...method }))
  }
}

/**
 * A wrong address often leads to somebody's home page, which the SDK would take for a broken reply. The type alone does
 * not tell: some services call everything a page.
 */
async function refuseWebPage(response: Response): Promise<Response> {
  if (!response.ok || !response.body || !/^text\/html/i.test(response.headers.get('content-type') ?? ''))
    return response
  const [beginning, body] = response.body.tee()
  const reader = beginning.getReader()
  const text = new TextDecoder().decode((await reader.read()).value)
  reader.cancel().catch(() => {}) // The answer itself goes on.
  if (!isHtmlResponse(text)) return withBody(response, body)
  body.cancel().catch(() => {}) // Nobody needs the rest of the page.
  throw new ApiError(`Status Code ${response.status}`, text, response.status)
}
