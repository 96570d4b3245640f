/*
 * Tests the shared translation instance with the real catalogues: changing the language, finding a
 * text by its English key, filling in values and choosing plural forms. The tests use one
 * instance, so a language loaded by one is still loaded in the next.
 */
import { expect, test } from 'vitest'
import countedTexts from './counted-texts.json'
import en from './en.json'
import { translationInstance } from './i18n'
import ownTexts from './own-texts.json'

// Nothing is awaited on purpose: the texts must be there when changeLanguage returns. This has to
// be the first use of zh-Hans in the file, or its catalogue would already be loaded.
test('a language is there at once when it is first chosen', () => {
  void translationInstance.changeLanguage('en')
  expect(translationInstance.t('Settings')).toBe('Settings')
  void translationInstance.changeLanguage('zh-Hans')
  expect(translationInstance.t('Settings')).toBe('设置')
})

// "la" has no catalogue and falls back to English. In Arabic the path begins with a sign and is
// wrapped in invisible characters, while "MinerU" is not. A value that looks like a key, a
// placeholder or markup comes out unchanged.
test.each([
  ['de', 'Close', {}, 'schließen'],
  ['la', '2. Run command: wsl --install', {}, '2. Run command: wsl --install'],
  ['ar', 'File saved to {{uri}}', { uri: '/home/me/a.txt' }, 'حُفظ الملف في \u2068/home/me/a.txt\u2069'],
  ['ar', 'Parser: {{parser}}', { parser: 'MinerU' }, 'المحلل: MinerU'],
  ['de', 'File saved to {{uri}}', { uri: '/home/me/a.txt' }, 'Datei gespeichert unter /home/me/a.txt'],
  ['en', '{{count}} file(s) failed to parse', { count: 1 }, '1 file(s) failed to parse'],
  ['fr', '{{label}}: {{value}}', { label: 'Nom', value: '$t(Close) {{label}} $&' }, 'Nom : $t(Close) {{label}} $&'],
  ['en', '+{{count}} more lines', { count: 1 }, '+1 more line'],
  ['en', '+{{count}} more lines', { count: 21 }, '+21 more lines'],
  ['en', 'About {{name}}', { name: '<b> & "c"' }, 'About <b> & "c"'],
  ['zh-Hans', 'Unable to verify the code right now. Please try again.', {}, '当前无法验证验证码，请稍后重试。'],
])('in %s, "%s" is found whole', async (language, key, values, text) => {
  await translationInstance.changeLanguage(language)
  expect(translationInstance.t(key, values)).toBe(text)
})

test.each(Object.entries(countedTexts))(
  'in %s, each form of a text belongs to a number and to a text',
  (language, texts) => {
    const { pluralCategories } = new Intl.PluralRules(language).resolvedOptions()
    expect(Object.keys(texts).filter(key => !(key in en || key in ownTexts))).toEqual([])
    const forms = Object.values(texts).flatMap(Object.keys)
    // A form that the language does not use would never be chosen, such as "few" in English, which
    // knows only "one" and "other".
    expect(forms.filter(form => !pluralCategories.some(known => known === form))).toEqual([])
  },
)
