// What brings the window back while the program runs: these roads are closed in the QA run mode.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Desktop, describeDesktop, startDesktop } from './desktop'
import { type Panel, startPanel } from './panel'
import { type Launched, launch, PAGE_READY } from './program'

describeDesktop('the running program', () => {
  let desktop: Desktop
  let panel: Panel
  let program: Launched
  // Gathers each title seen during the start. Undefined stands for the moments without a window.
  const titles = new Set<string | undefined>()
  const userData = mkdtempSync(join(tmpdir(), 'parlane-outside-'))

  beforeAll(async () => {
    desktop = await startDesktop()
    panel = await startPanel()
    program = launch({ userData, env: { ...desktop.env, ...panel.env } })
    // Looks at the window about every 10 milliseconds until the page is ready: the race yields
    // false when the pause ends first, and true once the output has come. A title that shows
    // briefly in between would escape a single look at the end.
    const ready = program.output(PAGE_READY).then(() => true)
    while (!(await Promise.race([ready, wait(10, false)]))) titles.add((await desktop.findWindow())?.title)
  })
  afterAll(async () => {
    await program?.end('SIGTERM')
    await panel?.stop()
    await desktop?.stop()
    rmSync(userData, { recursive: true, force: true, maxRetries: 5 })
  })

  test('at the very first start the window has the name of the program, and never that of its address', () => {
    // Undefined joins as an empty text, so the time before the window appeared does not disturb
    // either check.
    expect([...titles].join()).toMatch(/Parlane/)
    expect([...titles].join()).not.toMatch(/localhost/)
  })

  /** Starts the program once more, as a click on its icon or on a link does; that start hands over and ends. */
  const startAgain = async (...args: string[]) => {
    // The shared data folder is what leads this start to the running program. With another folder
    // it would be a program of its own and would not end.
    const second = launch({ userData, env: desktop.env, args })
    await second.ended
    expect(second.process.exitCode).toBe(0)
  }
  // Null means that no window is found, false that there is one without the focus. The tests below
  // wait for null as the sign of a hidden window.
  const focused = async () => (await desktop.findWindow())?.focused ?? null

  // The tests from here on build on each other: each expects the window shown and focused, and
  // leaves it that way.
  test('a second start hides the window that has the focus, and the next brings it back to its place', async () => {
    await expect.poll(focused).toBe(true)
    const before = await desktop.findWindow()
    await startAgain()
    await expect.poll(focused).toBe(null)
    await startAgain()
    await expect.poll(focused).toBe(true)
    // Compares the whole description, so place and size must be as before, too.
    expect(await desktop.findWindow()).toEqual(before)
  })

  test('the global shortcut does the same, with any lock key on', async () => {
    await wait(500) // while the window still comes up, which nothing tells from outside, another wish is passed over
    await desktop.press('alt+grave')
    await expect.poll(focused).toBe(null)
    // X reports lock keys as modifiers along with the shortcut, so a grab of the bare combination
    // would miss it while Num Lock is on. The last press turns the lock off again for the tests
    // that follow.
    await desktop.press('Num_Lock')
    await desktop.press('alt+grave')
    await expect.poll(focused).toBe(true)
    await desktop.press('Num_Lock')
  })

  test('a maximised window comes back maximised, and still knows its normal place', async () => {
    const width = async () => (await desktop.findWindow())?.width
    const normal = await desktop.findWindow()
    // A point near the upper edge of the window, where a double click maximises it or brings it
    // back.
    const [x, y] = [(normal?.x ?? 0) + 400, (normal?.y ?? 0) + 20]
    await desktop.doubleClick(x, y)
    await expect.poll(width).toBe(1280)
    await startAgain()
    await expect.poll(focused).toBe(null)
    await startAgain()
    await expect.poll(focused).toBe(true)
    await expect.poll(width).toBe(1280)
    // If hiding and showing had stored the maximised size as the normal one, the window would now
    // stay 1280 wide.
    await desktop.doubleClick(x, y)
    await expect.poll(() => desktop.findWindow()).toEqual(normal)
  })

  test('a link brings the window forward, and opens it when it was closed', async () => {
    // The window has the focus at this point, and a start without a link would hide it. With a
    // link it has to stay in front.
    await startAgain('parlane://mcp/install?server=one')
    await expect.poll(program.log).toContain("hostname: 'mcp', pathname: '/install'")
    expect(await focused()).toBe(true)

    await desktop.press('ctrl+w')
    await expect.poll(focused).toBe(null)
    // No exit code yet: closing the window has left the process running, so the next start still
    // hands its link over.
    expect(program.process.exitCode).toBe(null)

    await startAgain('parlane://provider/import?config=two')
    await expect.poll(program.log).toContain("hostname: 'provider', pathname: '/import'")
    await expect.poll(focused).toBe(true)
  })
})
