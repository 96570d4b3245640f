import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { createTestApplication } from '../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { showOnPage } from '../../render/theme/test-page'
import { DefaultModelsPage } from './default-models-page'

test('each task gets its model, also one of a provider that offers no chats, and "Auto" takes it back', async () => {
  vi.stubGlobal('fetch', async () => new Response('', { status: 503 }))
  const providers = { openai: { apiKey: 'k' } }
  setRendererApplication(createTestApplication({ settings: { __version: 6, providers } }))
  await rendererApplication.bootstrap()
  await page.viewport(1000, 800)
  showOnPage(<DefaultModelsPage />)
  const read = () => rendererApplication.settings.getSettings()
  const choose = async (label: string, option: string) => {
    await page.getByRole('button', { name: label }).click()
    await page.getByRole('dialog').getByText(option, { exact: true }).click()
  }
  await choose('Default Embedding Model: None', 'text-embedding-3-small')
  expect(read().defaultEmbeddingModel).toEqual({ provider: 'openai', model: 'text-embedding-3-small' })
  await expect.element(page.getByText('OpenAI/text-embedding-3-small')).toBeVisible()

  await page.getByRole('button', { name: 'Default Chat Model: ORVENNA/GPT-6 Luna' }).click()
  await expect.element(page.getByText('GPT-6 Astra')).toBeVisible()
  await expect.element(page.getByText('gpt-4o')).not.toBeInTheDocument() // whose provider is not offered
  await page.getByText('Auto (Use Last Used)').click()
  expect(read().defaultChatModel).toBeUndefined()
  await expect.element(page.getByRole('button', { name: 'Default Chat Model: Auto (Use Last Used)' })).toBeVisible()
})
