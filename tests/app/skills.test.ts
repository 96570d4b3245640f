// What people have models learn, from the first start on.
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DetectedSkill, DiscoveredSkill, LoadedSkill } from '../../src/shared/skills/skills'
import { type ModelService, startModelService } from '../services/model-service'
import type { Reply } from '../services/replies'
import { type SkillsService, startSkillsService } from '../services/skills-service'
import { ChatPage } from './chat-page'
import { type Program, startProgram } from './program'
import { storeChats, WORK_MODE } from './stored-chats'

// The skills of whoever runs the tests stay out.
const home = mkdtempSync(join(tmpdir(), 'parlane-home-'))
/**
 * Inside the temporary home, so that removing the home at the end removes it too. It stays the
 * same across restarts, which is how tests see what the program has kept.
 */
const userData = join(home, 'data')
const opener = join(home, 'opener')
let models: ModelService
let origins: SkillsService
let program: Program
let chat: ChatPage

/**
 * Both services have to run already, as their addresses go into the environment. Tests call this
 * again after stopping the program; the page of the old one is gone by then, so program and chat
 * are both replaced.
 */
async function start() {
  const env = { HOME: home, PARLANE_ORVENNA_ORIGIN: models.origin, PARLANE_OPENER: opener, ...origins.env }
  program = await startProgram({ userData, env })
  chat = new ChatPage(program.page)
}

beforeAll(async () => {
  models = await startModelService()
  origins = await startSkillsService()
  // Set before the first start, so that the program finds its sources of skills failing and has to
  // manage with what it brings along.
  origins.interfere = () => 503
  await start()
})
afterAll(async () => {
  await program?.stop()
  await models?.close()
  await origins?.close()
  rmSync(home, { recursive: true, force: true, maxRetries: 5 })
})

/**
 * The answer's type is only what the caller claims; nothing checks it against the channel.
 */
const ask = <Answer>(...call: unknown[]): Promise<Answer> =>
  program.page.evaluate(call => (globalThis as any).parlaneBridge.invoke(...call), call)

const listSkills = async () => (await ask<DiscoveredSkill[]>('skills:discover')).map(({ name }) => name).sort()

/** Sends a message and gives what the model was asked last, once it has said the last of its replies. */
async function converse(...replies: Reply[]) {
  // The replies are queued before the message goes out, since the model may be asked at once and
  // again after each tool call.
  for (const reply of replies) models.script(reply)
  await chat.send('Please.')
  // The last reply has to be a plain text, because it is looked for in the last message on the
  // page.
  await chat.see(messages => messages.at(-1)?.text.includes(String(replies.at(-1))) === true)
  // Requests that offer no tools are passed over, as they are not turns of this conversation with
  // its skills.
  const asked = models.requests.flatMap(({ asked }) => asked ?? []).findLast(({ toolNames }) => toolNames.length)
  const read = (wanted: string) =>
    asked?.messages
      .filter(({ role }) => role === wanted)
      .map(({ text }) => text)
      .join('\n') ?? ''
  // The names come from lines of the system prompt such as "- **tides**", of which the pattern
  // keeps just "tides". Without any such line the result is null, hence the question marks where
  // it is used.
  return { told: read('tool'), offered: read('system').match(/(?<=^- \*\*)[\w-]+(?=\*\*)/gm) }
}

const load = (name: string) => ({ toolCall: 'load_skill', input: { name } })

test('a new program without network has four skills, and a model in work mode loads one of the two that are on', async () => {
  expect(await listSkills()).toEqual(['data-analysis', 'frontend-design', 'loftwell', 'parlane-product-info'])
  await storeChats(program.page, [{ name: 'Work', settings: WORK_MODE }])
  await program.page.evaluate(() => location.assign('#/session/chat-0'))
  // Two skills are asked for in one turn. The second is installed but not switched on, so the
  // model gets a refusal where the text would be.
  const { told, offered } = await converse([load('loftwell'), load('data-analysis')], 'Deployed.')
  expect(offered?.sort()).toEqual(['loftwell', 'parlane-product-info'])
  expect(told).toContain('# Deploy with Loftwell')
  expect(told).toContain(`Skill root: ${join(userData, 'builtin-skills', 'loftwell')}`)
  expect(told).toContain('Skill "data-analysis" is not enabled')
})

test('a skill that a model has prepared is there at once, and after a restart', async ({ skip }) => {
  if (!(await ask<{ available: boolean }>('sandbox:check-availability')).available) skip()
  // The doubled backslashes reach the shell as \n, and printf makes line breaks of them. The text
  // is its format and stands in single quotes, so it may hold neither a percent sign nor such a
  // quote.
  const text = '---\\nname: tides\\ndescription: Knows tides\\n---\\nLook at the moon.'
  // The two dashes end the options of printf; without them the dashes that begin the text would be
  // read as one.
  const prepare = { toolCall: 'run_command', input: { command: `mkdir made && printf -- '${text}' > made/SKILL.md` } }
  const install = { toolCall: 'install_skill', input: { sandboxPath: 'made', sourceInfo: 'the sea' } }
  // Not awaited yet: the conversation halts at the installation until somebody approves it below.
  const talk = converse([prepare], [install], [load('tides')], 'High.')
  // The command has printed something, and whoever wrote that may speak through the model: people read the skill first.
  const bar = program.page.getByTestId('tool-call-action-bar')
  await bar.getByText('Look at the moon.').waitFor()
  expect(await listSkills()).not.toContain('tides')
  await program.page.waitForTimeout(350) // as long as people have to see it before a click counts
  await bar.getByTestId('tool-call-approve').click()
  expect((await talk).told).toContain('Look at the moon.')

  await program.stop()
  await start()
  await chat.open('#/session/chat-0')
  const { told, offered } = await converse([load('tides')], 'Low.')
  expect(offered?.sort()).toEqual(['loftwell', 'parlane-product-info', 'tides'])
  // Three parts mean that the text occurs twice: once in the talk from before the restart, which
  // is sent along again, and once from loading the skill anew.
  expect(told.split('Look at the moon.')).toHaveLength(3)
})

test('skills come from GitHub, and from the hosted service by themselves', async () => {
  const text = '---\nname: charts\ndescription: Draws\n---\nDraw.'
  origins.repositories['ann/tools'] = { 'skills/charts/SKILL.md': text }
  origins.builtin = [{ name: 'brand-new', description: 'New', body: 'Help.', hash: '1' }]
  // From here on requests get through to the service.
  origins.interfere = () => undefined
  const skills = await ask<DetectedSkill[]>('skills:scan-repo', 'ann', 'tools')
  // The path is the folder that holds SKILL.md, and it is this folder that the installation is
  // given.
  expect(skills).toEqual([{ name: 'charts', description: 'Draws', path: 'skills/charts' }])
  const installed = await ask('skills:install', { owner: 'ann', repo: 'tools', skillPath: 'skills/charts' })
  expect(installed).toEqual({ success: true, skillName: 'charts' })
  expect(await ask('skills:check-update', 'charts')).toMatchObject({ hasUpdate: false, latestHash: expect.any(String) })

  await program.stop()
  await start()
  // Polled, since the hosted skill arrives some time after the start without anyone asking for it.
  // Other skills may be in the list as well.
  await expect.poll(listSkills).toEqual(expect.arrayContaining(['brand-new', 'charts']))
})

test('people find a skill in the marketplace, a model loads it at once, and after a restart it is still on', async () => {
  const text = '---\nname: moon\ndescription: Knows its phases\n---\nLook up.'
  origins.repositories['ann/sky'] = { 'skills/moon/SKILL.md': text }
  origins.marketplace = [{ name: 'moon', description: 'Knows its phases', source: 'ann/sky', installs: 7 }]
  // The settings open above the chat, so that once they are closed the conversation can go on in
  // it.
  const showSkills = () => program.page.evaluate(() => location.assign('#/session/chat-0?settings=skills'))
  const isOn = () => program.page.getByRole('switch', { name: 'moon' }).isChecked()
  await showSkills()
  await program.page.getByRole('button', { name: 'Add Skills' }).click()
  await program.page.getByPlaceholder('Search skills...').last().fill('phases')
  await program.page.getByRole('option', { name: 'moon' }).click()
  await program.page.getByRole('option', { name: 'moon' }).getByText('Installed').waitFor()
  expect(await isOn()).toBe(true)
  await program.page.keyboard.press('Escape')
  await program.page.keyboard.press('Escape')
  expect((await converse([load('moon')], 'Full.')).told).toContain('Look up.')

  await program.stop()
  await start()
  await showSkills()
  expect(await isOn()).toBe(true)
})

test('people’s own skills count before built-in ones, and a slip in one is not taken for its end', async () => {
  // Paths count from the temporary home: "data/skills" lies in the program's own data,
  // ".claude/skills" beside it.
  const write = (path: string, text: string) => {
    mkdirSync(join(home, path), { recursive: true })
    writeFileSync(join(home, path, 'SKILL.md'), text)
  }
  const load = async () => {
    const { body = '', isBuiltin } = (await ask<LoadedSkill | null>('skills:load', 'loftwell')) ?? {}
    // Ten characters are just enough to tell the two apart: "My own way" is exactly that long, and
    // the built-in text begins with "# Deploy w".
    return { begins: body.slice(0, 10), isBuiltin }
  }
  write('data/skills/loftwell', '---\nname: loftwell\ndescription: Mine\n---\nMy own way')
  // The bracket is never closed, so the head of this file cannot be read. The skill must still not
  // be reported as gone further down.
  write('data/skills/slip', '---\nname: [slip\n---\n')
  // It is listed by its folder, in small letters and with a hyphen, and not by the name it gives
  // itself.
  write('.claude/skills/Data_Viz', '---\nname: charts\ndescription: Draws\n---\n')
  expect(await listSkills()).toContain('data-viz')
  expect(await load()).toEqual({ begins: 'My own way', isBuiltin: false })
  expect(await ask('skills:find-gone', ['loftwell', 'slip', 'data-viz', 'charts-2'])).toEqual(['charts-2'])
  rmSync(join(userData, 'skills', 'loftwell'), { recursive: true })
  // With the person's own version removed, the built-in one of the same name shows again.
  expect(await load()).toEqual({ begins: '# Deploy w', isBuiltin: true })
})

test('the folder of skills opens, or the answer says that it did not', async () => {
  const open = () => ask('skills:open-directory')
  // The script stands in for the opener of the system and writes down the folder it was given. It
  // needs the right to be executed.
  writeFileSync(opener, `#!/bin/sh\necho "$1" > ${join(home, 'opened')}\n`, { mode: 0o755 })
  expect(await open()).toEqual({ success: true })
  expect(readFileSync(join(home, 'opened'), 'utf8')).toBe(`${join(userData, 'skills')}\n`)
  // Writing over a file keeps its mode, so the script still runs and it is its exit code that
  // makes the answer a failure.
  writeFileSync(opener, '#!/bin/sh\nexit 3\n')
  expect(await open()).toMatchObject({ success: false })
})
