// Somebody asks a model for pictures, in the real window: it costs them one approval and one order.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { type HostedService, startHostedService } from '../services/hosted-service'
import { type ModelService, startModelService } from '../services/model-service'
import { ChatPage } from './chat-page'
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
  const pictures = first.page.getByRole('region', { name: 'Artifacts' }).getByRole('img')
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
  expect(await second.page.getByRole('region', { name: 'Artifacts' }).getByRole('img').count()).toBe(2)
  expect(hosted.pictures.ordered).toHaveLength(1)

  // While it waits to be called back, the model can't ask how far the pictures are.
  const offered = models.requests.flatMap(({ asked }) =>
    asked?.toolNames.length ? asked.toolNames.includes('parlane_cli') : [],
  )
  expect(offered).toEqual([true, false, true])
})
