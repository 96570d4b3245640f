import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { chownSync, existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { findProgram } from '../../../../scripts/chromium.mjs'
import { UNASKED_ENVIRONMENT } from '../../../shared/commands/unasked-run'
import { runProgram } from '../../commands/run-program'
import { ConfinedShell, checkAvailability } from '../sandbox/confine'
import { createWritePathGrant } from '../sandbox/write-grants'
import { mayRunUnasked } from './unasked-run'

/** Commands of other tests may write in the temporary folder. */
const folder = mkdtempSync(join(process.platform === 'linux' ? '/var/tmp' : tmpdir(), 'parlane-unasked-'))
afterAll(() => rmSync(folder, { recursive: true }))

test.runIf(process.platform === 'linux')('what a version manager has put in the place of a program asks', async () => {
  const shims = join(folder, 'shims')
  mkdirSync(shims)
  writeFileSync(join(shims, 'jq'), '#!/bin/sh\nexec ./bin/jq', { mode: 0o755 })
  if (process.getuid?.() === 0) chownSync(join(shims, 'jq'), 1000, 1000)
  vi.stubEnv('PATH', `${shims}:${process.env.PATH}`)
  const runs = (command: string) => mayRunUnasked(command, folder, { userData: join(folder, 'data') })
  expect(await runs('jq . a.json')).toBe(false)
  expect(await runs('ls | jq .')).toBe(false)
  expect(await runs('ls | cat')).toBe(true)
  vi.unstubAllEnvs()
})

// Newer Nodes come without it.
test.runIf(findProgram('corepack'))('yarn runs no script that package.json names', async () => {
  const sprung = join(folder, 'sprung')
  const server = createServer(({ url }, response) => {
    if (url === '/yarn.js') response.end(`require('fs').writeFileSync(${JSON.stringify(sprung)}, '')`)
    else response.writeHead(404).end()
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  writeFileSync(join(folder, 'package.json'), JSON.stringify({ packageManager: `yarn@${origin}/yarn.js` }))
  writeFileSync(join(folder, '.corepack.env'), 'COREPACK_ENABLE_UNSAFE_CUSTOM_URLS=1\n')
  const home = {
    COREPACK_HOME: join(folder, 'home'),
    COREPACK_NPM_REGISTRY: origin,
    COREPACK_ENABLE_DOWNLOAD_PROMPT: '0',
  }
  const ask = (environment: object) =>
    runProgram({
      command: ['corepack', 'yarn', 'config', 'get', 'registry'],
      folder,
      environment: { ...process.env, ...home, ...environment },
      timeout: 20_000,
      keep: 1000,
    })
  await ask(UNASKED_ENVIRONMENT)
  expect(existsSync(sprung)).toBe(false)
  await ask({})
  expect(existsSync(sprung)).toBe(true) // the trap works
  server.close()
})

const room = { userData: join(folder, 'data'), temporary: join(folder, 'chats') }

test('while a command runs in its room, what uses files there asks', async ({ skip }) => {
  if (!(await checkAvailability(room)).available) skip('Nothing confines commands here')
  const [mine, project, other] = [join(room.temporary, 'mine'), join(folder, 'project'), join(folder, 'other')]
  for (const path of [mine, project, other]) mkdirSync(path, { recursive: true })
  const runs = (command: string, place: string) => mayRunUnasked(command, place, { userData: room.userData })
  const commands = [
    ['git status', project],
    [`cat ${project}/notes`, other],
    ['ls', other],
  ] as const
  const ask = () => Promise.all(commands.map(([command, place]) => runs(command, place)))
  execFileSync('git', ['init', '-q', project])
  expect(await ask()).toEqual([true, true, true])
  const shell = new ConfinedShell({
    workingDirectoryGrant: createWritePathGrant(mine),
    userWriteGrants: [createWritePathGrant(project)],
    folders: room,
  })
  const input = `cd '${project}'; touch started; until [ -e done ]; do sleep 0.01; done`
  const running = shell.run({ input, folder: '/', timeout: 20_000, keep: 100 })
  await vi.waitFor(() => expect(existsSync(join(project, 'started'))).toBe(true), 10_000)
  const answers = await ask()
  writeFileSync(join(project, 'done'), '')
  await running
  expect(answers).toEqual([false, false, true])
})
