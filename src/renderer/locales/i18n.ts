import { createInstance, type Resource } from 'i18next'
import { initReactI18next } from 'react-i18next'
import { authErrorOverrides } from '../../shared/errors/hosted-service-errors'
import type { Language } from '../../shared/settings/languages'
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

/** Its language comes from the settings: it looks for none itself and remembers none. */
export const translationInstance = createInstance()

translationInstance.use(initReactI18next).init({
  initAsync: false,
  lng: 'en',
  fallbackLng: 'en',
  load: 'currentOnly',
  resources: Object.fromEntries(
    Object.entries(catalogues).map(([language, translation]) => [language, { translation }]),
  ) satisfies Resource,
  interpolation: { escapeValue: false },
  // Keys are whole English sentences: no character in one has a meaning.
  keySeparator: false,
  nsSeparator: false,
  pluralSeparator: '\u0000',
  contextSeparator: '\u0001',
  react: { useSuspense: false, transKeepBasicHtmlNodesFor: [] },
})
