/*
 * Checks in a browser that the original text is shown in both languages, and the translation only
 * outside zh-Hans.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { createTestApplication } from '../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { showOnPage } from '../theme/test-page'
import { ChineseText } from './chinese-text'

// The number counts the elements with the translation: none for zh-Hans, one for zh-Hant, although
// that is Chinese too.
test.each([
  ['zh-Hans', 0],
  ['zh-Hant', 1],
] as const)('only readers of its script are left without a translation: %s', async (language, count) => {
  setRendererApplication(createTestApplication({ settings: { __version: 6, language } }))
  await rendererApplication.bootstrap()
  showOnPage(<ChineseText translation="儲存金鑰">保存密钥</ChineseText>)
  await expect.element(page.getByText('保存密钥')).toBeVisible()
  expect(page.getByText('儲存金鑰').elements()).toHaveLength(count)
})
