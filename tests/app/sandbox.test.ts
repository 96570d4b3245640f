// What the page can have run for a model, in the closed room of its chat.
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Channels } from '../../src/shared/channels/channels'
import { type Program, startProgram } from './program'

/**
 * The one test starts a program on a throwaway data folder and talks to its sandbox channels
 * through the bridge in the page, as the page itself would. Its steps build on each other: the
 * room of the session "chat" has to be opened before commands run, and later steps use the files
 * and folders of earlier ones. Whether a process really lives or is gone is asked of the system,
 * not of the program. The last step stops the program, so new steps belong before it.
 */
const folder = realpathSync(mkdtempSync(join(tmpdir(), 'parlane-sandbox-app-')))
const project = join(folder, 'project')
const userData = join(folder, 'data')
mkdirSync(project)
let program: Program

beforeAll(async () => {
  program = await startProgram({ userData })
})
afterAll(async () => {
  await program?.stop()
  rmSync(folder, { recursive: true, force: true, maxRetries: 20 })
})

/**
 * The call is handed over as an argument because the function runs in the page and cannot see
 * variables of the test.
 */
const ask = <Name extends keyof Channels>(name: Name, ...call: Parameters<Channels[Name]>) =>
  program.page.evaluate(call => (globalThis as any).parlaneBridge.invoke(...call), [name, ...call]) as Promise<
    Awaited<ReturnType<Channels[Name]>>
  >
const run = (command: string, more = {}) =>
  ask('sandbox:run-command', { command, shell: 'bash', sessionId: 'chat', ...more })
/**
 * Odd durations such as 4002.1 are the words looked for, so that no other process on the machine
 * is taken for the one started here.
 */
const running = (word: string) => execFileSync('ps', ['-eo', 'args='], { encoding: 'utf8' }).includes(word)

test('commands and scripts work in the folders that people granted, and see nothing of the program', async () => {
  const availability = await ask('sandbox:check-availability')
  if (!availability.available) {
    expect(availability.reason).toMatch(/bubblewrap|user namespaces/)
    return // this machine forbids it, and says so
  }
  expect((await run('true')).stderr).toContain('Sandbox not initialized')
  const room = await ask('sandbox:init-temp', { sessionId: 'chat', workingDirectories: [project] })
  const { workingDirectory } = await ask('sandbox:resolve-working-dir', { sessionId: 'chat' })
  expect(room).toEqual({ success: true, workingDirectory, acceptedWorkingDirectories: [project] })

  const script = { sessionId: 'chat', language: 'node', code: 'console.log(process.cwd())' } as const
  expect((await ask('sandbox:exec-code', script)).stdout).toBe(`${workingDirectory}\n`)
  expect(await run('echo hello | tee new.txt')).toMatchObject({ stdout: 'hello\n', exitCode: 0, cwd: project })
  expect(readFileSync(join(project, 'new.txt'), 'utf8')).toBe('hello\n')
  expect(existsSync(join(userData, 'config.json'))).toBe(true)
  // The file was just seen to exist, so the failure comes from the room and not from a wrong path.
  expect(await run(`cat '${userData}/config.json'`)).toMatchObject({ stdout: '', exitCode: 1 })
  expect(readdirSync(project)).toEqual(['new.txt'])

  const page = '<img src="dot.svg" alt=""><p id="said"></p><script src="say.js"></script>'
  const dot = '<svg xmlns="http://www.w3.org/2000/svg" width="30" height="20"/>'
  // The text becomes "Wide 30" only if both script and picture load by their relative addresses; a
  // picture that failed would give 0.
  const say = "onload = () => { said.textContent = 'Wide ' + document.images[0].naturalWidth }"
  for (const [name, content] of Object.entries({ 'page.html': page, 'dot.svg': dot, 'say.js': say }))
    await ask('sandbox:write', { sessionId: 'chat', filePath: `${workingDirectory}/${name}`, content })
  expect(await ask('sandbox:search', { sessionId: 'chat', pattern: 'naturalWidth' })).toMatchObject({ success: true })
  const preview = await ask('sandbox:create-html-preview', { filePath: `${workingDirectory}/page.html` })
  if (!preview.success) throw new Error(preview.error)
  await program.page.evaluate(url => {
    document.body.append(Object.assign(document.createElement('iframe'), { src: url, id: 'preview' }))
  }, preview.url)
  await program.page.frameLocator('#preview').getByText('Wide 30').waitFor()

  // Not awaited, since it settles only after the kill below.
  const long = run('sleep 4002.1', { toolCallId: 'call' })
  await expect.poll(() => running('4002.1')).toBe(true)
  expect(await ask('sandbox:kill', { sessionId: 'chat', toolCallId: 'call' })).toEqual({ killed: true })
  expect(await long).toMatchObject({ exitCode: 1 })

  run('sleep 4002.2').catch(() => {}) // its page goes
  await expect.poll(() => running('4002.2')).toBe(true)
  await program.page.reload()
  await expect.poll(() => running('4002.2')).toBe(false)

  // setsid puts the process in a session of its own, so ending the process group of the command
  // would not reach it.
  run('setsid sleep 4002.3').catch(() => {})
  await expect.poll(() => running('4002.3')).toBe(true)
  await program.stop()
  await expect.poll(() => running('4002.3')).toBe(false)
})
