/*
 * Translates a batch of texts with one request to Microsoft's service and returns the answers by
 * position. The token comes from a separate address and is kept in the module for later calls.
 * Failures never reach the caller: they end as an empty list or an undefined entry, which
 * translateTexts treats as a text still open.
 */
import { z } from 'zod'
import { addresses } from '../../../shared/addresses'
import { directFetch } from '../request/direct-fetch'
import type { AskForTranslations } from './translate-texts'

const TIME_LIMIT_MS = 8000
const MINUTE = 60_000

const CODES: Readonly<Record<string, string>> = { 'nb-NO': 'nb', 'pt-PT': 'pt', 'it-IT': 'it' }
const toCode = (language: string) => CODES[language] ?? language

/**
 * A malformed entry becomes an empty one and keeps its place: if the second of three is broken,
 * the third answer still belongs to the third text.
 */
const AnswerSchema = z.array(
  z.object({ translations: z.array(z.object({ text: z.string() })) }).catch({ translations: [] }),
)

export const translateWithMicrosoft: AskForTranslations = async (texts, target, source) => {
  try {
    const query = new URLSearchParams({ 'api-version': '3.0', to: toCode(target) })
    // Without "from" the service detects the language.
    if (source !== 'auto') query.set('from', toCode(source))
    const response = await directFetch(`${addresses.microsoftTranslateOrigin}/translate?${query}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${await getMicrosoftAuth()}` },
      body: JSON.stringify(texts.map(Text => ({ Text }))),
      signal: AbortSignal.timeout(TIME_LIMIT_MS),
    })
    // A failed status is read as an empty list, which parses, so the token outlives a status 500.
    // Only 401, 403 or JSON of the wrong shape drop it.
    const answer = AnswerSchema.safeParse(response.ok ? await response.json() : [])
    if (!answer.success || response.status === 401 || response.status === 403) auth = undefined
    return answer.data?.map(({ translations }) => translations[0]?.text) ?? []
  } catch {
    return []
  }
}

/** Shared by all who ask while it is fetched, and until a minute before it expires. */
let auth: { token: Promise<string>; expiresAt: number } | undefined

function getMicrosoftAuth(): Promise<string> {
  if (auth && auth.expiresAt > Date.now()) return auth.token
  // The expiry is unknown until the token is here; infinity lets callers in the meantime share
  // this promise.
  const fetched = { token: fetchMicrosoftAuth(), expiresAt: Number.POSITIVE_INFINITY }
  auth = fetched
  fetched.token.then(
    token => {
      // An exp of 1000 seconds gives 1,000,000 less 60,000, so 940,000.
      fetched.expiresAt = parseMicrosoftTokenExp(token) - MINUTE
    },
    () => {
      // A newer entry may have taken the place by now and must stay.
      if (auth === fetched) auth = undefined
    },
  )
  return fetched.token
}

async function fetchMicrosoftAuth(): Promise<string> {
  const response = await directFetch(`${addresses.microsoftTranslateKeyOrigin}/translate/auth`, {
    signal: AbortSignal.timeout(TIME_LIMIT_MS),
  })
  const token = response.ok ? (await response.text()).trim() : ''
  if (!parseMicrosoftTokenExp(token)) throw new Error('No token')
  return token
}

/** In milliseconds; 0 for what is no token. */
function parseMicrosoftTokenExp(token: string): number {
  try {
    // The payload is the middle part of a JWT, in the URL form of base64, whose two special
    // characters atob does not accept.
    const payload = atob((token.split('.')[1] ?? '').replaceAll('-', '+').replaceAll('_', '/'))
    return z.object({ exp: z.number() }).parse(JSON.parse(payload)).exp * 1000
  } catch {
    return 0
  }
}
