import { z } from 'zod'
import { ApiError } from '../../errors/errors'
import type { ModelDependencies } from '../classes/model-dependencies'

const TIME_LIMIT_MS = 30_000

interface ModelListRequest {
  url: string
  headers: Record<string, string>
  useProxy?: boolean
}

/** The list that stands under `key` of the answer. An answer without it says why in its own words. */
export async function fetchModelList(
  { request }: Pick<ModelDependencies, 'request'>,
  key: string,
  { url, headers, useProxy }: ModelListRequest,
): Promise<unknown[]> {
  const signal = AbortSignal.timeout(TIME_LIMIT_MS)
  const response = await request.apiRequest({ url, method: 'GET', headers, useProxy, signal })
  const reply: unknown = await response.json()
  const list = z.record(z.string(), z.unknown()).safeParse(reply).data?.[key]
  if (!Array.isArray(list)) throw new ApiError(JSON.stringify(reply))
  return list
}
