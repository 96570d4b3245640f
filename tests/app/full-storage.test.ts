// Needs a browser of its own: the browser remembers for a while how much room it has last found.
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { LocalValues } from '../../src/renderer/platform/storage/local-values/local-values'
import { type ModulePage, openModulePage } from './module-page'

declare const values: LocalValues

let opened: ModulePage
beforeAll(async () => {
  opened = await openModulePage('tests/app/full-storage.page.ts')
})
afterAll(() => opened.close())

test('a write without room says so, and leaves the chat as it was until there is room again', async () => {
  const { page } = opened
  const devtools = await page.context().newCDPSession(page)
  const setQuota = (quotaSize?: number) =>
    devtools.send('Storage.overrideQuotaForOrigin', { origin: new URL(page.url()).origin, quotaSize })
  const write = (length: number) =>
    page.evaluate(async size => {
      const messages = [{ contentParts: [{ type: 'text', text: 'x'.repeat(size) }] }]
      const failure = await values.set('session:1', { messages }).catch(error => `${error.name}: ${error.message}`)
      const stored = (await values.get('session:1')) as { messages: { contentParts: { text: string }[] }[] }
      return [failure, stored.messages[0]?.contentParts[0]?.text.length]
    }, length)

  await setQuota(1_000_000)
  expect(await write(10)).toEqual([undefined, 10])
  expect(await write(3_000_000)).toEqual([
    'QuotaExceededError: Storage is full. Delete some old conversations or large attachments, or free up device space, then try again.',
    10,
  ])
  await setQuota()
  expect(await write(3_000_000)).toEqual([undefined, 3_000_000])
})
