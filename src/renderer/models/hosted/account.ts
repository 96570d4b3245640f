// The account: signing in by e-mail, and what only the signed-in user may ask.
import { z } from 'zod'
import { addresses } from '../../../shared/addresses'
import { ApiError } from '../../../shared/errors/errors'
import { lenient } from '../../../shared/lenient'
import { getParlaneErrorCode } from '../../../shared/models/call/error-bodies'
import type { AuthTokens } from './auth-info'
import { askHostedService } from './hosted-requests'

const atSite = (path: string) => `${addresses.siteOrigin}${path}`
const dataOf = <Data extends z.ZodType>(data: Data) => z.object({ data })

/** Sends a code to the address; `result` is "sent" when it is on its way. */
export async function sendEmailLoginCode(request: { email: string; lang: string }): Promise<{ result: string }> {
  const answer = dataOf(z.object({ result: z.string() }))
  return (await askHostedService(atSite('/api/auth/send_email_login_code'), answer, { body: request })).data
}

/** An address without an account gets one. */
export async function loginOrSignupWithEmailCode(request: { email: string; code: string }): Promise<AuthTokens> {
  const answer = dataOf(z.object({ access_token: z.string().min(1), refresh_token: z.string().min(1) }))
  const url = atSite('/api/auth/login_or_signup_with_email_code')
  const { data } = await askHostedService(url, answer, { body: request, retry: 1 })
  return { accessToken: data.access_token, refreshToken: data.refresh_token }
}

const ProfileSchema = z.object({
  /** Some accounts have none. */
  email: lenient(z.string()),
  /** The key that hosted models, search and parsing ask for. */
  service_key: lenient(z.string()),
})
export type UserProfile = z.infer<typeof ProfileSchema>

export async function getUserProfile(signal?: AbortSignal): Promise<UserProfile> {
  const url = atSite('/api/user/profile')
  const request = { method: 'GET', isAuthenticated: true, signal } as const
  return (await askHostedService(url, dataOf(ProfileSchema), request)).data
}

/** With it a link opens the web site signed in, once. */
export async function getWebAuthToken(): Promise<string> {
  const answer = dataOf(z.object({ web_auth_token: z.string().min(1) }))
  const url = atSite('/api/auth/web_auth_token/generate')
  return (await askHostedService(url, answer, { isAuthenticated: true })).data.web_auth_token
}

export class LoftwellEmailRequiredError extends Error {
  override name = 'LoftwellEmailRequiredError'

  constructor() {
    super('email required')
  }
}

/** The key that publishes pages. */
export async function issueLoftwellKey(): Promise<{ lwKey: string }> {
  const url = `${addresses.apiOrigin}/api/loftwell/issue-key`
  try {
    const { lw_key } = await askHostedService(url, z.object({ lw_key: z.string().min(1) }), {
      isAuthenticated: true,
      retry: 0,
    })
    return { lwKey: lw_key }
  } catch (error) {
    const isEmailMissing =
      error instanceof ApiError && getParlaneErrorCode(error.responseBody ?? '') === 'email_required'
    throw isEmailMissing ? new LoftwellEmailRequiredError() : error
  }
}
