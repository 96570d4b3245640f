// What leaves the machine when something breaks or is used: only with people's consent, and nothing of theirs.
import type { Page } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Message } from '../../src/shared/session/message'
import { type ReportService, startReportService } from '../services/report-service'
import { type Program, startProgram } from './program'
import { storeChats } from './stored-chats'

const PRIVATE = 'Dear doctor, my key is zx81-qwertz-4711 and lies in /home/ann/letters'
/** Of them nothing may be found in what has left. */
const PRIVATE_WORDS = /doctor|zx81|qwertz|\bann\b|letters|chat-0|broken-message/i

let reports: ReportService
let program: Program
let page: Page

beforeAll(async () => {
  reports = await startReportService()
  program = await startProgram({ env: reports.env })
  page = program.page
  // A text part without its text can't be drawn.
  const broken = { id: 'broken-message', role: 'assistant', contentParts: [{ type: 'text' }] } as Message
  const sound = Array.from({ length: 30 }, (_, index): Message => {
    return { id: `m${index}`, role: 'user', contentParts: [{ type: 'text', text: `${PRIVATE}\n\n`.repeat(5) }] }
  })
  await storeChats(page, [{ name: PRIVATE, messages: [...sound, broken] }])
})
afterAll(async () => {
  await program?.stop()
  await reports?.close()
})

async function allow(isAllowed: boolean) {
  await page.evaluate(() => location.assign('#/settings/general'))
  await page.getByRole('checkbox', { name: /anonymous reporting/ }).setChecked(isAllowed)
  await page.evaluate(() => location.assign('#/'))
}

/** Nobody catches these. */
const fail = () =>
  page.evaluate(text => {
    setTimeout(() => JSON.parse(text))
    void Promise.reject(new Error(`Refused: ${text}`))
  }, PRIVATE)

const crashes = () =>
  reports.arrived
    .filter(({ kind }) => kind === 'crash report')
    .map(({ text }) => JSON.parse(text.split('\n')[2] ?? '').tags.error_operation)

test('failures are reported while people allow it, the same one of a message once, and without what they wrote', async () => {
  await fail()
  await expect.poll(() => program.log()).toContain('Unexpected failure in application, unhandledRejection')
  await allow(true)
  await fail()
  await expect.poll(crashes).toEqual(['global', 'unhandledRejection'])

  await page.getByText('Dear doctor').first().click()
  const failure = page.getByRole('alert').filter({ hasText: 'Something went wrong!' })
  await failure.waitFor()
  await expect.poll(crashes).toContain('message-item')
  const sent = crashes().length
  await failure.hover()
  await page.mouse.wheel(0, -20_000)
  await failure.waitFor({ state: 'detached' })
  await page.mouse.wheel(0, 20_000)
  await failure.waitFor()

  await allow(false)
  await fail()
  await allow(true)
  await fail()
  await expect.poll(() => crashes().slice(sent)).toEqual(['global', 'unhandledRejection'])
  expect(reports.arrived.map(({ text }) => text).filter(text => PRIVATE_WORDS.test(text))).toEqual([])
})
