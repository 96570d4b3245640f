/*
 * Closes the program in several states of its page and looks at what survives. In the first test
 * three runs share one data folder, and localStorage carries the evidence from one to the next, so
 * their order matters. The second test keeps its program running and follows a single window from
 * the request to close until the page is gone.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, onTestFinished, test } from 'vitest'
import { startProgram } from './program'

const userData = mkdtempSync(join(tmpdir(), 'parlane-closing-'))
afterAll(() => rmSync(userData, { recursive: true, force: true, maxRetries: 5 }))

test('the window closes after its page has written what waited, and when the page never answers', async () => {
  const first = await startProgram({ userData })
  await first.page.evaluate(() => {
    ;(globalThis as any).parlaneBridge.onClosing(async () => {
      // Long enough that a window closing at once would lose the write after it.
      await new Promise(resolve => setTimeout(resolve, 300))
      localStorage.setItem('last words', 'kept')
    })
  })
  await first.stop()

  const second = await startProgram({ userData })
  expect(await second.page.evaluate(() => localStorage.getItem('last words'))).toBe('kept')
  // This promise never settles, so stopping must not depend on it. The pagehide handler overwrites
  // "kept", which shows that the page was still taken down in an orderly way.
  await second.page.evaluate(() => {
    ;(globalThis as any).parlaneBridge.onClosing(() => new Promise(() => {}))
    addEventListener('pagehide', () => localStorage.setItem('last words', 'on the way out'))
  })
  await second.stop()

  const third = await startProgram({ userData })
  expect(await third.page.evaluate(() => localStorage.getItem('last words'))).toBe('on the way out')
  await third.stop()
})

test('where the system draws the frame, too, the window of a page at work waits for the end of it', async () => {
  const { page, stop } = await startProgram()
  onTestFinished(stop)
  const ask = (...call: unknown[]) => page.evaluate(call => (globalThis as any).parlaneBridge.invoke(...call), call)
  await page.evaluate(() => (globalThis as any).parlaneBridge.setWorking(true))
  await ask('window:close')
  // The window loses the focus at once, while its page lives on until the work is over.
  await expect.poll(() => ask('window:is-focused')).toBe(false)
  const closed = page.waitForEvent('close')
  // The page may be gone before it can answer this call, so a failure here is expected.
  void page.evaluate(() => (globalThis as any).parlaneBridge.setWorking(false)).catch(() => {})
  await closed
})
