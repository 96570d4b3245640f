// What each npm script does, once the machine is ready.
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { buildIfStale } from './build.mjs'

export const PROGRAM = 'dist/main/main.js'

export const commands = {
  async start(args) {
    await buildIfStale()
    const program = resolve(PROGRAM)
    process.argv = [process.execPath, program, ...args]
    await import(program)
  },

  /** Types, lint and format, side by side. */
  async check() {
    const results = await Promise.all([
      tool('tsc', ['-p', 'tsconfig.main.json']),
      tool('tsc', ['-p', 'tsconfig.renderer.json']),
      tool('tsc', ['-p', 'tsconfig.tests.json']),
      tool('biome', ['check', '--error-on-warnings', '--max-diagnostics=50', '.']),
    ])
    if (results.some(code => code !== 0)) process.exit(1)
  },

  async test(args) {
    if (!args.length) await commands.check()
    await buildIfStale()
    process.exit(await tool('vitest', ['run', ...args]))
  },

  async dev(args) {
    const { develop } = await import('./dev.mjs')
    await develop(PROGRAM, args)
  },

  /** A fresh profile and a model service on this machine: the program answers without an account. */
  async try(args) {
    await buildIfStale()
    const profile = mkdtempSync(join(tmpdir(), 'parlane-try-'))
    const service = spawn(process.execPath, ['--import', 'tsx', 'tests/services/model-service.ts'], {
      stdio: ['ignore', 'pipe', 'inherit'],
    })
    const origin = await firstAddress(service)
    console.log(
      `A model service answers at ${origin}. Any key that looks like one will do: or-demo-demo-demo-demo-demo`,
    )
    const env = { ...process.env, PARLANE_ORVENNA_ORIGIN: origin }
    const code = await started(
      spawn(process.execPath, [PROGRAM, `--user-data-dir=${profile}`, ...args], { stdio: 'inherit', env }),
    )
    service.kill()
    rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
    process.exit(code)
  },

  async bench(args) {
    await buildIfStale()
    process.exit(await tool('tsx', ['bench/run.ts', ...args]))
  },

  async soak(args) {
    await buildIfStale()
    process.exit(await tool('tsx', ['tests/soak/run.ts', ...args]))
  },
}

/** Runs one of the installed tools and gives its exit code. */
const tool = (name, args) =>
  started(spawn(`node_modules/.bin/${name}`, args, { stdio: 'inherit', shell: process.platform === 'win32' }))

const started = child =>
  new Promise((resolve, reject) => {
    child.once('error', reject).once('exit', code => resolve(code ?? 1))
  })

function firstAddress(child) {
  return new Promise((resolve, reject) => {
    let text = ''
    child.stdout.on('data', data => {
      text += data
      const address = /http:\/\/[\w.:]+/.exec(text)
      if (address) resolve(address[0])
    })
    child.once('exit', () => reject(new Error('The model service could not start.')))
  })
}
