// The address on this machine to which a service sends the browser back after people have signed in.
import { createServer } from 'node:http'
import type { OAuthCallback } from '../../shared/channels/oauth-channels'
import { log } from '../logging/logger'

const OAUTH_CALLBACK_TIMEOUT_MS = 300_000
const ACCEPTED_PATHS = ['/callback', '/auth/callback', '/oauth2callback']
/** Browsers may ask a second time, and should get the same page. */
const TIME_FOR_LAST_ANSWERS = 100

export interface CallbackServer {
  /** Done once browsers can come back. Whatever prevents that fails the result. */
  listening: Promise<unknown>
  result: Promise<OAuthCallback>
  close(): void
}

/**
 * Waits for the callback with this state, for five minutes at most. Any page in people's browser can ask here too, and
 * must neither end the sign-in nor put a code of its own into it.
 */
export function createCallbackServer(
  port: number,
  state: string,
  signal?: AbortSignal,
  host = '127.0.0.1',
): CallbackServer {
  const server = createServer()
  const close = () => {
    clearTimeout(timer)
    signal?.removeEventListener('abort', abort)
    server.close()
  }
  let fail = (_error: Error) => {}
  const failAndClose = (message: string) => {
    fail(new Error(message))
    close()
  }
  const abort = () => failAndClose('OAuth login aborted')
  const timer = setTimeout(() => failAndClose('OAuth login timed out'), OAUTH_CALLBACK_TIMEOUT_MS)

  const result = new Promise<OAuthCallback>((resolve, reject) => {
    fail = reject
    server.on('error', error => {
      log.error('[OAuth] Callback server error:', error)
      reject(error)
      close()
    })
    server.on('request', ({ url = '/' }, response) => {
      response.setHeader('connection', 'close') // or the browser would bring the next sign-in to this server, too
      const base = `http://${host}`
      const { pathname, searchParams } = new URL(URL.canParse(url, base) ? url : '/', base)
      if (!ACCEPTED_PATHS.includes(pathname)) return response.writeHead(404).end('Not found')
      if (searchParams.get('state') !== state) return response.writeHead(403).end('This belongs to another sign-in')
      const answer = readCallback(searchParams)
      response.writeHead(answer.status, { 'content-type': 'text/html' }).end(`<html><body>${answer.page}</body></html>`)
      if (answer.callback) resolve(answer.callback)
      else reject(new Error(answer.error))
      setTimeout(close, TIME_FOR_LAST_ANSWERS)
    })
  })
  const listening = new Promise(resolve => server.once('listening', resolve))
  if (signal?.aborted) abort()
  else {
    signal?.addEventListener('abort', abort)
    server.listen(port, host, () => log.info(`[OAuth] Callback server listening on http://${host}:${port}`))
  }
  return { listening, result, close }
}

type Answer = { status: number; page: string } & (
  | { callback: OAuthCallback; error?: never }
  | { error: string; callback?: never }
)

function readCallback(parameters: URLSearchParams): Answer {
  const read = (name: string) => parameters.get(name) || undefined
  const [error, description, code] = [read('error'), read('error_description'), read('code')]
  if (error) {
    const page = '<h1>Authorization failed</h1><p>You can close this window.</p>'
    return { status: 200, page, error: `OAuth error: ${error}${description ? ` - ${description}` : ''}` }
  }
  if (code) {
    const page = '<h1>Authorization successful!</h1><p>You can close this window and return to Parlane.</p>'
    return { status: 200, page, callback: { code, state: read('state'), iss: read('iss') } }
  }
  const page = '<h1>Missing authorization code</h1>'
  return { status: 400, page, error: 'Missing authorization code in callback' }
}
