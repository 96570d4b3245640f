// Builds the page and the main process when their sources are newer than what was built.
// Every build has a folder of its own, so a program that runs keeps its files while others build.
import { existsSync, mkdirSync, readdirSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const BUILDS = fileURLToPath(new URL('../dist', import.meta.url))
const SOURCES = ['src', 'assets', 'vite.config.ts', 'vite.main.config.ts', 'package-lock.json']
const DAY = 24 * 60 * 60 * 1000

/** Gives the program to start: the main process of a build that is up to date. */
export async function buildIfStale() {
  const [newest] = finishedBuilds()
  if (newest && !SOURCES.some(path => hasNewer(path, newest.time))) return programOf(newest.folder)
  console.log('Building …')
  return build()
}

/** The main process of the newest build, or undefined before the first one. */
export function newestProgram() {
  const [newest] = finishedBuilds()
  return newest && programOf(newest.folder)
}

export const programOf = folder => join(folder, 'main', 'main.js')

export function newBuildFolder() {
  const folder = join(BUILDS, `${new Date().toISOString().replace(/\W/g, '')}-${process.pid}`)
  mkdirSync(folder, { recursive: true })
  return folder
}

export function outputOf(folder) {
  return {
    page: { configFile: 'vite.config.ts', build: { outDir: join(folder, 'renderer') } },
    main: { configFile: 'vite.main.config.ts', build: { outDir: join(folder, 'main') } },
  }
}

async function build() {
  const started = new Date()
  const folder = newBuildFolder()
  const { page, main } = outputOf(folder)
  const vite = await import('vite')
  await Promise.all([vite.build({ logLevel: 'warn', ...page }), vite.build({ logLevel: 'warn', ...main })])
  writeFileSync(stampOf(folder), '')
  utimesSync(stampOf(folder), started, started) // what changed while we built is newer
  removeOldBuilds()
  return programOf(folder)
}

const stampOf = folder => join(folder, '.built')

/** The complete builds, the newest first. */
function finishedBuilds() {
  if (!existsSync(BUILDS)) return []
  return readdirSync(BUILDS)
    .map(name => join(BUILDS, name))
    .filter(folder => existsSync(stampOf(folder)))
    .map(folder => ({ folder, time: statSync(stampOf(folder)).mtimeMs }))
    .sort((a, b) => b.time - a.time)
}

/** A build goes a day after a newer one took its place: until then a window that is open may load more of it. */
function removeOldBuilds() {
  const dayAgo = Date.now() - DAY
  const finished = finishedBuilds()
  const kept = new Set(
    finished.filter((_, index) => index === 0 || finished[index - 1].time > dayAgo).map(b => b.folder),
  )
  for (const name of readdirSync(BUILDS)) {
    const folder = join(BUILDS, name)
    if (!kept.has(folder) && statSync(folder).mtimeMs < dayAgo) rmSync(folder, { recursive: true, force: true })
  }
}

function hasNewer(path, time) {
  const stat = statSync(path, { throwIfNoEntry: false })
  if (!stat) return false
  if (stat.mtimeMs > time) return true
  return stat.isDirectory() && readdirSync(path).some(name => hasNewer(join(path, name), time))
}
