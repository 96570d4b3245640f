// The keys that people choose are those that work, also while other programs have the focus.
import { expect, onTestFinished, test, vi } from 'vitest'
import { GlobalKeys } from '../../src/main/desktop/shell/linux/global-keys'
import { connectX11 } from '../../src/main/desktop/shell/linux/x11-display'
import { TestId } from '../../src/renderer/ui/test-ids'
import { describeDesktop } from './desktop'
import { startOnDesktop } from './desktop-program'

// On a desktop of its own, a second client takes Ctrl+Space before the program is told to use it,
// so the settings have to report the clash. Once the keys are let go, the same choice has to work
// without being made again. The second half checks that the choice for sending holds in the
// message box.
describeDesktop('chosen keys', () => {
  test('one that another program holds says so and works once it is free, and messages go out as chosen', async () => {
    const { desktop, joinPage } = await startOnDesktop({ withPanel: true })
    // connectX11 is given no address, so DISPLAY has to name the test desktop before the call.
    vi.stubEnv('DISPLAY', desktop.env.DISPLAY)
    const display = await connectX11()
    onTestFinished(() => display.close())
    const other = new GlobalKeys(display)
    expect(await other.grab('Ctrl+Space', () => {})).toBe('works')

    const page = await joinPage()
    const open = () => page.evaluate(() => location.assign('#/about?settings=hotkeys'))
    const choose = async (action: string, keys: string) => {
      await page.getByRole('row', { name: action }).first().getByRole('button').click()
      await page.getByRole('menuitem', { name: keys, exact: true }).click()
    }
    await open()
    await choose('Show/Hide the Application Window', 'Ctrl Space')
    const problem = page.getByText('Another program uses these keys.')
    await problem.waitFor()
    other.releaseAll()
    await choose('Send:', 'Ctrl Shift ⏎')
    await page.keyboard.press('Escape')
    await page.getByRole('dialog').waitFor({ state: 'detached' })
    await open()
    await page.getByRole('table').waitFor()
    // Counted only after the table is there, as zero would also be true of a dialog not yet drawn.
    await expect.poll(() => problem.count()).toBe(0)
    const isShown = async () => (await desktop.findWindow()) !== null
    // Pressed on the desktop and not through the page, so that the keys also arrive while the
    // window is hidden.
    await desktop.press('ctrl+space')
    await expect.poll(isShown).toBe(false)
    await desktop.press('ctrl+space')
    await expect.poll(isShown).toBe(true)

    await page.evaluate(() => location.assign('#/'))
    const box = page.getByTestId(TestId.chat.messageInput)
    await box.fill('One line')
    await box.press('Enter')
    // Sending now needs Ctrl Shift ⏎, so Enter alone adds a line.
    await expect.poll(() => box.inputValue()).toBe('One line\n')
  })
})
