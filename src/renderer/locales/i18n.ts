import { createInstance, type Resource } from 'i18next'
import { initReactI18next } from 'react-i18next'
import { authErrorOverrides } from '../../shared/errors/hosted-service-errors'
import type { Language } from '../../shared/settings/languages'
import countedTexts from './counted-texts.json'
import en from './en.json'
import ownTexts from './own-texts.json'

type Texts = Readonly<Record<string, string>>

/** English text → text of the language. What a language lacks is shown in English. */
const catalogues: Record<Language, Texts> = {
  'zh-Hans': authErrorOverrides['zh-Hans'],
  'zh-Hant': authErrorOverrides['zh-Hant'],
  en: { ...en, ...ownTexts, ...authErrorOverrides.en },
  ja: {},
  ko: {},
  ru: {},
  de: {},
  fr: {},
  'pt-PT': {},
  es: {},
  ar: {},
  'it-IT': {},
  sv: {},
  'nb-NO': {},
  tr: {},
}

/** No text holds this character. It stands between a text and the name of its form. */
const FORM = '\u0000'

/**
 * The forms that a text takes with certain numbers, where one text does not fit all. `Intl.PluralRules` names them: "one"
 * in English, "one", "few" and "many" in Russian. All other numbers have the text of the catalogue.
 */
function listForms(language: string): Texts {
  const counted: Partial<Record<string, Record<string, Texts>>> = countedTexts
  const forms = Object.entries(counted[language] ?? {}).flatMap(([key, texts]) =>
    Object.entries(texts).map(([form, text]) => [key + FORM + form, text]),
  )
  return Object.fromEntries(forms)
}

/** Its language comes from the settings: it looks for none itself and remembers none. */
export const translationInstance = createInstance()

translationInstance.use(initReactI18next).init({
  initAsync: false,
  lng: 'en',
  fallbackLng: 'en',
  load: 'currentOnly',
  resources: Object.fromEntries(
    Object.entries(catalogues).map(([language, texts]) => [
      language,
      { translation: { ...texts, ...listForms(language) } },
    ]),
  ) satisfies Resource,
  interpolation: { escapeValue: false },
  // Keys are whole English sentences: no character in one has a meaning.
  keySeparator: false,
  nsSeparator: false,
  pluralSeparator: FORM,
  contextSeparator: '\u0001',
  react: { useSuspense: false, transKeepBasicHtmlNodesFor: [] },
})
