// The first hour with the program: ready-made scenarios, and what waits in the list of chats.
import { expect, test } from 'vitest'
import { NEW_USER_SCENARIOS } from '../../src/renderer/content/scenarios/scenarios'
import { LOGIN_CODE, startHostedService } from '../services/hosted-service'
import { ChatPage } from './chat-page'
import { startProgram } from './program'

test('each card begins a chat at work whose model goes by the scenario, until there has been an answer', async () => {
  const service = await startHostedService()
  const program = await startProgram({ env: service.env })
  const { page } = program
  const chat = new ChatPage(page)
  const card = (name: string) => page.getByRole('button', { name: `${name}: ` })
  try {
    await page.evaluate(() => location.assign('#/?settings=parlane-ai'))
    await page.getByTestId('account-login').click()
    await page.getByTestId('account-email').fill('ann@example.com')
    await page.getByTestId('account-email').press('Enter')
    await page.getByTestId('account-code').fill(LOGIN_CODE)
    await page.getByTestId('account-address').waitFor()
    await page.getByTestId('settings-close').click()

    for (const { id, titleKey, english } of NEW_USER_SCENARIOS) {
      await card(titleKey).dblclick()
      await chat.see(messages => messages.at(-1)?.role === 'assistant' && !messages.at(-1)?.generating)
      const told = service.requests.find(({ body }) => JSON.stringify(body).includes(`onboarding-scenario:${id} `))
      expect(told?.asked?.messages.at(-1)?.text).toContain(english.firstUserMessage)
      expect(JSON.stringify(told?.body)).toContain(english.systemPrompt.slice(0, 100))
      await page.getByRole('heading', { name: english.sessionTitle }).waitFor()
      await chat.goHome()
      await page.getByText('What can I help you with today?').waitFor()
      await page.evaluate(() => localStorage.setItem('parlane:first-successful-chat:v1', '0'))
      await page.reload()
    }
    await expect.poll(() => page.getByTestId('session-item').count()).toBe(NEW_USER_SCENARIOS.length)
  } finally {
    await program.stop()
    await service.close()
  }
})
