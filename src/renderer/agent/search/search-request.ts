// One question to a search service. They send no rules for pages of other origins, so the main process asks them.
import { boundedAnswer } from '../../../shared/requests/bounded-answer'
import { desktopDirectRequest } from '../../models/request/desktop-direct-request'
import { platform } from '../../platform/desktop/platform'

/** One service that never answers must not hold up the others. */
const LONGEST_ANSWER_MS = 20_000

export interface SearchRequest {
  headers?: Record<string, string>
  query?: Record<string, string>
  /** Sent as JSON, which makes it a POST. */
  body?: unknown
  signal?: AbortSignal
}

/** The text of the answer. `describeStatus` words the failure that a bad status is. */
export async function requestText(
  address: string,
  { headers, query, body, signal }: SearchRequest,
  describeStatus = (status: number) => `Web search failed with status ${status}`,
): Promise<string> {
  const url = query ? `${address}?${new URLSearchParams(query)}` : address
  const response = await desktopDirectRequest(platform.ipc, {
    url,
    method: body === undefined ? 'GET' : 'POST',
    headers: { 'User-Agent': navigator.userAgent, ...(body !== undefined && JSON_CONTENT), ...headers },
    body: body === undefined ? undefined : JSON.stringify(body),
    signal: AbortSignal.any([AbortSignal.timeout(LONGEST_ANSWER_MS), ...(signal ? [signal] : [])]),
  })
  if (!response.ok) throw new Error(describeStatus(response.status))
  return boundedAnswer(response).text()
}

export async function requestJson(...request: Parameters<typeof requestText>): Promise<unknown> {
  return JSON.parse(await requestText(...request))
}

const JSON_CONTENT = { 'Content-Type': 'application/json' }
