// Profiles of older versions, opened in the real window.
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from 'playwright'
import { expect, onTestFinished, test } from 'vitest'
import { TestId } from '../../src/renderer/ui/test-ids'
import { createOlderData, OLD_KEYS, SHOWN_OLD_CHATS } from '../services/older-data'
import { until } from './desktop'
import { browserWithPort, freePort, launch } from './program'
import { findProgram } from './restarted-program'

test.runIf(process.platform === 'linux').each([5, 9] as const)(
  'a profile of version %i opens with all chats, in their order, after one restart, and its keys are encrypted',
  async version => {
    const userData = mkdtempSync(join(tmpdir(), 'parlane-test-'))
    onTestFinished(() => rmSync(userData, { recursive: true, force: true, maxRetries: 5 }))
    const file = join(userData, 'config.json')
    writeFileSync(file, JSON.stringify(createOlderData(version)))

    const page = await openAfterRestart(userData)
    const chats = page.getByTestId(TestId.sidebar.sessionItem)
    // The text of an item can have more lines than the name, so only the first line counts.
    const readNames = async () => (await chats.allInnerTexts()).map(text => text.split('\n')[0])
    await expect.poll(readNames).toEqual(SHOWN_OLD_CHATS)
    await chats.getByText('Trips').click()
    await page.getByText('All about Trips.').waitFor()

    // The file is read after a chat has been shown, when the older data has been taken over.
    // Neither keys nor chat texts may stand in it as plain text.
    const text = readFileSync(file, 'utf8')
    for (const key of Object.values(OLD_KEYS)) expect(text).not.toContain(key)
    expect(text).not.toContain('All about Trips')
    // The page still gets the keys in readable form, which shows that they were encrypted and not
    // lost.
    const settings = await page.evaluate(() => parlaneBridge?.invoke('getSettings'))
    const keys = Object.values(settings?.providers ?? {}).map(({ apiKey }) => apiKey)
    expect(keys).toEqual(expect.arrayContaining(Object.values(OLD_KEYS)))
  },
)

/** The program starts itself again, without this test for a parent. */
async function openAfterRestart(userData: string): Promise<Page> {
  // The port is fixed before the start because the second process is no child of this test and can
  // be reached only over it.
  const port = await freePort()
  const first = launch({ userData, env: { PARLANE_BROWSER: browserWithPort(userData, port) } })
  await first.ended
  const id = await until(async () => findProgram(userData))
  onTestFinished(async () => {
    process.kill(id)
    // The hook that removes the folder was registered earlier and so runs after this one, when the
    // process is gone.
    await until(async () => findProgram(userData) === undefined)
  })
  // Connections are refused until the browser listens; null makes the wait go on instead of
  // failing.
  const browser = await until(() => chromium.connectOverCDP(`http://127.0.0.1:${port}`).catch(() => null))
  return until(async () => browser.contexts()[0]?.pages()[0])
}
