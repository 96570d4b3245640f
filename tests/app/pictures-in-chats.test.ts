// Somebody asks a model for pictures, in the real window: it costs them one approval and one order.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { drawPicture } from '../services/draw-picture'
import { type HostedService, startHostedService } from '../services/hosted-service'
import { type ModelService, startModelService } from '../services/model-service'
import type { AskedFor } from '../services/wire-formats/wire-format'
import { ChatPage } from './chat-page'
import { startOnDesktop } from './desktop-program'
import { startProgram } from './program'

let models: ModelService
let hosted: HostedService
beforeAll(async () => {
  models = await startModelService()
  hosted = await startHostedService()
})
afterAll(async () => {
  await models.close()
  await hosted.close()
})

test('pictures are approved once and seen below the reply, also after the program was killed in the middle', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'parlane-pictures-'))
  onTestFinished(() => rmSync(userData, { recursive: true, force: true, maxRetries: 5 }))
  const settings = { serviceKey: hosted.serviceKey }
  writeFileSync(join(userData, 'config.json'), JSON.stringify({ configVersion: 15, settings }))
  const start = async () => {
    const program = await startProgram({ userData, env: { ...hosted.env, PARLANE_ORVENNA_ORIGIN: models.origin } })
    return { program, page: program.page, chat: new ChatPage(program.page) }
  }
  const ask = { argv: ['image', 'generate', '--prompt', 'A kite', '--count', '2'] }
  models.script([{ toolCall: 'parlane_cli', input: ask }])
  models.script('I have asked for it.')
  hosted.pictures.pace = 5000

  const first = await start()
  await first.chat.send('Paint me two kites')
  await first.page.getByTestId('tool-call-action-bar').getByText('A kite').waitFor()
  expect(hosted.pictures.ordered).toHaveLength(0)
  await first.page.waitForTimeout(350) // Whoever presses sooner can't have read it, and is not heard.
  await first.page.getByTestId('tool-call-approve').click()
  const pictures = first.page.getByRole('group', { name: 'Artifacts' }).getByRole('img')
  await first.chat.see(messages => messages.at(-1)?.text.includes('I have asked for it.') ?? false)
  await pictures.first().waitFor({ timeout: 15_000 })
  const address = await first.chat.getAddress()
  await first.program.kill()

  const second = await start()
  onTestFinished(() => second.program.stop())
  await second.chat.open(address)
  models.script('There they are!')
  await second.page.getByRole('button', { name: 'Resume Generation' }).click()
  await second.page.getByText('There they are!').waitFor({ timeout: 15_000 })
  expect(await second.page.getByRole('group', { name: 'Artifacts' }).getByRole('img').count()).toBe(2)
  expect(hosted.pictures.ordered).toHaveLength(1)

  // While it waits to be called back, the model can't ask how far the pictures are.
  const offered = models.requests.flatMap(({ asked }) =>
    asked?.toolNames.length ? asked.toolNames.includes('parlane_cli') : [],
  )
  expect(offered).toEqual([true, false, true])
})

test('a closed window waits for the picture of people’s own model, and for what is said of it', async () => {
  const access = { apiKey: 'k', apiHost: models.origin }
  const env = { ...hosted.env, PARLANE_ORVENNA_ORIGIN: models.origin }
  const program = await startOnDesktop({ withPanel: true, env, settings: { providers: { gemini: access } } })
  const page = await program.joinPage()
  const chat = new ChatPage(page)
  let finish = () => {}
  const isPainted = new Promise<void>(resolve => {
    finish = resolve
  })
  models.script(
    [{ pause: isPainted }, { picture: drawPicture('A boat') }],
    ({ messages }) => messages.at(-1)?.text === 'A boat',
  )
  const hears = (text: string) => (asked: AskedFor) =>
    asked.toolNames.length > 0 && asked.messages.at(-1)?.text.includes(text) === true
  models.script([{ toolCall: 'parlane_cli', input: { argv: ['image', 'generate', 'A boat'] } }], hears('Paint a boat'))
  models.script('I have asked for it.', hears('"accepted":true'))
  models.script('There it is!', hears('[Automated'))
  await chat.send('Paint a boat')
  await page.getByTestId('tool-call-action-bar').getByText('charges from Gemini').waitFor()
  await page.waitForTimeout(350)
  await page.getByTestId('tool-call-approve').click()
  await chat.see(messages => messages.at(-1)?.text.includes('I have asked for it.') ?? false)
  const address = await chat.getAddress()
  await program.desktop.press('ctrl+w')
  await expect.poll(async () => (await program.desktop.findWindow()) !== null).toBe(false)
  finish()
  await expect.poll(() => page.isClosed(), { timeout: 15_000 }).toBe(true)

  await program.startAgain().ended
  await expect.poll(program.pagesSeen, { timeout: 15_000 }).toBe(2)
  const next = new ChatPage(await program.joinPage())
  await next.open(address)
  await next.see(messages => messages.at(-1)?.text === 'There it is!')
})
