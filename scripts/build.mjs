// Builds the page and the main process when their sources are newer than what was built.
import { existsSync, readdirSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const STAMP = 'dist/.built'
const SOURCES = ['src', 'assets', 'vite.config.ts', 'vite.main.config.ts', 'package-lock.json']

export async function buildIfStale() {
  if (existsSync(STAMP) && !SOURCES.some(path => hasNewer(path, statSync(STAMP).mtimeMs))) return
  console.log('Building …')
  await build()
}

export async function build() {
  const started = new Date()
  const vite = await import('vite')
  const common = { logLevel: 'warn' }
  await Promise.all([
    vite.build({ ...common, configFile: 'vite.config.ts' }),
    vite.build({ ...common, configFile: 'vite.main.config.ts' }),
  ])
  writeFileSync(STAMP, '')
  utimesSync(STAMP, started, started) // what changed while we built is newer
}

function hasNewer(path, time) {
  const stat = statSync(path, { throwIfNoEntry: false })
  if (!stat) return false
  if (stat.mtimeMs > time) return true
  return stat.isDirectory() && readdirSync(path).some(name => hasNewer(join(path, name), time))
}
