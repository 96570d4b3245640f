import { z } from 'zod'
import { ApiError, NetworkError } from '../../errors/errors'
import type { ModelDependencies } from '../call/model-dependencies'
import { originOf } from '../connection'

const TIME_LIMIT_MS = 30_000

export interface ModelListRequest {
  url: string
  headers: Record<string, string>
  useProxy?: boolean
  /** Takes the place of the process's own requests. */
  customFetch?: typeof globalThis.fetch
}

/** The list that stands under `key` of the answer. An answer without it says why in its own words. */
export async function fetchModelList(
  { request }: Pick<ModelDependencies, 'request'>,
  key: string,
  { url, headers, useProxy, customFetch }: ModelListRequest,
): Promise<unknown[]> {
  const signal = AbortSignal.timeout(TIME_LIMIT_MS)
  try {
    const response = await (customFetch
      ? customFetch(url, { method: 'GET', headers, signal })
      : request.apiRequest({ url, method: 'GET', headers, useProxy, signal }))
    const reply: unknown = await response.json()
    const list = z.record(z.string(), z.unknown()).safeParse(reply).data?.[key]
    if (!Array.isArray(list)) throw new ApiError(JSON.stringify(reply))
    return list
  } catch (error) {
    // Nobody has stopped the request, so it must not look as if somebody had.
    throw signal.aborted ? new NetworkError('The service does not answer', originOf(url)) : error
  }
}
