// The program as it runs on a desktop: with second starts, links and a tray icon, none of which the QA run mode has.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from 'playwright'
import { onTestFinished } from 'vitest'
import { type Desktop, startDesktop } from './desktop'
import { type Panel, startPanel } from './panel'
import { browserWithPort, freePort, type Launched, launch, PAGE_READY, passOverFirstStart } from './program'

export interface DesktopProgram extends Launched {
  desktop: Desktop
  panel: Panel | null
  /** Joins the page of the window that is open now. */
  joinPage(): Promise<Page>
  /** Starts the program once more, as a click on its icon or on a link does. */
  startAgain(...args: string[]): Launched
  /** How many pages have come up so far. */
  pagesSeen(): number
}

/** Ends with its test. Without a panel nothing shows the tray icon. */
export async function startOnDesktop(options: {
  withPanel: boolean
  env?: Record<string, string>
  /** Stored before the start. */
  settings?: object
}): Promise<DesktopProgram> {
  const userData = mkdtempSync(join(tmpdir(), 'parlane-desktop-'))
  onTestFinished(() => rmSync(userData, { recursive: true, force: true, maxRetries: 5 }))
  if (options.settings) writeFileSync(join(userData, 'config.json'), JSON.stringify({ settings: options.settings }))
  passOverFirstStart(userData)
  const desktop = await startDesktop()
  onTestFinished(() => desktop.stop())
  const panel = options.withPanel ? await startPanel() : null
  onTestFinished(() => panel?.stop())

  const port = await freePort()
  const browser = browserWithPort(userData, port)
  const env = { DBUS_SESSION_BUS_ADDRESS: undefined, ...panel?.env, ...desktop.env, PARLANE_BROWSER: browser }
  const start = (...args: string[]) => {
    const started = launch({ userData, args, env: { ...env, ...options.env } })
    onTestFinished(() => started.end('SIGTERM'))
    return started
  }
  const program = start()
  await program.output(PAGE_READY)
  return {
    ...program,
    desktop,
    panel,
    async joinPage() {
      const page = (await chromium.connectOverCDP(`http://127.0.0.1:${port}`)).contexts()[0]?.pages()[0]
      if (!page) throw new Error('The program has no page')
      page.on('dialog', () => {}) // whoever joins the page would else answer in the program's place
      return page
    },
    startAgain: start,
    pagesSeen: () => program.log().match(new RegExp(PAGE_READY, 'g'))?.length ?? 0,
  }
}
