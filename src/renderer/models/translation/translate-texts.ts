// Translates what no catalogue holds: reports of services, names and descriptions of skills.
import { uniq } from 'es-toolkit'
import { findTranslation } from '../../locales/translate'
import { translateWithGoogle } from './ask-google'
import { translateWithMicrosoft } from './ask-microsoft'
import { hasWords, hideValues } from './hide-values'
import { TranslationCache } from './translation-cache'

/** Never fails. A text without an answer has none at its place, or none at all where the list ends early. */
export type AskForTranslations = (
  texts: readonly string[],
  target: string,
  source: string,
) => Promise<readonly (string | undefined)[]>

interface TranslationOptions {
  sourceLang?: string
  provider?: 'microsoft' | 'google'
  /** Stay here wherever they occur in the texts. */
  kept?: readonly string[]
}

let cache: TranslationCache | undefined

/** In the same order; a text that nobody translates stays as it is. Only plain words of it leave this machine. */
export async function translateTexts(
  texts: readonly string[],
  targetLang: string,
  { sourceLang = 'auto', provider = 'microsoft', kept }: TranslationOptions = {},
): Promise<string[]> {
  cache ??= new TranslationCache()
  const found = new Map<string, string>()
  const asked = texts.map(text => ({ text, own: findTranslation(text), ...hideValues(text, kept) }))
  for (const { sent } of asked) {
    const known = cache.get(sent, targetLang)
    if (known) found.set(sent, known)
  }
  const open = asked.filter(({ own, sent }) => own === undefined && hasWords(sent) && !found.has(sent))
  const fresh = new Map<string, string>()
  const services = [translateWithMicrosoft, translateWithGoogle]
  for (const ask of provider === 'google' ? services.toReversed() : services) {
    const missing = open.filter(({ sent }) => !fresh.has(sent))
    const batch = uniq(missing.map(({ sent }) => sent))
    if (batch.length === 0) break
    const answers = await ask(batch, targetLang, sourceLang)
    for (const { sent, putBack } of missing) {
      const answer = answers[batch.indexOf(sent)]
      if (answer && !isInvalidTranslatedText(answer) && putBack(answer) !== undefined) fresh.set(sent, answer)
    }
  }
  cache.add(fresh, targetLang)
  return asked.map(({ text, own, sent, putBack }) => {
    const translation = fresh.get(sent) ?? found.get(sent)
    return own ?? (translation && putBack(translation)) ?? text
  })
}

/** A service may answer with its own complaint in the place of a translation. */
const isInvalidTranslatedText = (text: string) => !text.trim() || /no query specified|example request/i.test(text)
