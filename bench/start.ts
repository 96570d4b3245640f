// How long people wait until they can write, against the same browser that opens an empty page.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findChromium } from '../scripts/chromium.mjs'
import { MESSAGE_BOX_READY } from '../src/renderer/application/start-up/typed-ahead'
import { startProgram } from '../tests/app/program'
import type { Ratio } from './ratio'

const ROUNDS = 7

export default async function bench(): Promise<Ratio[]> {
  const folder = mkdtempSync(join(tmpdir(), 'parlane-bench-'))
  const times: { typed: number; box: number; browser: number }[] = []
  // The first round makes both profiles and does not count.
  for (let round = 0; round <= ROUNDS; round++) {
    // Browser and program take turns, so that a slow spell of the machine touches both. Each keeps
    // its own profile through all eight rounds, of which seven count.
    const browser = await startBrowser(join(folder, 'browser'))
    const program = await measureProgram(join(folder, 'program'))
    if (round) times.push({ ...program, browser })
  }
  const [withExamples, without] = await compareFirstStarts(folder)
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  const browser = median(times.map(time => time.browser))
  const compare = (name: string, time: number, limit: number): Ratio => {
    // Both comparisons share one denominator, the median of the empty page: 600 ms against 400 ms
    // gives a ratio of 1.5.
    return { name, ratio: time / browser, limit, detail: `${time.toFixed(0)} ms, empty page ${browser.toFixed(0)} ms` }
  }
  return [
    compare('process start until typed letters count', median(times.map(time => time.typed)), 1.5),
    compare('process start until the message box takes them', median(times.map(time => time.box)), 2),
    {
      name: 'the very first start with example chats, against one without',
      ratio: withExamples / without,
      limit: 1.1,
      detail: `${withExamples.toFixed(0)} ms, without ${without.toFixed(0)} ms`,
    },
  ]
}

/** Each with a profile that has never been used. */
async function compareFirstStarts(folder: string): Promise<[withExamples: number, without: number]> {
  const times: { withExamples: number; without: number }[] = []
  for (let round = 0; round < ROUNDS; round++) {
    // The round is part of the folder's name, because a second start in the same folder would no
    // longer be a first one.
    const { box: withExamples } = await measureProgram(join(folder, `examples-${round}`), true)
    const { box: without } = await measureProgram(join(folder, `none-${round}`))
    times.push({ withExamples, without })
  }
  return [median(times.map(time => time.withExamples)), median(times.map(time => time.without))]
}

/** The page itself knows when; asking it earlier would hold it up. */
async function measureProgram(userData: string, firstStart = false): Promise<{ typed: number; box: number }> {
  // Wall-clock time, as it is compared with the page's `timeOrigin`, which also counts from the
  // epoch. `performance.now()` starts from a different zero in each process.
  const start = Date.now()
  const program = await startProgram({ userData, firstStart })
  // The function yields undefined until the entry exists, and Playwright asks again until it gets
  // a truthy value, here the entry's start time.
  const when = (name: string) =>
    program.page
      .waitForFunction(name => performance.getEntriesByName(name)[0]?.startTime, name)
      .then(entry => entry.jsonValue())
  // The unseen field that takes what people type has the focus with the first picture.
  const [typed = 0, box = 0] = [await when('first-contentful-paint'), await when(MESSAGE_BOX_READY)]
  // Entries count from the page's origin, the result from the start of the process. An origin 300
  // ms after the start and a paint at 120 ms make 420 ms. The page must still be open for this.
  const pageStart = (await program.page.evaluate(() => performance.timeOrigin)) - start
  await program.stop()
  return { typed: pageStart + typed, box: pageStart + box }
}

async function startBrowser(profile: string): Promise<number> {
  // The page's script requests `/called`, and that request ends the measurement: by then the
  // browser has loaded a page and run its code.
  const server = createServer((request, response) => {
    if (request.url === '/called') server.emit('called')
    response.writeHead(200, { 'content-type': 'text/html' }).end('<script>fetch("/called")</script>')
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  // Listens before the browser is started, so the event can't come too early to be heard.
  const called = once(server, 'called')
  const start = performance.now()
  // Without a display the browser runs headless. As root, Chromium refuses to start with its
  // sandbox, hence the last switch.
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
  // The next round uses the same profile, which a browser that is still running would hold.
  await once(child, 'exit')
  // Connections kept alive would otherwise delay the closing of the server.
  server.closeAllConnections()
  server.close()
  return time
}

/**
 * Sorts a copy. Of seven values it takes the one at index 3, and of an even number the upper of
 * the middle two.
 */
const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0
