// What people have models learn, from the first start on.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DiscoveredSkill } from '../../src/shared/skills/skills'
import { type ModelService, startModelService } from '../services/model-service'
import { ChatPage } from './chat-page'
import { type Program, startProgram } from './program'
import { storeChats, WORK_MODE } from './stored-chats'

// The skills of whoever runs the tests stay out.
const home = mkdtempSync(join(tmpdir(), 'parlane-home-'))
const userData = join(home, 'data')
let models: ModelService
let program: Program

beforeAll(async () => {
  models = await startModelService()
  program = await startProgram({ userData, env: { HOME: home, PARLANE_ORVENNA_ORIGIN: models.origin } })
})
afterAll(async () => {
  await program?.stop()
  await models?.close()
  rmSync(home, { recursive: true, force: true, maxRetries: 5 })
})

const ask = <Answer>(...call: unknown[]): Promise<Answer> =>
  program.page.evaluate(call => (globalThis as any).parlaneBridge.invoke(...call), call)

test('a new program without network has four skills, and a model in work mode loads one of the two that are on', async () => {
  const skills = await ask<DiscoveredSkill[]>('skills:discover')
  expect(skills.map(({ name }) => name).sort()).toEqual([
    'data-analysis',
    'frontend-design',
    'loftwell',
    'parlane-product-info',
  ])

  await storeChats(program.page, [{ name: 'Work', settings: WORK_MODE }])
  const chat = new ChatPage(program.page)
  await program.page.evaluate(() => location.assign('#/session/chat-0'))
  models.script([
    { toolCall: 'load_skill', input: { name: 'loftwell' } },
    { toolCall: 'load_skill', input: { name: 'data-analysis' } },
  ])
  models.script('Deployed.')
  await chat.send('Put my page online.')
  await chat.see(messages => messages.at(-1)?.text.includes('Deployed.') === true)

  const asked = models.requests.flatMap(({ asked }) => asked ?? []).filter(({ toolNames }) => toolNames.length)
  const prompt = asked[0]?.messages.find(({ role }) => role === 'system')?.text
  expect(prompt?.match(/^- \*\*[\w-]+\*\*/gm)).toEqual(['- **loftwell**', '- **parlane-product-info**'])
  const results = asked
    .at(-1)
    ?.messages.filter(({ role }) => role === 'tool')
    .map(({ text }) => text)
    .join('\n')
  expect(results).toContain('# Deploy with Loftwell')
  expect(results).toContain(`Skill root: ${join(userData, 'builtin-skills', 'loftwell')}`)
  expect(results).toContain('Skill "data-analysis" is not enabled')
})
