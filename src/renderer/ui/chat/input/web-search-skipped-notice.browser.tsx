/*
 * Follows the notice through the life of one chat in a test application: it appears, goes and
 * comes back as messages and settings change, and is closed by hand at the end. The order matters,
 * since the checks build on the state that earlier ones left behind.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import type { Message } from '../../../../shared/session/message'
import { createTestApplication } from '../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { WebSearchSkippedNotice } from './web-search-skipped-notice'

const search = (errorCode: number): Message => ({
  id: `search-${errorCode}`,
  role: 'assistant',
  contentParts: [
    { type: 'tool-call', toolCallId: 'call', toolName: 'web_search', state: 'error', args: {}, result: { errorCode } },
  ],
})
const question: Message = { id: 'question', role: 'user', contentParts: [{ type: 'text', text: 'And now?' }] }
/**
 * Has the role of an assistant but is marked as a summary, so it must not count as the chat going
 * on.
 */
const summary: Message = { ...question, id: 'summary', role: 'assistant', isSummary: true }

test('people read that the web was not searched once the chat has gone on without, until they can search or know', async () => {
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
  const { settings } = rendererApplication
  settings.updateSettings(({ extension }) => ({ extension: { ...extension, webSearch: { provider: 'build-in' } } }))
  const { id } = await rendererApplication.sessions.createSession({ name: 'Chat', messages: [] })
  showOnPage(<WebSearchSkippedNotice sessionId={id} />)
  const notice = page.getByRole('status')
  const hold = (...messages: Message[]) => rendererApplication.sessions.updateMessages(id, messages)
  await hold(search(20024), question)
  await expect.element(notice).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])
  // Neither pair may show the notice: behind a summary the failed search is still the latest
  // message that counts, and the other error code is not the one looked for. Going back to the
  // first pair in between makes each case remove a visible notice.
  for (const messages of [
    [search(20024), summary],
    [search(20023), question],
  ]) {
    await hold(...messages)
    await expect.element(notice).not.toBeInTheDocument()
    await hold(search(20024), question)
    await expect.element(notice).toBeVisible()
  }

  settings.updateSettings({ serviceKey: 'key' })
  await expect.element(notice).not.toBeInTheDocument()
  // Taking the key away brings the notice back: a key hides it without dismissing it.
  settings.updateSettings({ serviceKey: undefined })
  await expect.element(notice).toBeVisible()
  await page.getByRole('button', { name: 'Close' }).click()
  await expect.element(notice).not.toBeInTheDocument()
})
