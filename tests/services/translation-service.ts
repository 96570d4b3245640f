// Stands in for both translation services: a text comes back as it is, with the language before it.
import { once } from 'node:events'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'

export interface TranslationService {
  /** The variables that lead the program here. */
  env: Record<string, string>
  /** All that was asked, the oldest first. */
  texts: { service: 'google' | 'microsoft'; text: string }[]
  /** How many times a key was fetched. */
  keys: number
  /** Of one service, or of both. */
  fault?: { service?: 'google' | 'microsoft'; does: 'refuse' | 'nonsense' | 'silence' }
  /** In milliseconds. */
  delay: number
  /** Texts that get no translation. */
  leavesOut(text: string): boolean
  close(): Promise<void>
}

export async function startTranslationService(): Promise<TranslationService> {
  const server = createServer(async (request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://localhost')
    const name = pathname === '/translate_a/single' ? 'google' : 'microsoft'
    const fault = !service.fault?.service || service.fault.service === name ? service.fault?.does : undefined
    const translate = (text: string, language: string | null) => {
      service.texts.push({ service: name, text })
      return service.leavesOut(text) ? undefined : `[${language}] ${text}`
    }
    const answer = (status: number, body: string) => response.writeHead(status).end(body)
    const body = await readBody(request)
    await new Promise(resolve => setTimeout(resolve, service.delay))

    if (fault === 'silence') return
    if (fault === 'refuse') return answer(403, '')
    if (pathname === '/translate/auth') {
      service.keys++
      return answer(200, TOKEN)
    }
    if (name === 'google') {
      const text = translate(searchParams.get('q') ?? '', searchParams.get('tl'))
      return answer(
        200,
        fault ? '<html>' : JSON.stringify([text === undefined ? null : [[text, '', null]], null, 'en']),
      )
    }
    if (request.headers.authorization !== `Bearer ${TOKEN}`) return answer(401, '')
    const texts: { Text: string }[] = JSON.parse(body)
    const translations = texts.map(({ Text }) => translate(Text, searchParams.get('to')))
    answer(
      200,
      fault
        ? '{"error":"NO QUERY SPECIFIED"}'
        : JSON.stringify(translations.map(text => (text === undefined ? {} : { translations: [{ text }] }))),
    )
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const service: TranslationService = {
    env: {
      PARLANE_GOOGLE_TRANSLATE_ORIGIN: origin,
      PARLANE_MICROSOFT_TRANSLATE_ORIGIN: origin,
      PARLANE_MICROSOFT_TRANSLATE_KEY_ORIGIN: origin,
    },
    texts: [],
    keys: 0,
    delay: 0,
    leavesOut: () => false,
    async close() {
      server.closeAllConnections()
      server.close()
      await once(server, 'close')
    },
  }
  return service
}

/** Valid for an hour. */
const TOKEN = `head.${Buffer.from(JSON.stringify({ exp: Math.floor(Date.now() / 1000) + 3600 })).toString('base64url')}.sign`

async function readBody(request: IncomingMessage): Promise<string> {
  let body = ''
  for await (const piece of request.setEncoding('utf8')) body += piece
  return body
}
