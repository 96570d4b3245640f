/*
 * Opens the two text dialogs in a real browser and checks what a person sees, reads and copies.
 * The bare import of content-viewer registers both dialogs, so each test can go straight through
 * openDialog with a name. Storage and clipboard are replaced by spies, which decide what the
 * dialog finds and record what it writes. Each test starts with a new application and an empty
 * page.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { createTestApplication } from '../../../../application/test-application'
import { setRendererApplication } from '../../../../platform/application'
import { platform } from '../../../../platform/desktop/platform'
import { findAccessibilityFaults, showOnPage } from '../../theme/test-page'
import './content-viewer'
import { openDialog } from './dialogs'

beforeEach(async () => {
  setRendererApplication(createTestApplication())
  showOnPage(<main />)
  await expect.element(page.getByRole('main')).toBeInTheDocument()
})

/**
 * Locators look the element up when they are used, so these can be made before a dialog is open.
 */
const dialog = page.getByRole('dialog')
const copy = dialog.getByRole('button', { name: 'Copy' })

// 10,000 lines of 33 UTF-16 units and 7 more for the end make 330,007, with a surrogate pair in
// each line that no cut may split.
test('a stored text is read, shown whole and copied, also one of megabytes', async () => {
  const text = `${'A line of a long report, and 🎈.\n'.repeat(10_000)}The end`
  // Only the right key finds the text; a wrong one would end in the notice that there is no
  // content.
  vi.spyOn(platform, 'getStoreBlob').mockImplementation(async key => (key === 'file:a' ? text : null))
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  const title = `File Content: ${'name'.repeat(50)}.pdf`
  void openDialog('content-viewer', { title, storageKey: 'file:a', metadata: [{ label: 'Status', value: 'Indexed' }] })
  // The button is disabled while the text is empty, so this also waits until it has been read.
  await expect.element(copy).toBeEnabled()
  await expect.element(dialog.getByText('Status: Indexed')).toBeVisible()
  const content = dialog.getByRole('region', { name: 'Content' }).element()
  expect(content.textContent).toBe(text)
  // The title holds 200 letters without a blank, which would widen the page if they did not wrap.
  expect(document.documentElement.scrollWidth).toBeLessThanOrEqual(innerWidth)
  expect(await findAccessibilityFaults()).toEqual([])
  await copy.click()
  expect(write).toHaveBeenCalledExactlyOnceWith(text)
})

test('a text runs as its own letters do, whatever the interface does', async () => {
  document.documentElement.dir = 'rtl'
  onTestFinished(() => document.documentElement.removeAttribute('dir'))
  void openDialog('content-viewer', { content: '# Hello' })
  await expect.element(dialog.getByText('# Hello')).toBeVisible()
  const text = dialog.getByText('# Hello').element().firstChild as Text
  const findLeft = (letter: number) => {
    const range = new Range()
    range.setStart(text, letter)
    range.setEnd(text, letter + 1)
    return range.getBoundingClientRect().left
  }
  // The "#" has no direction of its own. Taken from the page it would land to the right of
  // "Hello"; the H makes the text run from left to right, so letter 0 stands left of letter 2.
  expect(findLeft(0)).toBeLessThan(findLeft(2))
})

test('a text that is given is shown without a look into the storage, and one that is lost says so', async () => {
  const read = vi.spyOn(platform, 'getStoreBlob').mockResolvedValue(null)
  const first = openDialog('content-viewer', { content: 'Given', storageKey: 'file:b' })
  await expect.element(dialog.getByText('Given')).toBeVisible()
  expect(read).not.toHaveBeenCalledWith('file:b')
  await dialog.getByRole('button', { name: 'Close' }).last().click()
  // Closing has to resolve the promise of openDialog, or this would wait until the test times out.
  await first

  void openDialog('content-viewer', { storageKey: 'file:b' })
  await expect.element(dialog.getByText('No content available')).toBeVisible()
  await expect.element(copy).toBeDisabled()
})

test('a record is shown and copied as it is kept', async () => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  void openDialog('json-viewer', { title: 'Message Raw JSON', data: { role: 'user', parts: ['Hello'] } })
  await dialog.getByRole('button', { name: 'copy' }).click()
  expect(write).toHaveBeenLastCalledWith('{\n  "role": "user",\n  "parts": [\n    "Hello"\n  ]\n}')
  await expect.element(dialog.getByRole('button', { name: 'copied to clipboard' })).toBeVisible()
})
