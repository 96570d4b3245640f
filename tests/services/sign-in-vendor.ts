// Stands in for every provider to which people sign in. It takes each refresh token once, as many of them do.
import { createHash, randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

type Fields = Record<string, string>
interface Answer {
  status?: number
  body: unknown
}

export interface SignInVendor {
  origin: string
  /** Leads all sign-ins of the program here. */
  env: Record<string, string>
  /** Every token that was given out. */
  tokens: string[]
  /** How many tokens and codes were not taken. */
  refusals: number
  /** What the token addresses were asked, oldest first. */
  asked: Fields[]
  /** Whether people have agreed on the page where they type a code; "slow" asks the program for patience, once. */
  decision: 'pending' | 'slow' | 'agreed' | 'denied'
  /** In seconds. */
  lifetime: number
  /** What goes wrong with the next answers about tokens: it is lost after it counted, or late. */
  disturb: () => 'lose' | { delay: number } | undefined
  /** Whether a token that was sent to a service is in force. */
  isInForce(accessToken: string): boolean
  /** What the browser does with an address: gives the one where it ends, as people see it. */
  browse(address: string): Promise<string>
  close(): Promise<void>
}

/** With the origin of a model service it lets through to that whoever has signed in. */
export async function startSignInVendor(models?: string): Promise<SignInVendor> {
  const accessTokens = new Set<string>()
  const refreshTokens = new Set<string>()
  /** By code: the challenge to which the program must know the answer. */
  const codes = new Map<string, string | undefined>()

  function issue() {
    const claims = { [`${vendor.origin}/auth`]: { chatgpt_account_id: 'account-1' } }
    const access_token = `head.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.${randomUUID()}`
    const refresh_token = `refresh-${randomUUID()}`
    accessTokens.clear()
    accessTokens.add(access_token)
    refreshTokens.add(refresh_token)
    vendor.tokens.push(access_token, refresh_token)
    return { access_token, refresh_token, expires_in: vendor.lifetime }
  }
  const start = ({ code_challenge }: Fields) => {
    const code = randomUUID().slice(0, 8)
    codes.set(code, code_challenge)
    return code
  }
  const redeem = (code = '', verifier = ''): boolean => {
    const challenge = codes.get(code)
    const isKnown = codes.has(code)
    codes.delete(code)
    return isKnown && (!challenge || createHash('sha256').update(verifier).digest('base64url') === challenge)
  }
  /** What they have in common; who is still undecided is told in the words of each. */
  function grant(fields: Fields, code: string | undefined): Answer | 'pending' | 'slow' {
    const refused = { status: 400, body: { error: 'invalid_grant', error_description: 'Not in force' } }
    if (fields.grant_type === 'refresh_token') {
      return refreshTokens.delete(fields.refresh_token ?? '') ? { body: issue() } : refused
    }
    if (fields.grant_type !== 'authorization_code') {
      const { decision } = vendor
      if (decision === 'slow') vendor.decision = 'agreed'
      if (decision === 'slow' || decision === 'pending') return decision
      if (decision === 'denied') return { status: 400, body: { error: 'access_denied' } }
    }
    return redeem(code, fields.code_verifier) ? { body: issue() } : refused
  }

  const answers: Record<string, (fields: Fields) => Answer> = {
    '/oauth/token'(fields) {
      const result = grant(fields, fields.code ?? fields.user_code)
      if (typeof result === 'string') return { body: { status: 'pending' } }
      // MiniMax's words stand beside those of the others.
      const { expires_in: expired_in } = result.body as { expires_in?: number }
      return { ...result, body: { status: 'success', expired_in, ...(result.body as object) } }
    },
    '/v1/oauth/token': fields => grant(fields, fields.code) as Answer,
    '/oauth/code': fields => ({
      body: { user_code: start(fields), verification_uri: `${vendor.origin}/device`, interval: 2, state: fields.state },
    }),
    '/login/device/code': fields => ({
      body: {
        device_code: start(fields),
        user_code: 'AB-12',
        verification_uri: `${vendor.origin}/device`,
        interval: 2,
      },
    }),
    '/login/oauth/access_token'(fields) {
      const result = grant(fields, fields.device_code)
      if (typeof result !== 'string') return { ...result, status: 200 }
      return { body: { error: result === 'slow' ? 'slow_down' : 'authorization_pending' } }
    },
    '/api/v1/oauth2/device/code': fields => ({
      body: { device_code: start(fields), user_code: 'CD-34', verification_uri: `${vendor.origin}/device` },
    }),
    '/api/v1/oauth2/token'(fields) {
      const result = grant(fields, fields.device_code)
      if (typeof result !== 'string') return result
      return { status: 400, body: { error: result === 'slow' ? 'slow_down' : 'authorization_pending' } }
    },
  }

  async function serve(request: IncomingMessage, response: ServerResponse) {
    const { pathname, searchParams } = new URL(request.url ?? '/', vendor.origin)
    if (pathname === '/oauth/authorize') {
      const target = new URL(searchParams.get('redirect_uri') ?? '')
      target.searchParams.set('code', start(Object.fromEntries(searchParams)))
      target.searchParams.set('state', searchParams.get('state') ?? '')
      return response.writeHead(302, { location: target.href }).end()
    }
    let text = ''
    for await (const piece of request) text += piece
    const answer = answers[pathname]
    if (!answer) return models ? passOn(models + pathname, request, text, response) : response.end('A page')
    const isForm = request.headers['content-type']?.includes('urlencoded')
    const fields: Fields = isForm ? Object.fromEntries(new URLSearchParams(text)) : JSON.parse(text)
    vendor.asked.push(fields)
    const { status = 200, body } = answer(fields)
    if (status >= 400) vendor.refusals++
    const disturbance = vendor.disturb()
    if (disturbance === 'lose') return response.destroy()
    if (disturbance) await new Promise(resolve => setTimeout(resolve, disturbance.delay))
    response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body))
  }

  async function passOn(address: string, request: IncomingMessage, body: string, response: ServerResponse) {
    const headers = { 'access-control-allow-origin': '*', 'access-control-allow-headers': '*' }
    const token = request.headers.authorization?.replace('Bearer ', '') ?? ''
    if (!vendor.isInForce(token)) return response.writeHead(401, headers).end('{"error":{"message":"Who are you?"}}')
    const answer = await fetch(address, { method: request.method, body: body || undefined })
    response.writeHead(answer.status, { ...headers, 'content-type': answer.headers.get('content-type') ?? '' })
    for await (const piece of answer.body ?? []) response.write(piece)
    response.end()
  }

  const server = createServer((request, response) => void serve(request, response).catch(() => response.destroy()))
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const vendor: SignInVendor = {
    origin,
    env: {
      PARLANE_CLAUDE_CLIENT_ID: 'id-claude',
      PARLANE_OPENAI_CLIENT_ID: 'id-openai',
      PARLANE_COPILOT_CLIENT_ID: 'id-copilot',
      PARLANE_MINIMAX_CLIENT_ID: 'id-minimax',
      PARLANE_QWEN_CLIENT_ID: 'id-qwen',
      PARLANE_CLAUDE_SIGN_IN_SITE: origin,
      PARLANE_CLAUDE_CONSOLE: origin,
      PARLANE_OPENAI_SIGN_IN_SITE: origin,
      PARLANE_QWEN_SIGN_IN_SITE: origin,
      PARLANE_MINIMAX_API_ORIGIN: origin,
      PARLANE_MINIMAX_CN_API_ORIGIN: origin,
      PARLANE_GITHUB_SITE: origin,
      PARLANE_OPENAI_API_ORIGIN: origin,
    },
    tokens: [],
    refusals: 0,
    asked: [],
    decision: 'agreed',
    lifetime: 3600,
    disturb: () => undefined,
    isInForce: token => accessTokens.has(token),
    browse: async address => (await fetch(address)).url,
    async close() {
      server.closeAllConnections()
      await new Promise(resolve => server.close(resolve))
    },
  }
  return vendor
}
