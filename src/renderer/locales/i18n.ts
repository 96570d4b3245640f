import { type BackendModule, createInstance } from 'i18next'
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

/** Its language comes from the settings: it looks for none itself and remembers none. */
export const translationInstance = createInstance()

translationInstance
  .use(initReactI18next)
  .use(shippedTexts)
  .init({
    initAsync: false,
    lng: 'en',
    fallbackLng: 'en',
    load: 'currentOnly',
    resources: { en: { translation: { ...english, ...listForms('en') } } },
    partialBundledLanguages: true,
    interpolation: { escapeValue: false },
    // Keys are whole English sentences: no character in one has a meaning.
    keySeparator: false,
    nsSeparator: false,
    pluralSeparator: FORM,
    contextSeparator: '\u0001',
    react: { useSuspense: false, transKeepBasicHtmlNodesFor: [] },
  })
