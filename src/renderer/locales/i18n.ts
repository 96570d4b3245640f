import { type BackendModule, createInstance, type FormatterModule } from 'i18next'
import { initReactI18next } from 'react-i18next'
import { authErrorOverrides } from '../../shared/errors/hosted-service-errors'
import { catalogues } from './catalogues'
import countedTexts from './counted-texts.json'
import en from './en.json'
import ownTexts from './own-texts.json'

type Texts = Readonly<Record<string, string>>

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

const english: Texts = { ...en, ...ownTexts, ...authErrorOverrides.en }

/** English text → text of the language. What a language lacks is shown in English. */
function readTexts(language: string): Texts {
  const texts: Texts = JSON.parse(catalogues[language] ?? '{}')
  const overrides: Partial<Record<string, Texts>> = authErrorOverrides
  return { ...texts, ...overrides[language], ...listForms(language) }
}

/** Asked when a language is first chosen. It answers at once, so the screen is never drawn between two languages. */
const shippedTexts: BackendModule = { type: 'backend', callbackApi: false, init: () => {}, read: readTexts }

const SIGN_AT_AN_END = /^[^\p{L}\p{N}]|[^\p{L}\p{N}]$/u

/**
 * In a line that runs from right to left, a sign at the end of a value changes sides: "/home/me/a.txt" reads
 * "home/me/a.txt/". Two characters that nobody sees hold such a value together.
 */
const shownValues: FormatterModule = {
  type: 'formatter',
  init: () => {},
  add: () => {},
  addCached: () => {},
  format: (value, _, language) =>
    language === 'ar' && typeof value === 'string' && SIGN_AT_AN_END.test(value) ? `\u2068${value}\u2069` : value,
}

/** Its language comes from the settings: it looks for none itself and remembers none. */
export const translationInstance = createInstance()

translationInstance
  .use(initReactI18next)
  .use(shippedTexts)
  .use(shownValues)
  .init({
    initAsync: false,
    lng: 'en',
    fallbackLng: 'en',
    load: 'currentOnly',
    resources: { en: { translation: { ...english, ...listForms('en') } } },
    partialBundledLanguages: true,
    interpolation: { escapeValue: false, alwaysFormat: true },
    // Keys are whole English sentences: no character in one has a meaning.
    keySeparator: false,
    nsSeparator: false,
    pluralSeparator: FORM,
    contextSeparator: '\u0001',
    react: { useSuspense: false, transKeepBasicHtmlNodesFor: [] },
  })
