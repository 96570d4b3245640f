// What a picture behind a chat costs while people scroll: frames on the screen, against the same chat without one.
import type { Page } from 'playwright'
import type { Message } from '../src/shared/session/message'
import { startProgram } from '../tests/app/program'
import { storeChats } from '../tests/app/stored-chats'
import type { Ratio } from './ratio'

const ROUNDS = 8
const SCROLL_MILLISECONDS = 1500

export default async function bench(): Promise<Ratio[]> {
  const program = await startProgram()
  const { page } = program
  try {
    await page.setViewportSize({ width: 1600, height: 1000 })
    await storeChats(page, [{ id: 'long', name: 'Long', messages: createMessages(200) }])
    await storePhoto(page)
    const frames: Record<string, number[]> = { '': [], photo: [] }
    for (let round = 0; round < ROUNDS; round++) {
      for (const [picture, counted] of Object.entries(frames)) counted.push(await countFrames(page, picture))
    }
    const { '': plain = [], photo = [] } = frames
    const [floor, ours] = [median(plain), median(photo)]
    const detail = `${ours} to ${floor} frames in ${SCROLL_MILLISECONDS} ms`
    return [
      { name: 'frames without a picture behind the chat, to those with one', ratio: floor / ours, limit: 1.11, detail },
    ]
  } finally {
    await program.stop()
  }
}

/** As large as those of a phone, with something to see everywhere. */
async function storePhoto(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const canvas = document.createElement('canvas')
    Object.assign(canvas, { width: 4000, height: 3000 })
    const pen = canvas.getContext('2d')
    for (let x = 0; pen && x < 4000; x += 40) {
      for (let y = 0; y < 3000; y += 40) {
        pen.fillStyle = `hsl(${(x * y) % 360} 60% ${(x + y) % 100}%)`
        pen.fillRect(x, y, 40, 40)
      }
    }
    await parlaneBridge?.invoke('setStoreBlob', 'photo', canvas.toDataURL('image/jpeg'))
  })
}

async function countFrames(page: Page, backgroundImageKey: string): Promise<number> {
  const settings = {
    __version: 6,
    languageInited: true,
    language: 'en',
    backgroundImageKey,
    backgroundImageOpacity: 0.6,
  }
  await page.evaluate(
    settings => parlaneBridge?.invoke('setStoreValue', 'settings', settings),
    JSON.stringify(settings),
  )
  await page.reload()
  await page.evaluate(() => location.assign('#/session/long'))
  await page.getByRole('article').first().waitFor()
  if (backgroundImageKey) await page.locator('.background-picture').waitFor({ state: 'attached' })
  await page.waitForTimeout(1000) // What is drawn ahead is no part of it.
  await page.mouse.move(800, 400)
  const browser = page.context().browser()
  await browser?.startTracing(page, {
    categories: ['devtools.timeline.frame', 'disabled-by-default-devtools.timeline.frame'],
  })
  for (const end = Date.now() + SCROLL_MILLISECONDS; Date.now() < end; ) await page.mouse.wheel(0, -60)
  const { traceEvents } = JSON.parse(String(await browser?.stopTracing())) as { traceEvents: { name: string }[] }
  return traceEvents.filter(({ name }) => name === 'DrawFrame').length
}

const median = (values: readonly number[]) => values.toSorted((one, other) => one - other)[values.length >> 1] ?? 0

function createMessages(count: number): Message[] {
  return Array.from({ length: count }, (_, index) => ({
    id: `message-${index}`,
    role: index % 2 ? 'assistant' : 'user',
    contentParts: [{ type: 'text', text: index % 2 ? 'It **depends** on `this`. '.repeat(30) : `Question ${index}?` }],
  }))
}
