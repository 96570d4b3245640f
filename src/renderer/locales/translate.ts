/**
 * Texts in the language of the interface.
 *
 * Screens call the hook, so that they are drawn again when the language changes:
 *   const t = useTranslate()
 *   t('Settings')
 *   t('{{count}} selected', { count })
 * `counted-texts.json` has the forms that a text takes with "1" and, in other languages, with other numbers.
 *   t.any(error.message)
 * Code outside of components calls `translate` at the moment the text is needed. Texts with links or buttons inside:
 * `rich-text.tsx`.
 */
import { useSyncExternalStore } from 'react'
import { translationInstance } from './i18n'
import type { TextKey, TextValues, ValuesOf } from './text-keys'

export interface Translate {
  <Key extends TextKey>(key: Key, ...values: ValuesOf<Key>): string
  /**
   * For what only the running program knows: messages of errors and services. A text without a translation stays. A text
   * that is written in the code has a type of its own and is refused: it belongs into a catalogue, and then `t('…')`.
   */
  any<Text extends string>(text: string extends Text ? Text : never, values?: TextValues): string
}

/** Looking a text up takes longer than drawing it, and a chat repeats the same few: each is looked up once a language. */
const plainTexts = new Map<TextKey, string>()

export const translate = createTranslate()

export function useTranslate(): Translate {
  return useSyncExternalStore(subscribe, getCurrent, getCurrent)
}

/** What the language's own catalogue has for a text: English stands in for nothing here. */
export function findTranslation(text: string): string | undefined {
  const own = { fallbackLng: [] }
  return translationInstance.exists(text, own)
    ? translationInstance.t(text, { ...own, skipInterpolation: true })
    : undefined
}

/** A new function for each language, so that memoised components notice. */
let current = createTranslate()
translationInstance.on('languageChanged', () => {
  plainTexts.clear()
  current = createTranslate()
})

const getCurrent = () => current

function subscribe(changed: () => void): () => void {
  translationInstance.on('languageChanged', changed)
  return () => translationInstance.off('languageChanged', changed)
}

function createTranslate(): Translate {
  // Without values nothing is replaced: a failure may quote a "$t(x)" of its own.
  const any = (text: string, values?: TextValues): string =>
    translationInstance.t(text, values ? { ...values } : { skipInterpolation: true })
  const plain = (key: TextKey): string => {
    const text = plainTexts.get(key) ?? any(key)
    plainTexts.set(key, text)
    return text
  }
  return Object.assign((key: TextKey, values?: TextValues) => (values ? any(key, values) : plain(key)), { any })
}
