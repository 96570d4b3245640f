// What leaves the machine when something breaks or is used: only with people's consent, and nothing of theirs.
import type { Page } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Message } from '../../src/shared/session/message'
import { type ReportService, startReportService } from '../services/report-service'
import { type Program, startProgram } from './program'
import { storeChats } from './stored-chats'

/**
 * It serves as message, chat name and error text, so a leak by any of these ways is found by
 * `PRIVATE_WORDS`.
 */
const PRIVATE = 'Dear doctor, my key is zx81-qwertz-4711 and lies in /home/ann/letters'
/** Of them nothing may be found in what has left. */
const PRIVATE_WORDS = /doctor|zx81|qwertz|\bann\b|letters|chat-0|broken-message/i

/** As the client's queue holds them. */
const MOST_REPORTS_AT_ONCE = 64

/**
 * The service asks for this through a callback, so a test can silence it while it runs.
 */
let isSilent = false
let reports: ReportService
let program: Program
let page: Page

// Both tests share this program and its list of reports. They therefore clear the list or count
// from a remembered length.
beforeAll(async () => {
  reports = await startReportService(undefined, () => isSilent)
  program = await startProgram({ env: reports.env })
  page = program.page
  // A text part without its text can't be drawn.
  const broken = { id: 'broken-message', role: 'assistant', contentParts: [{ type: 'text' }] } as Message
  // Thirty long messages stand before the broken one, so it can be scrolled out of the page and
  // drawn anew.
  const sound = Array.from({ length: 30 }, (_, index): Message => {
    return { id: `m${index}`, role: 'user', contentParts: [{ type: 'text', text: `${PRIVATE}\n\n`.repeat(5) }] }
  })
  const code: Message = {
    id: 'code',
    role: 'user',
    contentParts: [{ type: 'text', text: `\`\`\`sh\n${PRIVATE}\n\`\`\`` }],
  }
  await storeChats(page, [
    { name: PRIVATE, messages: [...sound, broken] },
    { name: 'Code of Ann', messages: [code] },
  ])
})
afterAll(async () => {
  await program?.stop()
  await reports?.close()
})

/**
 * Only the hash changes, so the page isn't loaded again and keeps what it remembers of earlier
 * failures.
 */
async function allow(isAllowed: boolean) {
  await page.evaluate(() => location.assign('#/settings/general'))
  await page.getByRole('checkbox', { name: /anonymous reporting/ }).setChecked(isAllowed)
  await page.evaluate(() => location.assign('#/'))
}

/** Nobody catches these. */
const fail = () =>
  page.evaluate(text => {
    // The timer throws after `evaluate` has returned, so the error reaches the page as uncaught
    // and is reported as 'global'. The rejection beside it becomes 'unhandledRejection'.
    setTimeout(() => JSON.parse(text))
    void Promise.reject(new Error(`Refused: ${text}`))
  }, PRIVATE)

/**
 * The third line of a crash report's text holds the JSON with its tags.
 */
const crashes = () =>
  reports.arrived
    .filter(({ kind }) => kind === 'crash report')
    .map(({ text }) => JSON.parse(text.split('\n')[2] ?? '').tags.error_operation)

test('failures are reported while people allow it, the same one of a message once, and without what they wrote', async () => {
  reports.arrived.length = 0
  await allow(false)
  await fail()
  // The log proves that the failure was handled while reporting was off. Only then is it allowed,
  // and just the second pair may arrive.
  await expect.poll(() => program.log()).toContain('Unexpected failure in application, unhandledRejection')
  await allow(true)
  await fail()
  await expect.poll(() => crashes().toSorted()).toEqual(['global', 'unhandledRejection'])

  await page.getByText('Dear doctor').first().click()
  const failure = page.getByRole('alert').filter({ hasText: 'Something went wrong!' })
  await failure.waitFor()
  await expect.poll(crashes).toEqual(expect.arrayContaining(['message-item', 'message-ways']))
  const sent = crashes().length
  await failure.hover()
  // Scrolling far up takes the broken message out of the page, and scrolling back makes it fail
  // again. The slice from `sent` on shows that this adds no report.
  await page.mouse.wheel(0, -20_000)
  await failure.waitFor({ state: 'detached' })
  await page.mouse.wheel(0, 20_000)
  await failure.waitFor()

  // Of these two rounds only the second may arrive: two reports, not four.
  await allow(false)
  await fail()
  await allow(true)
  await fail()
  await expect.poll(() => crashes().slice(sent).toSorted()).toEqual(['global', 'unhandledRejection'])
  expect(listPrivate()).toEqual([])
})

test('what people use is told while they allow it, and a service that does not answer holds up nobody', async () => {
  const names = () => reports.arrived.filter(({ kind }) => kind !== 'crash report').map(({ title }) => title)
  const copy = page.getByRole('button', { name: 'copy', exact: true }).first()
  await allow(false)
  await page.getByText('Code of Ann').first().click()
  const before = names().length
  await copy.click()
  await allow(true)
  await page.getByText('Code of Ann').first().click()
  await copy.click()
  // The code was copied twice, but the first time without consent.
  await expect.poll(() => names().filter(name => name.startsWith('copy_code_click'))).toHaveLength(1)
  await expect
    .poll(() => names().slice(before).join())
    .toContain('pageview at http://parlane.localhost/#/session/:sessionId')
  expect(listPrivate()).toEqual([])

  // From here on requests still arrive and are recorded, but get no answer. Of the 60 clicks
  // below, 20 are expected to come through.
  isSilent = true
  const answered = names().length
  await copy.evaluate(async (button: HTMLElement) => {
    for (let click = 0; click < 60; click++) {
      button.click()
      await new Promise(resolve => setTimeout(resolve, 10))
    }
  })
  await expect.poll(() => names().length - answered).toBe(20)

  const reported = crashes().length
  await page.evaluate(() => {
    // Each failure has its own timer and its own text, so none stops the next and no two are
    // alike.
    for (let failure = 0; failure < 100; failure++) {
      setTimeout(() => {
        throw new Error(`Failure ${failure}`)
      })
    }
  })
  await expect.poll(() => crashes().length - reported).toBeGreaterThanOrEqual(MOST_REPORTS_AT_ONCE)
  await page.getByTestId('message-input').fill('Still here')
  await allow(false)
  // The poll above accepts 64 or more. After further work on the page it must still be exactly 64,
  // so 36 of the 100 were dropped.
  expect(crashes().length - reported).toBe(MOST_REPORTS_AT_ONCE)
})

/**
 * Gives whole texts instead of a count, so a failed expectation shows what got out.
 */
const listPrivate = () => reports.arrived.map(({ text }) => text).filter(text => PRIVATE_WORDS.test(text))
