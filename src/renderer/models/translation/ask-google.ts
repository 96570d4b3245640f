import { z } from 'zod'
import { addresses } from '../../../shared/addresses'
import { directFetch } from '../request/direct-fetch'
import type { AskForTranslations } from './translate-texts'

const TIME_LIMIT_MS = 5000
/** One after the other, so a service that is away would cost a time limit for each text. */
const MOST_FAILURES_IN_A_ROW = 2

const CODES: Readonly<Record<string, string>> = {
  'zh-Hans': 'zh-CN',
  'zh-Hant': 'zh-TW',
  'nb-NO': 'no',
  'pt-PT': 'pt',
  'it-IT': 'it',
}

export const translateWithGoogle: AskForTranslations = async (texts, target, source) => {
  const answers: (string | undefined)[] = []
  let failures = 0
  for (const text of texts) {
    if (failures === MOST_FAILURES_IN_A_ROW) break
    const answer = await translateOneWithGoogle(text, target, source).catch(() => undefined)
    failures = answer ? 0 : failures + 1
    answers.push(answer)
  }
  return answers
}

/** First of the answer stands a list of sentences, each with its translation first. */
const AnswerSchema = z.tuple([z.array(z.tuple([z.unknown()], z.unknown()))], z.unknown())

async function translateOneWithGoogle(text: string, target: string, source: string): Promise<string> {
  const query = new URLSearchParams({ client: 'gtx', sl: source, tl: CODES[target] ?? target, dt: 't', q: text })
  const response = await directFetch(`${addresses.googleTranslateOrigin}/translate_a/single?${query}`, {
    signal: AbortSignal.timeout(TIME_LIMIT_MS),
  })
  if (!response.ok) throw new Error(`Status ${response.status}`)
  const [sentences] = AnswerSchema.parse(await response.json())
  return sentences.map(([sentence]) => (typeof sentence === 'string' ? sentence : '')).join('')
}
