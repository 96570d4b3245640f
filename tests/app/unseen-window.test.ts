/*
 * Creates a window on a real X display and checks that it has no visible area until its reveal
 * function is called. Two connections play the two sides: one belongs to the code under test, the
 * other stands for the browser that creates, maps and shapes the window. The measure throughout is
 * the bounding width from the shape extension: 200 is the whole window, 0 is nothing to see.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Shape } from 'x11'
import { prepareUnseen } from '../../src/main/desktop/shell/linux/unseen-window'
import { ask, connectX11 } from '../../src/main/desktop/shell/linux/x11-display'
import { describeDesktop, startDesktop } from './desktop'

/** What the test asks of the package, and the program does not. */
interface Windows {
  AllocID(): number
  CreateWindow(window: number, parent: number, x: number, y: number, width: number, height: number): void
}
interface Extents {
  QueryExtents(window: number, done: (error: Error | null, found: { bounding: { width: number } }) => void): void
}

describeDesktop('a new window', () => {
  test('is out of sight until it is revealed, also when the browser gives it a shape', async () => {
    const desktop = await startDesktop(400, 300)
    onTestFinished(() => desktop.stop())
    vi.stubEnv('DISPLAY', desktop.env.DISPLAY)
    const [display, browser] = await Promise.all([connectX11(), connectX11()])
    onTestFinished(() => {
      for (const { close } of [display, browser]) close()
    })
    const shape = await ask<Shape & Extents>(done => browser.client.require('shape', done as never))
    const windows = browser.client as unknown as Windows
    const window = windows.AllocID()
    windows.CreateWindow(window, browser.root, 0, 0, 200, 100)
    const measure = async () =>
      (await ask<{ bounding: { width: number } }>(done => shape.QueryExtents(window, done))).bounding.width
    expect(await measure()).toBe(200)

    const reveal = (await prepareUnseen(display))(window)
    await expect.poll(measure).toBe(0)
    browser.client.MapWindow(window)
    // A mask of 0 removes the shape, which by itself would give the window its 200 back.
    shape.Mask(shape.Op.Set, shape.Kind.Bounding, window, 0, 0, 0)
    await expect.poll(measure).toBe(0)
    reveal()
    await expect.poll(measure).toBe(200)
  })
})
