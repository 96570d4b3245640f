// Sends a page to the service that shows it to others.
import { z } from 'zod'
import { addresses } from '../../../shared/addresses'
import { lenient } from '../../../shared/lenient'
import { openConnection } from '../../../shared/models/connection'
import type { LoftwellPublication } from '../../../shared/settings/settings'
import { mendText } from '../request/api-request'
import { directFetch } from '../request/direct-fetch'

export type PublishResult = Pick<LoftwellPublication, 'slug' | 'url' | 'visibility'>

/** The service refused the key. */
export class LoftwellAuthError extends Error {
  override name = 'LoftwellAuthError'
}

/** The page that was to be changed belongs to another key, or to nobody. */
export class LoftwellSlugNotOwnedError extends Error {
  override name = 'LoftwellSlugNotOwnedError'
}

export const EMPTY_PAGE = 'HTML content is empty, nothing to publish.'
export const REFUSED = 'Loftwell authorization failed'
export const FAILED = 'Failed to publish to Loftwell (status '

interface PublishRequest {
  html: string
  key: string
  visibility: LoftwellPublication['visibility']
  /** The page to replace; without it there will be a new one. */
  slug?: string
}

const AnswerSchema = z.object({
  site: lenient(z.object({ slug: z.string(), url: z.url(), visibility: z.enum(['unlisted', 'public']) })),
  error: lenient(z.object({ code: lenient(z.string()), message: lenient(z.string()) })),
})

export async function publishToLoftwell({ html, key, visibility, slug }: PublishRequest): Promise<PublishResult> {
  if (!html.trim()) throw new Error(EMPTY_PAGE)
  const { status, answer } = await postJson(`${addresses.loftwellApiOrigin}/v1/sites/inline`, key, {
    html,
    visibility,
    slug,
  })
  if (status === 401 || status === 403) throw new LoftwellAuthError(answer?.error?.message ?? REFUSED)
  if (status === 404 && answer?.error?.code === 'slug_not_owned') {
    throw new LoftwellSlugNotOwnedError('slug no longer owned')
  }
  if (status >= 400 || !answer?.site) throw new Error(answer?.error?.message ?? `${FAILED}${status})`)
  return answer.site
}

/** Somebody waits in front of a dialog that can't be closed meanwhile. */
const ANSWER_LIMIT_MS = 60_000
/** A page that holds its pictures takes its time on a slow line. */
const SLOWEST_BYTES_PER_MS = 20

/**
 * Never sent twice: after a lost connection nobody knows whether there is a page already. The browser would send it again by
 * itself.
 */
async function postJson(url: string, key: string, page: object) {
  const headers = { Authorization: `Bearer ${key}`, 'Content-Type': 'application/json' }
  const body = mendText(JSON.stringify(page))
  const silenceLimitMs = ANSWER_LIMIT_MS + body.length / SLOWEST_BYTES_PER_MS
  const response = await openConnection({ url, headers, silenceLimitMs }, init =>
    directFetch(url, { ...init, method: 'POST', headers, body, redirect: 'manual' }),
  )
  return { status: response.status, answer: read(await response.text()) }
}

function read(text: string) {
  try {
    return AnswerSchema.safeParse(JSON.parse(text)).data
  } catch {
    return undefined // a gateway on the way answers with a page
  }
}
