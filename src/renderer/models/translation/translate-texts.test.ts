/*
 * Runs translateTexts against a local service that plays both Microsoft and Google and records
 * what it is asked. Loading the modules anew stands for a restart, while the map behind
 * localStorage lives on until the next test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startTranslationService, type TranslationService } from '../../../../tests/services/translation-service'

vi.mock('../request/direct-fetch', () => ({ directFetch: fetch }))

let service: TranslationService
const stored = new Map<string, string>()

/** As after a start of the program. */
async function loadTranslator() {
  // Drops the cache and the token held in modules. The i18n module has to be imported after this,
  // so that the translator shares the instance whose language is set here.
  vi.resetModules()
  const { translationInstance } = await import('../../locales/i18n')
  await translationInstance.changeLanguage('nb-NO')
  return (await import('./translate-texts')).translateTexts
}

beforeEach(async () => {
  service = await startTranslationService()
  for (const [name, value] of Object.entries(service.env)) vi.stubEnv(name, value)
  stored.clear()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  })
})
afterEach(async () => {
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
  await service.close()
})

const asked = (name: string) => service.texts.filter(({ service }) => service === name).map(({ text }) => text)

test('what one service leaves out the other translates, and no text is asked for twice, also after a restart', async () => {
  let translateTexts = await loadTranslator()
  // "tides" is left out until Google has been asked for something, so Microsoft skips it and
  // Google answers.
  service.leavesOut = text => text === 'gone' || (text === 'tides' && asked('google').length === 0)
  const texts = ['knots', 'Settings', 'tides', 'gone', 'knots']
  const expected = ['[nb] knots', 'Innstillinger', '[no] tides', 'gone', '[nb] knots']
  expect(await translateTexts(texts, 'nb-NO')).toEqual(expected)
  // "Settings" is missing because the program's own catalogue has it, and the second "knots"
  // because a batch holds each text once.
  expect(asked('microsoft')).toEqual(['knots', 'tides', 'gone'])
  expect(asked('google')).toEqual(['tides', 'gone'])

  translateTexts = await loadTranslator()
  service.texts.length = 0
  expect(await translateTexts(texts, 'nb-NO')).toEqual(expected)
  // Nobody translated "gone", so nothing was stored for it and it is asked for again.
  expect(asked('microsoft')).toEqual(['gone'])
})

test.each(['refuse', 'nonsense'] as const)('texts stay as they are where both services %s', async does => {
  const translateTexts = await loadTranslator()
  service.fault = { does }
  const texts = ['one', 'two', 'three', 'four']
  expect(await translateTexts(texts, 'de')).toEqual(texts)
  // An untranslated text must not be stored as its own translation, or the second attempt below
  // would find it and ask nobody.
  expect(stored.size).toBe(0)
  service.fault = undefined
  expect(await translateTexts(texts, 'de')).toEqual(texts.map(text => `[de] ${text}`))
})

test('the newest 500 translations are kept', async () => {
  const translateTexts = await loadTranslator()
  const texts = Array.from({ length: 600 }, (_, index) => `word ${index}`)
  await translateTexts(texts, 'de')
  service.texts.length = 0
  await translateTexts([...texts.slice(0, 2), ...texts.slice(-500)], 'de')
  // Of the 600, words 0 to 99 have been dropped, so the first two are asked for again, while words
  // 100 to 599 come from the cache.
  expect(asked('microsoft')).toEqual(texts.slice(0, 2))
})
