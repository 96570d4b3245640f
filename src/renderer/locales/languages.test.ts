/*
 * Checks which interface language a system locale leads to. The language code alone decides,
 * except in Chinese, where the next part names the script or region and an unlisted one, as in
 * "zh-SG", gives English.
 */
import { expect, test } from 'vitest'
import { parseLocale } from './languages'

test.each([
  ['zh', 'zh-Hans'],
  ['zh_CN', 'zh-Hans'],
  ['zh-Hans-SG', 'zh-Hans'],
  ['zh-TW', 'zh-Hant'],
  ['zh-Hant-HK', 'zh-Hant'],
  ['zh-SG', 'en'],
  ['pt-BR', 'pt-PT'],
  ['nb-NO', 'nb-NO'],
  ['it', 'it-IT'],
  ['en-GB', 'en'],
  ['no', 'en'],
  ['', 'en'],
  // Languages whose codes merely begin like one of ours.
  ['kok-IN', 'en'],
  ['arn-CL', 'en'],
])('the locale "%s" gives %s', (locale, language) => expect(parseLocale(locale)).toBe(language))
