// From a fresh profile to an agent's work, in the real window: people choose what it may do, and decide on the rest.
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ModelService, startModelService } from '../services/model-service'
import { WAYS } from './attach-files'
import { ChatPage } from './chat-page'
import { type Program, startProgram } from './program'

/**
 * The only folder that the agent is given in the first test. Its random name also serves to
 * recognise it in the page.
 */
const project = mkdtempSync(join(tmpdir(), 'parlane-project-'))
/** Of the user, and not for the agent. */
const home = mkdtempSync(join(process.env.HOME ?? tmpdir(), 'parlane-home-'))
let models: ModelService
let program: Program

beforeAll(async () => {
  models = await startModelService()
  // The system's dialog for folders, in which people choose this one.
  writeFileSync(join(home, 'zenity'), `#!/bin/sh\necho "${project}"\n`, { mode: 0o755 })
  // The home folder comes first in the PATH, so whoever calls zenity gets the script above, which
  // prints the project folder as the choice.
  const env = { PARLANE_ORVENNA_ORIGIN: models.origin, PATH: `${home}:${process.env.PATH}` }
  program = await startProgram({ env })
})
afterAll(async () => {
  await program?.stop()
  await models?.close()
  for (const folder of [project, home]) rmSync(folder, { recursive: true, force: true })
})

test('an agent works in the folder that people choose, and asks for everything else', async ({ skip }) => {
  const { page } = program
  const chat = new ChatPage(page)
  // Runs inside the page, so it can use nothing from this scope. Without a sandbox the first
  // command would wait for a decision that nobody makes below.
  const ask = () => (globalThis as any).parlaneBridge.invoke('sandbox:check-availability')
  if (!(await page.evaluate(ask)).available) skip() // Then every command asks.
  const bar = page.getByTestId('tool-call-action-bar')
  const decide = async (decision: 'approve' | 'deny', on: string) => {
    // Waits for the question about this very path or command, so that a click can't land on the
    // one before it.
    await bar.getByText(on).waitFor()
    await page.waitForTimeout(400) // Whoever presses sooner can't have read it, and is not heard.
    await page.getByTestId(`tool-call-${decision}`).click()
  }

  await page.getByRole('button', { name: 'Work Mode' }).waitFor() // Where every new profile begins.
  await page.getByTestId('agent-working-dir-status-trigger').click()
  await page.getByRole('button', { name: 'Add Folder' }).click()
  // The folder has to be in use before the message goes out, or the first command would run
  // elsewhere.
  await page.getByTestId('agent-working-dir-status-trigger').getByText(basename(project)).waitFor()
  await page.keyboard.press('Escape')

  // One scripted reply that calls for a command. What is in `more` joins the command in the tool's
  // input.
  const run = (command: string, more = {}) => [{ toolCall: 'run_command', input: { command, ...more } }]
  const outside = `touch ${home}/made`
  // The replies are used up in this order, one for each request of the agent. The command in the
  // project runs unasked. Writing a file to the home folder is approved. The touch there is first
  // tried without a question, then asked for with full access and denied. The last reply ends the
  // turn.
  models.script(run('echo inside > file.txt'))
  models.script([{ toolCall: 'write_file', input: { file_path: join(home, 'file.txt'), content: 'outside' } }])
  models.script(run(outside))
  models.script(run(outside, { sandbox_permissions: 'danger-full-access', justification: 'It has to' }))
  models.script('All done.')
  await chat.send('Write to me')
  await decide('approve', home)
  await decide('deny', outside)
  await chat.see(messages => messages.at(-1)?.text.includes('All done.') ?? false)
  // Trimmed because echo ends its text with a line break, while the written file has none.
  const files = [project, home].map(folder => readFileSync(join(folder, 'file.txt'), 'utf8').trim())
  expect(files).toEqual(['inside', 'outside'])
  // Covers both tries of the touch: the one that nobody was asked about and the one that was
  // denied.
  expect(existsSync(join(home, 'made'))).toBe(false)

  // When people write on, the service finds all that it has read in its cache.
  const findLastQuestion = () => models.requests.findLast(({ asked }) => asked?.toolNames.length)?.body.messages
  // Taken before the next message is sent. The search passes over requests that offer no tools, so
  // it finds the agent's own.
  const read = findLastQuestion() as unknown[]
  models.script('Gladly.')
  await chat.send('Thank you')
  await chat.see(messages => messages.at(-1)?.text.includes('Gladly.') ?? false)
  // A cache of this kind matches from the beginning, so the earlier messages must come again
  // unchanged and in the same order, with new ones only behind them.
  expect((findLastQuestion() as unknown[]).slice(0, read.length)).toEqual(read)
})

test('a folder that people drop is no attachment, but one more to work in', async () => {
  const { page } = program
  await new ChatPage(page).goHome()
  const folders = page.getByTestId('agent-working-dir-status-trigger')
  // The label is only compared with itself: it must stay the same while the dialog is open, and
  // change once people agree.
  const before = await folders.innerText()
  await WAYS.drop(page, [home])
  await page.getByRole('dialog', { name: 'Work in this folder?' }).getByText(home).waitFor()
  expect(await folders.innerText()).toBe(before)
  // Until this click the drop has no effect on the agent's folders.
  await page.getByRole('button', { name: 'Add Folder' }).click()
  await expect.poll(() => folders.innerText()).not.toBe(before)
  expect(await page.getByText(basename(home), { exact: true }).count()).toBeLessThan(2) // There is no card.
})

test('a plain chat whose first message calls for an agent offers one, and is at work once people agree', async () => {
  const { page } = program
  const chat = new ChatPage(page)
  await chat.goHome()
  await page.getByTestId('agent-mode-trigger').click()
  await page.getByTestId('agent-mode-chat').click()
  await page.getByText('Smart Switching').waitFor()
  // With force, Playwright doesn't wait for the switch to be actionable. A switch that is already
  // on stays on.
  await page.getByRole('switch', { name: 'Smart Switching' }).setChecked(true, { force: true })
  await page.keyboard.press('Escape')
  await chat.send('Be my agent')
  await page.getByRole('button', { name: 'Use Work Mode' }).click()
  // The message was sent before the change of mode and isn't typed again, so its words have to be
  // there afterwards.
  await chat.see(messages => messages.at(-1)?.text.includes('Be my agent') ?? false)
  await page.getByRole('button', { name: 'Work Mode' }).waitFor()
})
