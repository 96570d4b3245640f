// What each npm script does, once the machine is ready.
import { spawn } from 'node:child_process'
import { resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { buildIfStale } from './build.mjs'
import { checkRooms } from './rooms.mjs'

export const commands = {
  async start(args) {
    const program = await buildIfStale()
    process.argv = [process.execPath, resolve('scripts/open.mjs'), ...args] // how the program starts itself again
    await import(pathToFileURL(program))
  },

  /** Types, lint, format and the order of the rooms, side by side. */
  async check() {
    const roomsInOrder = checkRooms()
    const results = await Promise.all([
      tool('tsc', ['-p', 'tsconfig.main.json']),
      tool('tsc', ['-p', 'tsconfig.renderer.json']),
      tool('tsc', ['-p', 'tsconfig.tests.json']),
      tool('biome', ['check', '--error-on-warnings', '--max-diagnostics=50', '.']),
    ])
    if (!roomsInOrder || results.some(code => code !== 0)) process.exit(1)
  },

  async test(args) {
    if (!args.length) await commands.check()
    process.exit(await tool('vitest', ['run', ...args], { PARLANE_PROGRAM: await programToTest() }))
  },

  async dev(args) {
    const { develop } = await import('./dev.mjs')
    await develop(args)
  },

  /** A fresh profile and a model service on this machine: the program answers without an account. */
  async try(args) {
    process.exit(await tool('tsx', ['tests/app/try.ts', ...args], { PARLANE_PROGRAM: await programToTest() }))
  },

  async bench(args) {
    process.exit(await tool('tsx', ['bench/run.ts', ...args], { PARLANE_PROGRAM: await programToTest() }))
  },

  async soak(args) {
    process.exit(await tool('tsx', ['tests/soak/run.ts', ...args], { PARLANE_PROGRAM: await programToTest() }))
  },
}

/** People may name another build of the program to test. */
const programToTest = async () => process.env.PARLANE_PROGRAM ?? (await buildIfStale())

const tools = {
  biome: '@biomejs/biome/bin/biome',
  tsc: 'typescript/bin/tsc',
  tsx: 'tsx/dist/cli.mjs',
  vitest: 'vitest/vitest.mjs',
}

/** Runs one of the installed tools and gives its exit code. */
const tool = (name, args, env = {}) =>
  started(
    spawn(process.execPath, [`node_modules/${tools[name]}`, ...args], {
      stdio: 'inherit',
      env: { ...process.env, ...env },
    }),
  )

const started = child =>
  new Promise((resolve, reject) => {
    child.once('error', reject).once('exit', code => resolve(code ?? 1))
  })
