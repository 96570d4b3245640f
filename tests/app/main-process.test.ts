import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from 'playwright'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { freePort, launch, PAGE_READY, startProgram } from './program'

let userData: string

beforeEach(() => {
  userData = mkdtempSync(join(tmpdir(), 'parlane-main-'))
  onTestFinished(() => rmSync(userData, { recursive: true, force: true, maxRetries: 5 }))
})

test('no secret stands in clear text in any file of the program, its log and its copies included', async () => {
  const { page, stop } = await startProgram({ userData })
  const ask = (...call: string[]) => page.evaluate(call => (globalThis as any).parlaneBridge.invoke(...call), call)
  const key = 'SECRET-KEY-0123456789'
  const settings = { providers: { orvenna: { apiKey: key } }, mcp: { servers: [], oauth: { a: { token: key } } } }
  await ask('setStoreValue', 'settings', JSON.stringify(settings))
  expect(await ask('getStoreValue', 'settings')).toEqual(settings)
  for (const message of [`sent ${JSON.stringify(settings)}`, `Authorization: Bearer ${key}`, `https://u:${key}@a.b`]) {
    await ask('appLog', JSON.stringify({ level: 'error', message }))
  }
  expect(await ask('exportLogs')).toContain('Bearer [redacted]')
  await stop()

  const files = readdirSync(userData, { recursive: true, withFileTypes: true }).filter(entry => entry.isFile())
  expect(files.map(({ name }) => name)).toEqual(expect.arrayContaining(['config.json', 'main.log']))
  const clear = files.filter(({ parentPath, name }) => readFileSync(join(parentPath, name)).includes(key))
  expect(clear.map(({ name }) => name)).toEqual([])
})

test('a damaged key of all secrets is told, and they are back once it is mended', async () => {
  const apiKey = async (page: Page) => {
    const read = () => (globalThis as any).parlaneBridge.invoke('getStoreValue', 'settings')
    return (await page.evaluate(read)).providers?.orvenna?.apiKey
  }
  const first = await startProgram({ userData })
  await first.page.evaluate(() => {
    const settings = { providers: { orvenna: { apiKey: 'or-1' } } }
    return (globalThis as any).parlaneBridge.invoke('setStoreValue', 'settings', JSON.stringify(settings))
  })
  await first.stop()
  const file = join(userData, 'secret.key')
  const sound = readFileSync(file)
  writeFileSync(file, '')

  const damaged = await startProgram({ userData })
  const notice = damaged.page.getByText('The file that unlocks your saved keys and passwords is damaged')
  const [, aside] = /in the place of (.*) and restart/.exec((await notice.textContent()) ?? '') ?? []
  expect(await apiKey(damaged.page)).toBeFalsy()
  await damaged.stop()
  writeFileSync(aside ?? '', sound)

  const mended = await startProgram({ userData })
  expect(await apiKey(mended.page)).toBe('or-1')
  await mended.stop()
})

test('Ctrl+C in a terminal reaches the browser too, and still the page writes what waits', async () => {
  const port = await freePort()
  const program = launch({
    userData,
    args: [`--remote-debugging-port=${port}`],
    env: { PARLANE_QA: '1', PARLANE_QA_TASK_ID: 'terminal' },
  })
  await program.output(PAGE_READY)
  const page = (await chromium.connectOverCDP(`http://127.0.0.1:${port}`)).contexts()[0]?.pages()[0]
  await page?.evaluate(() => {
    const bridge = (globalThis as any).parlaneBridge
    bridge.onClosing(async () => {
      for (let call = 0; call < 100; call++) await bridge.invoke('getVersion')
      await bridge.invoke('setStoreValue', 'configVersion', '"last words"')
    })
  })

  // A terminal signals every process of its group, which a started program shares unless it gets one of its own.
  const processes = runningProcesses()
  const main = program.process.pid
  const group = processes.find(({ pid }) => pid === main)?.group
  for (const { pid, parent, group: itsGroup } of processes) {
    if (itsGroup === group && (pid === main || parent === main)) process.kill(pid, 'SIGINT')
  }
  await program.ended
  expect(program.process.exitCode).toBe(0)
  expect(readFileSync(join(userData, 'config.json'), 'utf8')).toContain('last words')
})

test('whoever starts the program while it is still ending gets it again', async () => {
  const ready = () =>
    readFileSync(join(userData, 'logs', 'main.log'), 'utf8').match(new RegExp(PAGE_READY, 'g'))?.length
  const first = launch({ userData })
  await first.output(PAGE_READY)
  first.process.kill('SIGTERM')
  const second = launch({ userData })
  await first.ended
  // Either the second start waited for the lock, or the first one started the program anew.
  await expect.poll(ready, { timeout: 30_000 }).toBe(2)
  const running = runningProcesses().filter(({ args }) => args.includes(`main.js --user-data-dir=${userData}`))
  expect(running).toHaveLength(1)
  for (const { pid } of running) process.kill(pid, 'SIGTERM')
  await second.ended
  await expect.poll(() => runningProcesses().filter(({ args }) => args.includes(userData))).toEqual([])
})

test('without a browser it says why and ends', async () => {
  const program = launch({ userData, env: { PARLANE_BROWSER: '/nowhere' } })
  await program.output(/PARLANE_BROWSER names \/nowhere, which is not there/)
  await program.ended
  expect(program.process.exitCode).toBe(1)
})

test('a folder that can not be written is named on the screen and in the terminal', async () => {
  const screen = join(userData, 'screen')
  writeFileSync(join(userData, 'zenity'), `#!/bin/sh\necho "$@" > "${screen}"\n`, { mode: 0o755 })
  const folder = join(userData, 'zenity', 'data') // below a file there can be none
  const program = launch({ userData: folder, env: { PATH: `${userData}:${process.env.PATH}` } })
  await program.ended
  expect(program.process.exitCode).toBe(1)
  const told = `Parlane can't write to its folder ${folder}`
  expect(program.log()).toContain(told)
  await expect.poll(() => existsSync(screen) && readFileSync(screen, 'utf8')).toContain(told)
})

function runningProcesses() {
  const lines = execFileSync('ps', ['-eo', 'pid=,ppid=,pgid=,args='], { encoding: 'utf8' }).trim().split('\n')
  return lines.map(line => {
    const [pid = 0, parent = 0, group = 0] = line.trim().split(/\s+/, 3).map(Number)
    return { pid, parent, group, args: line }
  })
}

test('a stored proxy that makes no sense keeps nobody from the window', async () => {
  writeFileSync(join(userData, 'config.json'), JSON.stringify({ settings: { proxy: 'http://not an address' } }))
  const { log, stop } = await startProgram({ userData })
  expect(log()).toContain('Failed to set the proxy')
  await stop()
})
