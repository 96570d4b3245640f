// Pictures that people pay for: what they have chosen reaches the model, and neither a closed window nor a killed program
// costs them one.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { drawPicture } from '../services/draw-picture'
import { type HostedService, startHostedService } from '../services/hosted-service'
import { type ModelService, startModelService } from '../services/model-service'
import { chooseFiles } from './attach-files'
import { startOnDesktop } from './desktop-program'
import { startProgram } from './program'

let own: ModelService
let hosted: HostedService
beforeAll(async () => {
  own = await startModelService()
  hosted = await startHostedService()
})
afterAll(async () => {
  await own.close()
  await hosted.close()
})

const ownKeys = () => {
  const access = { apiKey: 'k', apiHost: own.origin }
  return { providers: { openai: access, gemini: access } }
}

const createUserData = (settings: object) => {
  const userData = mkdtempSync(join(tmpdir(), 'parlane-pictures-'))
  onTestFinished(() => rmSync(userData, { recursive: true, force: true, maxRetries: 5 }))
  writeFileSync(join(userData, 'config.json'), JSON.stringify({ configVersion: 15, settings }))
  return userData
}

async function openCreator(page: Page) {
  await page.getByRole('button', { name: 'Image Creator' }).click()
  const prompt = page.getByRole('textbox', { name: 'Describe the image' })
  await prompt.waitFor()
  return prompt
}
const result = (page: Page) => page.getByRole('img', { name: 'Generated image' })

test('a photo and a shape reach the models of people’s own', async () => {
  const program = await startProgram({ userData: createUserData(ownKeys()), env: hosted.env })
  onTestFinished(() => program.stop())
  const { page } = program
  const photo = join(program.userData, 'photo.png')
  writeFileSync(photo, Buffer.from(drawPicture('a photo', 3000, 1000), 'base64'))
  const prompt = await openCreator(page)
  for (const name of ['GPT Image 2', 'Nano Banana 2']) {
    await page
      .getByRole('button', { name: /GPT Image|Nano Banana/ })
      .first()
      .click()
    await page.getByText(name, { exact: true }).last().click()
    await page.getByRole('button', { name: 'Aspect Ratio' }).click()
    await page.getByText('3:2', { exact: true }).last().click()
    await chooseFiles(page, 'input[type=file][multiple]', [photo])
    await prompt.fill('Paint it red')
    await expect.poll(() => page.getByRole('button', { name: 'Send' }).isEnabled()).toBe(true)
    await prompt.press('Enter')
    await result(page).waitFor()
    await page.getByRole('button', { name: 'New Creation' }).first().click()
  }
  const [openAI, gemini] = own.requests.filter(({ asked }) => asked?.messages[0]?.text === 'Paint it red')
  expect(openAI).toMatchObject({ path: '/v1/images/edits', body: { size: '1536x1024' } })
  expect(gemini?.body).toMatchObject({ generationConfig: { imageConfig: { aspectRatio: '3:2' } } })
  expect([openAI, gemini].map(request => request?.asked?.messages[0]?.pictures)).toEqual([1, 1])
})

test('a picture of the hosted service can be taken up by a model of people’s own', async () => {
  const settings = { ...ownKeys(), serviceKey: hosted.serviceKey }
  const program = await startProgram({ userData: createUserData(settings), env: hosted.env })
  onTestFinished(() => program.stop())
  const { page } = program
  const prompt = await openCreator(page)
  const order = async (wish: string) => {
    await prompt.fill(wish)
    await expect.poll(() => page.getByRole('button', { name: 'Send' }).isEnabled()).toBe(true)
    await prompt.press('Enter')
    await page.getByRole('paragraph').filter({ hasText: wish }).first().waitFor()
    await result(page).waitFor()
  }
  await order('A kite')
  await result(page).hover()
  await page.getByRole('button', { name: 'Use as Reference' }).click()
  await page.getByRole('button', { name: 'Brush 2', exact: true }).click()
  await page.getByText('GPT Image 2', { exact: true }).last().click()
  await order('The same at night')
  const request = own.requests.find(({ asked }) => asked?.messages[0]?.text === 'The same at night')
  expect(request?.asked?.messages[0]?.pictures).toBe(1)
})

test('a window that people close waits unseen for the picture, and the next one shows it', async () => {
  const program = await startOnDesktop({ withPanel: true, env: hosted.env, settings: ownKeys() })
  const page = await program.joinPage()
  let finish = () => {}
  const isPainted = new Promise<void>(resolve => {
    finish = resolve
  })
  own.script(
    [{ pause: isPainted }, { picture: drawPicture('A boat') }],
    ({ paints, messages }) => !!paints || messages.at(-1)?.text === 'A boat',
  )
  const prompt = await openCreator(page)
  await prompt.fill('A boat')
  await expect.poll(() => page.getByRole('button', { name: 'Send' }).isEnabled()).toBe(true)
  await prompt.press('Enter')
  await expect.poll(() => own.requests.at(-1)?.asked?.messages.at(-1)?.text).toBe('A boat')
  await program.desktop.press('ctrl+w')
  await expect.poll(async () => (await program.desktop.findWindow()) !== null).toBe(false)
  expect(page.isClosed()).toBe(false)
  finish()
  await expect.poll(() => page.isClosed(), { timeout: 15_000 }).toBe(true)

  await program.startAgain().ended
  await expect.poll(program.pagesSeen, { timeout: 15_000 }).toBe(2)
  const next = await program.joinPage()
  await openCreator(next)
  await next.getByText('A boat').first().click()
  await result(next).waitFor()
})
