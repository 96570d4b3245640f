// How long people wait for the program, against the same browser that opens an empty page.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findChromium } from '../scripts/chromium.mjs'
import { launch, PAGE_READY } from '../tests/app/program'
import type { Ratio } from './ratio'

const ROUNDS = 7

export default async function bench(): Promise<Ratio[]> {
  const folder = mkdtempSync(join(tmpdir(), 'parlane-bench-'))
  const times: { program: number; browser: number }[] = []
  // The first round makes both profiles and does not count.
  for (let round = 0; round <= ROUNDS; round++) {
    const browser = await startBrowser(join(folder, 'browser'))
    const program = await startProgram(join(folder, 'program'))
    if (round) times.push({ program, browser })
  }
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  const [program, browser] = [median(times.map(time => time.program)), median(times.map(time => time.browser))]
  const detail = `${program.toFixed(0)} ms, empty page ${browser.toFixed(0)} ms`
  return [{ name: "process start until the page's first call", ratio: program / browser, limit: 1.4, detail }]
}

async function startProgram(userData: string): Promise<number> {
  const start = performance.now()
  const program = launch({ userData })
  await program.output(PAGE_READY)
  const time = performance.now() - start
  await program.end('SIGTERM')
  return time
}

async function startBrowser(profile: string): Promise<number> {
  const server = createServer((request, response) => {
    if (request.url === '/called') server.emit('called')
    response.writeHead(200, { 'content-type': 'text/html' }).end('<script>fetch("/called")</script>')
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  const called = once(server, 'called')
  const start = performance.now()
  const child = spawn(findChromium() ?? 'chromium', [
    `--app=http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    `--user-data-dir=${profile}`,
    '--no-first-run',
    '--disable-gpu',
    ...(process.env.DISPLAY ? ['--ozone-platform=x11'] : ['--headless=new']),
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ])
  await called
  const time = performance.now() - start
  child.kill()
  await once(child, 'exit')
  server.closeAllConnections()
  server.close()
  return time
}

const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0
