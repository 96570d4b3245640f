import { expect, test } from 'vitest'
import { ParlaneAIAPIError } from '../../shared/errors/hosted-service-errors'
import en from './en.json'
import { translationInstance } from './i18n'
import { translate } from './translate'

test('a wrong key or a missing value fails the type check', () => {
  expect(translate('{{count}} selected', { count: 3 })).toBe('3 selected')
  expect(translate('network error tips', { host: 'api.example' })).toContain('connection with api.example.')
  // @ts-expect-error misspelt
  translate('Setings')
  // @ts-expect-error without its value
  translate('{{count}} selected')
  // @ts-expect-error with a value of another name
  translate('network error tips', { count: 1 })
  // @ts-expect-error known beforehand, so it belongs into a catalogue
  translate.any('Stopping...')
})

test('a failure is told word for word', () => {
  const failure = new Error('sh: $t(Close): not found')
  expect(translate.any(failure.message)).toBe('sh: $t(Close): not found')
})

test('a text that was shown before follows the language', async () => {
  const show = () => translate('Unable to verify the code right now. Please try again.')
  const inEnglish = show()
  await translationInstance.changeLanguage('zh-Hans')
  expect(show()).toBe('当前无法验证验证码，请稍后重试。')
  await translationInstance.changeLanguage('en')
  expect(show()).toBe(inEnglish)
})

test('of the texts of the hosted service, only these are shown in English everywhere', () => {
  const details = Object.values(ParlaneAIAPIError.codeNameMap)
  expect(details.filter(detail => !(detail.i18nKey in en)).map(detail => detail.name)).toEqual([
    'model_not_support_image',
    'model_not_support_web_browsing',
    'searxng_base_url_required',
    'querit_api_key_required',
  ])
})
