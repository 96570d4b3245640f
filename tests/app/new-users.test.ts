// The first hour with the program: the chats that wait in its list, and ready-made scenarios.
import { expect, test } from 'vitest'
import { NEW_USER_SCENARIOS } from '../../src/renderer/content/scenarios/scenarios'
import { LOGIN_CODE, startHostedService } from '../services/hosted-service'
import { startModelService } from '../services/model-service'
import { ChatPage } from './chat-page'
import { startProgram } from './program'

test('a new profile holds chats that answer, draw and play', async () => {
  const service = await startModelService()
  const program = await startProgram({ firstStart: true, env: { PARLANE_ORVENNA_ORIGIN: service.origin } })
  const { page } = program
  const open = async (name: string) => {
    await page.getByTestId('session-item').getByText(name).click()
    // Without this wait, the steps that follow could still act on the chat that was open before.
    await page.getByRole('heading', { name }).waitFor()
  }
  try {
    await page.getByRole('button', { name: 'Enter your Orvenna key' }).click()
    await page.getByRole('dialog').getByRole('textbox').fill('or-demo-demo-demo-demo-demo')
    await page.keyboard.press('Enter')
    await page.getByText('Your key is saved.').waitFor()
    await page.keyboard.press('Escape')
    expect(await page.getByTestId('session-item').first().innerText()).toContain('Just chat')
    await open('Just chat')
    const chat = new ChatPage(page)
    await chat.send('Is there life on Mars?')
    // The question and its answer make two, so a count of 3 means that one message stood in the
    // chat already. The length also keeps the question itself, which holds the same text, from
    // passing for the answer.
    await chat.see(
      messages => messages.at(-1)?.text.includes('Is there life on Mars?') === true && messages.length === 3,
    )

    await page.setViewportSize({ width: 1000, height: 3000 }) // Diagrams are drawn where people see them.
    await open('Diagram Helper')
    await expect.poll(() => page.locator('figure.diagram').count()).toBe(3)
    const picture = page.locator('img.avatar-picture').first()
    // An image that failed to load has a natural width of 0, though its element is there.
    expect(await picture.evaluate(image => (image as HTMLImageElement).naturalWidth)).toBeGreaterThan(0)
    await page.setViewportSize({ width: 1000, height: 800 })

    await open('Snake Game')
    await page.getByRole('button', { name: 'Preview' }).last().click()
    // The game runs in a frame within a frame, so the locator has to go through both.
    const game = page.getByRole('dialog').frameLocator('iframe').frameLocator('iframe')
    await game.getByRole('button', { name: 'Start' }).click()
    await game.getByText('That was the end').waitFor() // It ran into the wall.
  } finally {
    await program.stop()
    await service.close()
  }
})

test('each card begins a chat at work whose model goes by the scenario, until there has been an answer', async () => {
  const service = await startHostedService()
  const program = await startProgram({ firstStart: true, env: service.env })
  const { page } = program
  const chat = new ChatPage(page)
  // A name given as a string matches any part of the button's name; the colon and the space keep
  // out buttons that bear the bare title.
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
      // A double click must still make a single chat; the count after the loop would show a second
      // one.
      await card(titleKey).dblclick()
      await chat.see(messages => messages.at(-1)?.role === 'assistant' && !messages.at(-1)?.generating)
      // The space after the id ends it, so an id that is the beginning of a longer one does not
      // match that one's request.
      const told = service.requests.find(({ body }) => JSON.stringify(body).includes(`onboarding-scenario:${id} `))
      expect(told?.asked?.messages.at(-1)?.text).toContain(english.firstUserMessage)
      // The body is compared as JSON, where quotes and line breaks are escaped, so the first 100
      // characters of a prompt must have none of them.
      expect(JSON.stringify(told?.body)).toContain(english.systemPrompt.slice(0, 100))
      await page.getByRole('heading', { name: english.sessionTitle }).waitFor()
      await chat.goHome()
      await page.getByText('What can I help you with today?').waitFor()
      // The answer above counts as the first successful chat, after which the cards are no longer
      // offered. The mark is set back before the reload, so that the page starts with it and shows
      // the next card.
      await page.evaluate(() => localStorage.setItem('parlane:first-successful-chat:v1', '0'))
      await page.reload()
    }
    const own = page.getByTestId('session-item').filter({ hasText: 'Scenario Demo' })
    // One chat for each card: with four scenarios, for example, a fifth chat would mean that a
    // double click had begun two.
    await expect.poll(() => own.count()).toBe(NEW_USER_SCENARIOS.length)

    await page.getByTestId('session-item').getByText('Just chat').click()
    await page.getByRole('heading', { name: 'Just chat' }).waitFor()
    await chat.send('Is there life on Mars?')
    await chat.see(
      messages => messages.at(-1)?.text.includes('Is there life on Mars?') === true && messages.length === 3,
    )
  } finally {
    await program.stop()
    await service.close()
  }
})
