// What the sign-ins of all providers have in common.
import { createHash, randomBytes } from 'node:crypto'
import { setTimeout as pause } from 'node:timers/promises'
import { z } from 'zod'
import type { OAuthProviderInfo } from '../../../shared/channels/oauth-channels'
import { lenient } from '../../../shared/lenient'
import type { OAuthCredentials } from '../../../shared/providers/provider-records'
import { boundedAnswer } from '../../../shared/requests/bounded-answer'
import { request } from '../../network/network'

export type SignInProvider = Omit<OAuthProviderInfo, 'flowType'> & {
  /** By which the provider knows this program; empty when it has given none. */
  clientId: string
  refreshToken(credentials: OAuthCredentials): Promise<OAuthCredentials>
} & (BrowserSignIn | PastedSignIn | DeviceSignIn)

interface BrowserSignIn {
  flowType: 'callback'
  login(open: (url: string) => Promise<void>, signal: AbortSignal): Promise<OAuthCredentials>
}

interface PastedSignIn {
  flowType: 'code-paste'
  /** Stands beside the field for the code. */
  codeInputMessage: string
  startLogin(): StartedLogin
}

export interface StartedLogin {
  authUrl: string
  exchangeCode(pasted: string): Promise<OAuthCredentials>
}

interface DeviceSignIn {
  flowType: 'device-code'
  startDeviceFlow(signal: AbortSignal): Promise<DeviceFlow>
}

export interface DeviceFlow {
  userCode: string
  verificationUri: string
  waitForToken(): Promise<OAuthCredentials>
}

const REQUEST_TIMEOUT_MS = 30_000
const DEVICE_TIMEOUT_MS = 600_000
/** Tokens count as expired so long before they are. */
const EARLY_MS = 300_000

export interface TokenAnswer {
  ok: boolean
  status: number
  statusText: string
  text: string
  /** Empty when it is no record. */
  body: AnswerBody
}

const text = lenient(z.string().min(1))
const number = lenient(z.number())
/** What any of the services answers at any step. */
const AnswerBodySchema = z
  .object({
    access_token: text,
    refresh_token: text,
    expires_in: number,
    /** The same in the words of MiniMax. */
    expired_in: number,
    device_code: text,
    user_code: text,
    verification_uri: text,
    verification_uri_complete: text,
    interval: number,
    state: text,
    status: text,
    error: text,
    error_description: text,
    base_resp: lenient(z.object({ status_code: number, status_msg: text })),
  })
  .catch({})
type AnswerBody = z.infer<typeof AnswerBodySchema>

/** Sends a form or, given a record, JSON. The answer may hold tokens, so it is never logged. */
export async function post(
  address: string,
  content: URLSearchParams | Record<string, string>,
  { signal, headers }: { signal?: AbortSignal; headers?: Record<string, string> } = {},
): Promise<TokenAnswer> {
  const isForm = content instanceof URLSearchParams
  const limit = AbortSignal.timeout(REQUEST_TIMEOUT_MS)
  const response = await request(address, {
    method: 'POST',
    headers: {
      accept: 'application/json',
      'content-type': isForm ? 'application/x-www-form-urlencoded' : 'application/json',
      ...headers,
    },
    body: isForm ? content.toString() : JSON.stringify(content),
    signal: signal ? AbortSignal.any([signal, limit]) : limit,
  })
  const text = await boundedAnswer(response).text()
  const { ok, status, statusText } = response
  return { ok, status, statusText, text, body: AnswerBodySchema.parse(readJson(text)) }
}

function readJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return {} // some answer in words
  }
}

/** A service has answered with a failure. Its own text is for people alone, as it may repeat what it was sent. */
export class SignInError extends Error {
  override name = 'SignInError'

  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message)
  }

  /** It has looked at what it was given and says no. Any other failure may pass. */
  get isRefusal(): boolean {
    return this.status >= 400 && this.status < 500 && this.status !== 408 && this.status !== 429
  }
}

/** The code that people type, and the page where they do. */
export function readDeviceCode(body: AnswerBody): Pick<DeviceFlow, 'userCode' | 'verificationUri'> {
  const verificationUri = body.verification_uri_complete ?? body.verification_uri
  if (!body.user_code || !verificationUri) throw new Error('The answer of the service holds no code')
  return { userCode: body.user_code, verificationUri }
}

/** Asks until there is an answer, with a pause before each time. Undefined after ten minutes. */
export async function poll<Answer>(
  signal: AbortSignal,
  getInterval: () => number,
  ask: () => Promise<Answer | undefined>,
): Promise<Answer | undefined> {
  const deadline = Date.now() + DEVICE_TIMEOUT_MS
  while (Date.now() < deadline) {
    await pause(getInterval(), undefined, { signal })
    const answer = await ask()
    if (answer) return answer
  }
  return undefined
}

/** Whoever gets the code must also have what the challenge was made of. */
export function generatePKCE(): { verifier: string; challenge: string } {
  const verifier = randomBytes(32).toString('base64url')
  return { verifier, challenge: createHash('sha256').update(verifier).digest('base64url') }
}

export const generateState = () => randomBytes(16).toString('base64url')

/** Without a refresh token of its own an answer leaves the one that was sent in force. */
export function toCredentials(accessToken: string, body: AnswerBody): OAuthCredentials {
  const { refresh_token, expires_in, expired_in } = body
  return {
    accessToken,
    ...(refresh_token && { refreshToken: refresh_token }),
    expiresAt: toExpiresAt(expires_in ?? expired_in),
  }
}

/** Some tell the seconds of a lifetime, some the time of its end in milliseconds. */
function toExpiresAt(value: number | undefined): number | undefined {
  if (!value) return undefined
  return value > 10_000_000_000 ? value : Date.now() + value * 1000 - EARLY_MS
}

export interface PastedCode {
  code: string
  state?: string
}

/** People paste the address that the browser shows, its query, or the code alone. */
export function parseCallbackInput(pasted: string): PastedCode {
  const text = pasted.trim()
  const readQuery = (query: URLSearchParams): PastedCode | null => {
    const code = query.get('code')
    return code ? { code, state: query.get('state') || undefined } : null
  }
  const found =
    (URL.canParse(text) && readQuery(new URL(text).searchParams)) ||
    (text.includes('code=') && readQuery(new URLSearchParams(text.startsWith('?') ? text : `?${text}`)))
  if (found) return found
  const [code = '', state] = text.split('#')
  return text.includes('#') && code ? { code, state: state || undefined } : { code: text }
}
