// What reading files costs: against the PDF library alone, and in frames that the page misses meanwhile.
import { randomBytes } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { TestId } from '../src/renderer/ui/test-ids'
import { startProgram } from '../tests/app/program'
import { watchQuietly } from '../tests/app/quiet-page'
import { makeDocx, makeXlsx } from '../tests/services/make-archives'
import { makePdf } from '../tests/services/make-pdf'
import type { Ratio } from './ratio'

const ROUNDS = 3
/** A longer stretch of work can be felt. */
const LONGEST_WORK_MS = 50

export default async function bench(): Promise<Ratio[]> {
  const folder = mkdtempSync(join(tmpdir(), 'parlane-bench-'))
  try {
    return [await compareWithLibrary(folder), await measurePage(folder)]
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

async function compareWithLibrary(folder: string): Promise<Ratio> {
  const file = join(folder, 'long.pdf')
  writeFileSync(file, makePdf(makePages(2000)))
  const program = join(dirname(process.env.PARLANE_PROGRAM ?? ''), 'parser-thread.js')
  const times: { ours: number; library: number }[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const library = await measureThread(new Worker(LIBRARY_ALONE, { eval: true, workerData: file }))
    times.push({ library, ours: await measureThread(new Worker(program, { workerData: file })) })
  }
  const ours = Math.min(...times.map(time => time.ours))
  const library = Math.min(...times.map(time => time.library))
  return {
    name: 'a PDF of 2,000 pages, to the library alone',
    ratio: ours / library,
    limit: 1.3,
    detail: `${(ours / 1000).toFixed(1)} s to ${(library / 1000).toFixed(1)} s on the processor`,
  }
}

const LIBRARY_ALONE = `(async () => {
  const { getDocument } = await import('pdfjs-dist/legacy/build/pdf.mjs')
  const data = new Uint8Array(require('node:fs').readFileSync(require('node:worker_threads').workerData))
  const document = await getDocument({ data }).promise
  for (let page = 1; page <= document.numPages; page++) await (await document.getPage(page)).getTextContent()
  require('node:worker_threads').parentPort.postMessage({ result: '' })
})()`

/** On the processor, in milliseconds, until the thread has its text. */
async function measureThread(thread: Worker): Promise<number> {
  const start = process.cpuUsage()
  await new Promise((resolve, reject) => {
    thread.on('error', reject)
    thread.on('exit', () => reject(new Error('The thread ended without a result')))
    thread.on('message', message => 'result' in message && resolve(message))
  })
  const { user, system } = process.cpuUsage(start)
  await thread.terminate()
  return (user + system) / 1000
}

/** People attach as many files as a message takes, one of them very large. */
async function measurePage(folder: string): Promise<Ratio> {
  const files: Record<string, Uint8Array> = {
    'scan.pdf': makePdf(makePages(200), { ballast: randomBytes(48_000_000) }),
  }
  for (let number = 1; number <= 7; number++) {
    files[`report ${number}.pdf`] = makePdf(makePages(30))
    files[`letter ${number}.docx`] = await makeDocx(makePages(30))
  }
  const rows = Array.from({ length: 3000 }, (_, row) => [`Item ${row}`, row, row / 7])
  for (let number = 1; number <= 5; number++) files[`list ${number}.xlsx`] = await makeXlsx({ List: rows })
  const paths = Object.entries(files).map(([name, content]) => {
    writeFileSync(join(folder, name), content)
    return join(folder, name)
  })

  const program = await startProgram()
  await program.page.getByTestId(TestId.chat.messageInput).waitFor()
  const page = await watchQuietly(program)
  const work = await page.measureWork(async () => {
    await page.chooseFiles(`[data-testid="${TestId.chat.attachmentFileInput}"]`, paths)
    await page.evaluate(ALL_READY)
  })
  await program.stop()
  const [longest = 0, second = 0, third = 0] = work
  return {
    name: `the longest work of the page while 20 files are prepared, of ${LONGEST_WORK_MS} ms`,
    ratio: longest / LONGEST_WORK_MS,
    limit: 1,
    detail: `longest ${[longest, second, third].map(time => time.toFixed(0)).join(', ')} ms`,
  }
}

const ALL_READY = `new Promise(resolve => {
  const look = () => {
    const cards = [...document.querySelectorAll('[aria-label*=": "]')].map(({ ariaLabel }) => ariaLabel)
    const ready = cards.filter(label => /^(scan|report|letter|list)/.test(label) && !label.endsWith(': Preparing'))
    if (ready.length < 20) setTimeout(look, 200)
    else resolve(ready)
  }
  look()
})`

function makePages(count: number): string[] {
  const line = 'The heron waits in the shallows until a fish forgets that it is there.'
  return Array.from({ length: count }, (_, page) => Array.from({ length: 42 }, () => `${page} ${line}`).join('\n'))
}
