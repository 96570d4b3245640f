/*
 * Drives the real window with pointer gestures on a desktop and with calls over the page's bridge,
 * then polls the geometry that the desktop reports until it fits. One desktop, one profile folder
 * and, up to the last test, one program serve all tests. They run in order, and the later ones
 * begin with whatever place and size the one before has left, which is why they read the geometry
 * first. The last test starts the program anew on the same folder.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Desktop, describeDesktop, startDesktop, until } from './desktop'
import { type Program, startProgram } from './program'

describeDesktop('the window', () => {
  let desktop: Desktop
  let program: Program
  const userData = mkdtempSync(join(tmpdir(), 'parlane-window-'))

  // The order counts: the program needs the environment of the running desktop, and the strip
  // needs the program's page.
  beforeAll(async () => {
    desktop = await startDesktop()
    program = await startProgram({ userData, env: desktop.env })
    await addTitleBar()
  })
  // If the start fails halfway, one of these is still undefined, hence the question marks. The
  // folder goes last, once the program no longer writes to it.
  afterAll(async () => {
    await program?.stop()
    await desktop?.stop()
    rmSync(userData, { recursive: true, force: true, maxRetries: 5 })
  })

  /** A strip of 40 pixels that is there whatever the page shows. */
  const addTitleBar = () =>
    program.page.evaluate(() => {
      const bar = document.createElement('div')
      bar.dataset.titlebar = ''
      // The tests press 20 pixels below the window's top, which is the middle of this strip. It
      // belongs to the loaded page, so a newly started program doesn't have it.
      bar.style.cssText = 'position:fixed; inset:0 0 auto; height:40px; z-index:99999'
      document.body.append(bar)
    })
  // Gives a falsy value while there is no window, so that callers can poll. Only the geometry is
  // copied, as toEqual would also compare other fields.
  const place = async () => {
    const window = await desktop.findWindow()
    return window && { x: window.x, y: window.y, width: window.width, height: window.height }
  }
  // Zeros stand for a missing window, so the comparison that follows fails instead of the
  // destructuring.
  const shown = async () => (await place()) ?? { x: 0, y: 0, width: 0, height: 0 }
  const ask = (...call: unknown[]) =>
    program.page.evaluate(call => (globalThis as any).parlaneBridge.invoke(...call), call)

  test('opens without a frame, in the usual size', async () => {
    const { x, y } = await until(place)
    await expect.poll(place).toEqual({ x, y, width: 1024, height: 768 })
    // The page's own origin and size equal those of the whole window, which leaves no room for a
    // frame.
    expect(await program.page.evaluate(() => [screenX, screenY, innerWidth, innerHeight])).toEqual([x, y, 1024, 768])
  })

  test('moves with its title bar, and resizes at its edges down to the smallest size', async () => {
    const start = await shown()
    const [x, y] = [start.x + 300, start.y + 20]
    // In one go: the browser may still count a second move from where the window was before the first.
    await desktop.drag([x, y], [x + 60, y + 40])
    await expect.poll(place).toEqual({ ...start, x: start.x + 60, y: start.y + 40 })

    const moved = await shown()
    // In a window of 1024 by 768 this is three pixels inside the corner. Pulling it by 100 and 50
    // leaves 924 by 718.
    const [right, bottom] = [moved.x + 1021, moved.y + 765]
    await desktop.drag([right, bottom], [right - 100, bottom - 50])
    await expect.poll(place).toEqual({ ...moved, width: 924, height: 718 })

    // Column 923 is the last of 924. The pointer ends at 20, far below the smallest width, and the
    // window stops at 280 with its height unchanged.
    await desktop.drag([moved.x + 923, moved.y + 300], [moved.x + 500, moved.y + 300], [moved.x + 20, moved.y + 300])
    await expect.poll(place).toEqual({ ...moved, width: 280, height: 718 })
  })

  test('follows a pointer that stands between two pixels, as on an enlarged display', async () => {
    const start = await shown()
    await ask('frame:grab', '', 400.4, 100)
    // The way is 390.8 - 400.4 = -9.6, which makes 10 whole pixels. Rounding both ends first would
    // give 391 - 400, only 9.
    await ask('frame:drag', 390.8, 100)
    await expect.poll(place).toEqual({ ...start, x: start.x - 10 })
  })

  test('a double click on the title bar maximises it, and dragging brings it back under the pointer', async () => {
    const normal = await shown()
    await desktop.doubleClick(normal.x + 100, normal.y + 20)
    await expect.poll(place).toEqual({ x: 0, y: 0, width: 1280, height: 900 })
    expect(await ask('window:is-maximized')).toBe(true)

    await desktop.drag([640, 20], [640, 120])
    // The width is still 280 from the resizing above, so x is 640 - 140 = 500. The pointer held
    // the bar 20 pixels below its top and ends at 120, hence 100.
    await expect.poll(place).toEqual({ ...normal, x: 640 - normal.width / 2, y: 100 })
    expect(await ask('window:is-maximized')).toBe(false)
  })

  test('takes every mode that the page asks for, and tells the page', async () => {
    const normal = await shown()
    const whole = { x: 0, y: 0, width: 1280, height: 900 }
    await program.page.evaluate(() => {
      // Kept on the page's global object, because a later evaluate can't see the variables of this
      // one.
      const told: boolean[] = []
      Object.assign(globalThis, { told })
      ;(globalThis as any).parlaneBridge.onWindowMaximizedChanged((_: object, maximized: boolean) =>
        told.push(maximized),
      )
    })
    await ask('window:maximize')
    await expect.poll(place).toEqual(whole)
    await ask('window:unmaximize')
    await expect.poll(place).toEqual(normal)

    await ask('setFullscreen', true)
    expect(await ask('isFullscreen')).toBe(true)
    await expect.poll(place).toEqual(whole)
    await ask('setFullscreen', false)
    await expect.poll(place).toEqual(normal)

    await ask('window:minimize')
    // A minimised window is still found, only without focus. Were it gone, this would be undefined
    // and not false.
    await expect.poll(async () => (await desktop.findWindow())?.focused).toBe(false)
    await ask('window:unmaximize')
    await expect.poll(async () => (await desktop.findWindow())?.focused).toBe(true)
    await expect.poll(place).toEqual(normal)
    // Only the first two are compared, since the modes after them may tell the page more.
    expect(await program.page.evaluate(() => (globalThis as any).told.slice(0, 2))).toEqual([true, false])
  })

  test('opens again where it was, with all that the page has stored', async () => {
    const before = await shown()
    await program.page.evaluate(() => localStorage.setItem('kept', 'yes'))
    // The maximised round comes last, so the size to return to has to survive a restart as well.
    for (const channel of ['window:unmaximize', 'window:maximize']) {
      await ask(channel)
      await program.stop()
      // Assigned to the shared variable, so that afterAll stops the program that runs by then.
      program = await startProgram({ userData, env: desktop.env })
      expect(await ask('window:is-maximized')).toBe(channel === 'window:maximize')
    }
    await ask('window:unmaximize')
    await expect.poll(place).toEqual(before)
    expect(await program.page.evaluate(() => localStorage.getItem('kept'))).toBe('yes')
  })
})
