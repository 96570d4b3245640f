// Every request of the page to a model provider.
import { ApiError, BaseError } from '../../../shared/errors/errors'
import type { ApiRequest } from '../../../shared/models/call/model-dependencies'
import { openConnection } from '../../../shared/models/connection'
import { platform } from '../../platform/desktop/platform'
import { desktopDirectRequest } from './desktop-direct-request'
import { directFetch } from './direct-fetch'
import { packRequestBody } from './request-body'

const RETRY_DELAY_MS = 500

type RequestOptions = Pick<ApiRequest, 'signal' | 'retry' | 'useProxy'>

export interface ApiRequestClient {
  post: (
    url: string,
    headers: Record<string, string>,
    body: ApiRequest['body'],
    options?: RequestOptions,
  ) => Promise<Response>
  get: (url: string, headers: Record<string, string>, options?: RequestOptions) => Promise<Response>
}

export const apiRequest: ApiRequestClient = {
  post: (url, headers, body, options) => doRequest(url, { ...options, method: 'POST', headers, body }),
  get: (url, headers, options) => doRequest(url, { ...options, method: 'GET', headers }),
}

/** Tries again after a failed connection. A status of failure is an answer: it is thrown as an `ApiError` at once. */
export async function doRequest(
  url: string,
  { method = 'GET', headers, body, signal, retry = 3, useProxy = false }: Omit<ApiRequest, 'url'>,
): Promise<Response> {
  const form = body instanceof FormData ? new Response(body) : undefined // It knows the type, which names the border.
  const request = {
    method,
    headers: buildHeaders(headers, form?.headers.get('content-type') ?? undefined),
    body: form ? await form.arrayBuffer() : typeof body === 'string' ? mendText(body) : body,
  }
  const isDirect = platform.isDesktopLike && useProxy
  const packed = isDirect ? undefined : await packRequestBody(request.body)
  const response = await retryRequest(retry, signal, () =>
    openConnection({ url, signal, headers: request.headers }, init =>
      isDirect
        ? desktopDirectRequest(platform.ipc, { url, ...request, signal: init.signal })
        : fetch(url, { ...request, ...init, body: packed }),
    ),
  )
  if (response.ok) return response
  throw new ApiError(`Status Code ${response.status}`, await response.text().catch(() => ''), response.status)
}

/** The browser would stop the page while it sends more, such as pictures. */
const LARGEST_OWN_BODY = 256 * 1024

/** For the services of the program's maker, whose requests can hold whole pictures and follow no redirect. */
export const fetchForHostedService: typeof fetch = (input, init = {}) => {
  const body = typeof init.body === 'string' ? mendText(init.body) : init.body
  if (!platform.isDesktopLike || typeof body !== 'string' || body.length <= LARGEST_OWN_BODY) {
    // The browser would keep profiles and keys on disk.
    return fetch(input, { ...init, body, cache: 'no-store' })
  }
  return directFetch(input, { method: 'POST', ...init, body, redirect: 'manual' })
}

/** Half an emoji, which cut or pasted texts can hold, makes some services refuse the whole request. */
export const mendText = (json: string) =>
  json.includes('\\ud') ? json.replace(/(?<!\\)((?:\\\\)*)\\ud[89a-f][\da-f]{2}/g, '$1\uFFFD') : json

export function buildHeaders(headers: Record<string, string> = {}, type = 'application/json'): Record<string, string> {
  const others = Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'content-type')
  return { ...Object.fromEntries(others), 'Content-Type': type }
}

async function retryRequest(
  retries: number,
  signal: AbortSignal | undefined,
  send: () => Promise<Response>,
): Promise<Response> {
  for (let attempt = 0; ; attempt++) {
    try {
      return await send()
    } catch (error) {
      const isFinal = signal?.aborted || error instanceof ApiError || !(error instanceof BaseError)
      if (isFinal || attempt === retries) throw error
    }
    await new Promise(resolve => setTimeout(resolve, RETRY_DELAY_MS))
  }
}
