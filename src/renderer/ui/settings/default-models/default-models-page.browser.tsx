import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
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

test('a sign-in without a key reads pictures, but searches no files', async () => {
  vi.stubGlobal('fetch', async () => new Response('', { status: 503 }))
  const providers = { openai: { activeAuthMode: 'oauth' as const, oauth: { accessToken: 'a' } } }
  setRendererApplication(createTestApplication({ settings: { __version: 6, providers } }))
  await rendererApplication.bootstrap()
  showOnPage(<DefaultModelsPage />)
  await page.getByRole('button', { name: 'Default Embedding Model' }).click()
  await expect.element(page.getByText('No eligible models available')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await page.getByRole('button', { name: 'OCR Model' }).click()
  await expect.element(page.getByRole('dialog').getByText('gpt-4o', { exact: true })).toBeVisible()
})
