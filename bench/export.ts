// What it costs to write a chat as a page, against the plain rendering of its texts.
import { chromium } from 'playwright'
import { findChromium } from '../scripts/chromium.mjs'
import type { ExportBenchmark } from './export.page'
import type { Ratio } from './ratio'
import { servePage } from './serve-page'

declare const benchmark: ExportBenchmark

const MESSAGES = 2000

export default async function bench(): Promise<Ratio[]> {
  const server = await servePage('bench/export.page.tsx')
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const page = await browser.newPage()
    await page.goto(server.address)
    await page.evaluate(() => benchmark.export(10)) // reads the code that comes later
    const ours = await page.evaluate(count => benchmark.export(count), MESSAGES)
    const floor = await page.evaluate(count => benchmark.render(count), MESSAGES)
    const detail = `${(ours / 1000).toFixed(1)} to ${(floor / 1000).toFixed(1)} s`
    return [
      {
        name: 'a page of 2,000 messages, to the plain rendering of their texts',
        ratio: ours / floor,
        limit: 1.5,
        detail,
      },
    ]
  } finally {
    await browser.close()
    server.close()
  }
}
