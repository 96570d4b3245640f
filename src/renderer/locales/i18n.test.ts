import { expect, test } from 'vitest'
import { translationInstance } from './i18n'

test.each([
  ['de', 'Close', {}, 'close'],
  ['ar', '2. Run command: wsl --install', {}, '2. Run command: wsl --install'],
  ['en', '{{count}} file(s) failed to parse', { count: 1 }, '1 file(s) failed to parse'],
  ['en', 'About {{name}}', { name: '<b> & "c"' }, 'About <b> & "c"'],
  ['zh-Hans', 'Unable to verify the code right now. Please try again.', {}, '当前无法验证验证码，请稍后重试。'],
])('in %s, "%s" is found whole', async (language, key, values, text) => {
  await translationInstance.changeLanguage(language)
  expect(translationInstance.t(key, values)).toBe(text)
})
