import { memo } from 'react'
import { afterEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { showOnPage } from '../ui/render/theme/test-page'
import { translationInstance } from './i18n'
import { AnyRichText, RichText } from './rich-text'
import { useTranslate } from './translate'

afterEach(async () => {
  await translationInstance.changeLanguage('en')
})

test('the tagged words become the label of their element, and values stay plain text', async () => {
  showOnPage(
    <main>
      <p>
        <RichText
          text="ai provider no implemented paint tips"
          values={{ aiProvider: '<b>Nobody</b> & <0>x</0>' }}
          elements={{ 0: <a href="#settings">.</a> }}
        />
      </p>
      <RichText
        text="Keep only the Top <input /> Conversations in List and Archive the Rest"
        elements={{ input: <input aria-label="How many" /> }}
      />
      <AnyRichText text="Nobody knows <Link>this</Link> text" elements={{ Link: <a href="#nowhere">.</a> }} />
    </main>,
  )
  await expect.element(page.getByRole('link', { name: 'go to settings' })).toHaveAttribute('href', '#settings')
  await expect.element(page.getByText(/model provider\(<b>Nobody<\/b> & <0>x<\/0>\)/)).toBeVisible()
  await expect.element(page.getByRole('textbox', { name: 'How many' })).toBeVisible()
  await expect.element(page.getByRole('link', { name: 'this' })).toBeVisible()
})

const HINT = 'You can also adjust Max Output Tokens in <settings>Conversation Settings</settings>.'

const Title = memo(() => {
  const t = useTranslate()
  return <h1>{t('Settings')}</h1>
})

const Hint = memo(() => <RichText text={HINT} elements={{ settings: <button type="button" /> }} />)

test('what is on the screen follows the language, memoised parts too', async () => {
  translationInstance.addResourceBundle('de', 'translation', {
    Settings: 'Einstellungen',
    [HINT]: 'Auch in den <settings>Einstellungen der Unterhaltung</settings>.',
  })
  showOnPage(
    <main>
      <Title />
      <Hint />
    </main>,
  )
  await expect.element(page.getByRole('heading', { name: 'Settings', exact: true })).toBeVisible()
  await translationInstance.changeLanguage('de')
  await expect.element(page.getByRole('heading', { name: 'Einstellungen', exact: true })).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Einstellungen der Unterhaltung' })).toBeVisible()
})
