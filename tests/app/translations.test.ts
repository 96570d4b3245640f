// What no catalogue holds, in the real window in German, and what of it leaves this machine.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import de from '../../src/renderer/locales/de.json'
import { type ModelService, startModelService } from '../services/model-service'
import { type SkillsService, startSkillsService } from '../services/skills-service'
import { startTranslationService, type TranslationService } from '../services/translation-service'
import { ChatPage } from './chat-page'
import { type Program, startProgram } from './program'

/**
 * Serves as the home folder with the skills people wrote, and holds the program's data as well.
 */
const home = mkdtempSync(join(tmpdir(), 'parlane-home-'))
const userData = join(home, 'data')
const KEY = 'correct-horse'
let models: ModelService
let skills: SkillsService
let translation: TranslationService
let program: Program

// Skill, settings and services must all be there before the program starts, since it gets the
// addresses of the services in its environment.
beforeAll(async () => {
  mkdirSync(join(home, '.claude/skills/diary'), { recursive: true })
  writeFileSync(
    join(home, '.claude/skills/diary/SKILL.md'),
    '---\nname: diary\ndescription: Of my worries\n---\nListen.',
  )
  mkdirSync(userData)
  // The key is stored as the user's own, so that the last test can look for it in an error
  // message.
  const settings = { language: 'de', languageInited: true, providers: { orvenna: { apiKey: KEY } } }
  writeFileSync(join(userData, 'config.json'), JSON.stringify({ settings }))
  models = await startModelService()
  skills = await startSkillsService()
  translation = await startTranslationService()
  const env = { HOME: home, PARLANE_ORVENNA_ORIGIN: models.origin, ...skills.env, ...translation.env }
  program = await startProgram({ userData, env })
})
afterAll(async () => {
  await program?.stop()
  for (const service of [models, skills, translation]) await service?.close()
  rmSync(home, { recursive: true, force: true, maxRetries: 5 })
})
beforeEach(() => {
  // Empties the list in place, because the service goes on writing to this same array.
  translation.texts.length = 0
  translation.delay = 0
  translation.fault = undefined
})

const sent = () => translation.texts.map(({ text }) => text).join('\n')

test('published skills are explained in German, and those that people wrote are sent nowhere', async () => {
  const { page } = program
  await page.evaluate(() => location.assign('#/settings/skills'))
  // The translation service of the tests marks its work with `[de]`, so this text shows a
  // description that has been there and back.
  await page
    .getByText(/^\[de\] .*Loftwell/)
    .first()
    .waitFor()
  // The user's own skill has to be on the page before the check. Otherwise nothing about it could
  // have been sent yet, and the check would prove nothing.
  await page.getByRole('heading', { name: 'diary' }).waitFor()
  expect(sent()).not.toMatch(/diary|worries/)
  await page.getByRole('switch', { name: de.Translate }).click({ force: true })
  await expect.poll(() => page.getByText('[de]').count()).toBe(0)
  // Translation is switched on again, as the tests that follow need it.
  await page.getByRole('switch', { name: de.Translate }).click({ force: true })
  await page.getByText('[de]').first().waitFor()
})

test('skills on offer stand in both languages, and what a search has found keeps its translation as the list grows', async () => {
  const { page } = program
  const tide = (_: unknown, index: number) => ({
    name: `tide-${index}`,
    source: 'ann/sea',
    description: `Explains the tide of day ${index}`,
  })
  skills.marketplace = Array.from({ length: 30 }, tide)
  await page.getByRole('button', { name: de['Add Skills'], exact: true }).first().click()
  await page.getByRole('option', { name: 'PDF Processing · [de] PDF Processing' }).waitFor()
  // Forgets what the first list had translated, so that the count below covers the search alone.
  translation.texts.length = 0
  await page.getByRole('combobox', { name: de['Add Skills'] }).fill('tide')
  const offer = (day: number) =>
    page.getByRole('option', { name: `[de] Explains the tide of day ${day} · Explains the tide of day ${day}` })
  await offer(19).waitFor()
  // Day 19 is there without scrolling, and reaching the end of the list makes it fetch the rest.
  await page.getByRole('listbox').evaluate(list => list.scrollTo(0, list.scrollHeight))
  await offer(29).waitFor()
  // Each description was sent once. Had the grown list asked again for days 0 to 19, there would
  // be 50.
  expect(translation.texts.filter(({ text }) => text.startsWith('Explains'))).toHaveLength(30)
  await page.keyboard.press('Escape')
})

test('a notice of a failure stays for its translation; without one it is as it would be in English', async () => {
  const { page } = program
  await page.getByRole('button', { name: de['Install from GitHub'] }).click()
  const scan = async (repository: string, status: number) => {
    // From here on the service answers with this status, which the notice then names.
    skills.interfere = () => status
    await page
      .getByRole('textbox', { name: de['Install from GitHub Repository'] })
      .fill(`https://github.com/ann/${repository}`)
    await page.getByRole('button', { name: de.Scan }).click()
  }
  translation.delay = 2000 // twice: for the key of the service, and for the text
  await scan('one', 418)
  const notice = page.getByRole('status').filter({ hasText: 'API error: 418' })
  // The order matters: the notice comes first in English, takes its translation some four seconds
  // later, and only then may it go.
  await notice.waitFor()
  await notice.getByText('[de]').waitFor()
  await notice.waitFor({ state: 'detached' })

  translation.delay = 0
  for (const does of ['refuse', 'nonsense'] as const) {
    translation.fault = { does }
    await scan(does, 500)
    const failed = page.getByRole('status').filter({ hasText: 'API error: 500' })
    await failed.waitFor()
    expect(await failed.getByText('[de]').count()).toBe(0)
    // Both rounds show the same status, so the old notice must be gone before the next, or it
    // would be taken for the new one.
    await failed.waitFor({ state: 'detached' })
  }
})

test("a reply's error is translated when people ask for it, all but their key and their folders", async () => {
  const { page } = program
  await page.evaluate(() => location.assign('#/'))
  // The folder's path has a space in it, which must not end the part that is kept back.
  const message = `The key ${KEY} in ${home}/my keys/x is not right`
  models.script({ status: 401, body: { error: { message, type: 'invalid_key' } } })
  await new ChatPage(page).send('Hello')
  const alert = page.getByTestId('message-error-tips')
  await alert.getByRole('button', { name: de.Translate }).click()
  await alert.getByText(`[de] The key *** in ${home}/my keys/x is not right`).waitFor()
  // The whole message went out with `{0}` for the key and `{1}` for the path. On its return the
  // path was put back in full and the key only as `***`. Comparing everything sent also shows that
  // nothing went out besides.
  expect(sent()).toBe('The key {0} in {1} is not right')
  await alert.getByRole('button', { name: de['Show original'] }).click()
  await expect.poll(() => alert.getByText('[de]').count()).toBe(0)
})
