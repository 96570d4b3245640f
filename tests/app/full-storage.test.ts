// Needs a browser of its own: the browser remembers for a while how much room it has last found.
import { join } from 'node:path'
import { chromium } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { findChromium } from '../../scripts/chromium.mjs'
import type { LocalValues } from '../../src/renderer/platform/storage/local-values/local-values'
import { type ModulePage, openModulePage } from './module-page'
import { emptyDisk, fillDisk, mountSmallDisk } from './small-disk'

/**
 * Exists only inside the page, so it may be used only in functions handed to evaluate.
 */
declare const values: LocalValues

let opened: ModulePage
beforeAll(async () => {
  opened = await openModulePage('tests/app/full-storage.page.ts')
})
afterAll(() => opened.close())

test('a write without room says so, and leaves the chat as it was until there is room again', async () => {
  const { page } = opened
  const devtools = await page.context().newCDPSession(page)
  // Called without a number, it lifts the limit again.
  const setQuota = (quotaSize?: number) =>
    devtools.send('Storage.overrideQuotaForOrigin', { origin: new URL(page.url()).origin, quotaSize })
  const write = (length: number) =>
    page.evaluate(async size => {
      const messages = [{ contentParts: [{ type: 'text', text: 'x'.repeat(size) }] }]
      // The failure is turned into text inside the page, with the error's name in front. A write
      // that succeeds gives undefined.
      const failure = await values.set('session:1', { messages }).catch(error => `${error.name}: ${error.message}`)
      // Read back after every try, so each result tells both what the write said and what is
      // stored now.
      const stored = (await values.get('session:1')) as { messages: { contentParts: { text: string }[] }[] }
      return [failure, stored.messages[0]?.contentParts[0]?.text.length]
    }, length)

  // Under a limit of 1,000,000 bytes, 10 characters fit and 3,000,000 do not. The second result
  // still has length 10, so the refused write neither emptied nor cut the chat.
  await setQuota(1_000_000)
  expect(await write(10)).toEqual([undefined, 10])
  expect(await write(3_000_000)).toEqual([
    'QuotaExceededError: Storage is full. Delete some old conversations or large attachments, or free up device space, then try again.',
    10,
  ])
  await setQuota()
  // The same write that was refused above now passes, so the refusal has left nothing blocked.
  expect(await write(3_000_000)).toEqual([undefined, 3_000_000])
})

test('a full disk is named, and what waits for it is stored when there is room again', async ({ skip }) => {
  const disk = mountSmallDisk(skip)
  // The profile lies on the small disk, so what this browser stores competes with the filling for
  // the same room.
  const browser = await chromium.launchPersistentContext(join(disk, 'profile'), { executablePath: findChromium() })
  const page = await browser.newPage()
  // The page comes from the server that beforeAll opened, but its storage belongs to this other
  // browser.
  await page.goto(opened.page.url())
  const write = (length: number) =>
    page.evaluate(size => {
      // Takes the fourth character of numbers such as "0.k3f", here "3". A number too short to
      // have one adds nothing, so the text may be slightly shorter than size.
      const text = Array.from({ length: size }, () => Math.random().toString(36)[3]).join('') // can't be compressed
      return values.set('text', text).catch(error => error.message)
    }, length)
  /** Again before each try, as the browser also clears up behind itself. */
  const writeWith = (room: number, length: number) => {
    fillDisk(disk, room)
    return write(length)
  }
  try {
    expect(await write(10_000)).toBeUndefined()
    const refusal = /^Parlane cannot save to your disk. Free up some space/
    // With about 1,000,000 left, a text of 3,000,000 can't fit. Polling goes on until the
    // browser's refusal is the one for a full disk.
    await expect.poll(() => writeWith(1_000_000, 3_000_000)).toMatch(refusal)
    emptyDisk(disk)
    // Now nothing is left at all, so even 50,000 characters are refused, and with the other
    // message.
    await expect.poll(() => writeWith(0, 50_000)).toMatch(/^Storage is full/)
    // Not filled again before this try: the refusal has to last by itself until the disk is
    // emptied.
    expect(await write(50_000)).toMatch(/^Storage is full/)
    emptyDisk(disk)
    // The same page writes again without being loaded anew.
    expect(await write(50_000)).toBeUndefined()
  } finally {
    // Also after a failed check, as the browser would otherwise keep running with its profile open
    // on the small disk.
    await browser.close()
  }
})
