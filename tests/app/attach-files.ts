// How people hand files to the message box. Playwright itself would hand over copies, which have no path.
import type { CDPSession, Page } from 'playwright'
import { TestId } from '../../src/renderer/ui/test-ids'

/**
 * Each way takes the page and the paths first, so a test can run through all three alike. What
 * follows is optional and differs from way to way.
 */
export const WAYS = { drop, pick, paste }

/**
 * Sends the three events of a drag to the middle of the target: a box at x 100 that is 300 wide is
 * hit at x 250. A target that is not visible has no box, and that ends in an error.
 */
async function drop(page: Page, paths: string[], target = page.locator('.input-card')): Promise<void> {
  const box = await target.boundingBox()
  if (!box) throw new Error('There is nothing to drop files on')
  const client = await page.context().newCDPSession(page)
  const place = { x: box.x + box.width / 2, y: box.y + box.height / 2 }
  const data = { items: [], files: paths, dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await client.send('Input.dispatchDragEvent', { type, ...place, data })
  }
  await client.detach()
}

function pick(page: Page, paths: string[]): Promise<void> {
  return chooseFiles(page, `[data-testid="${TestId.chat.attachmentFileInput}"]`, paths)
}

/** Of any field for files, by its selector. */
export async function chooseFiles(page: Page, selector: string, paths: string[]): Promise<void> {
  const client = await page.context().newCDPSession(page)
  await choose(client, `document.querySelector('${selector}')`, paths)
  await client.detach()
}

/** With a key, that one is pressed in the same moment, before the files come. */
async function paste(page: Page, paths: string[], key?: string): Promise<void> {
  const client = await page.context().newCDPSession(page)
  await choose(client, "globalThis.copied = Object.assign(document.createElement('input'), PICKER)", paths)
  await client.detach()
  await page.getByTestId(TestId.chat.messageInput).evaluate((field, key) => {
    if (key) field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
    const clipboardData = new DataTransfer()
    for (const file of (globalThis as any).copied.files) clipboardData.items.add(file)
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }, key)
}

/**
 * The expression must yield a file input. Its object id is good only in the session that evaluated
 * it, so callers detach afterwards. PICKER stands only in the text from paste; a selector passes
 * through unchanged.
 */
async function choose(client: CDPSession, input: string, files: string[]): Promise<void> {
  const expression = input.replace('PICKER', "{ type: 'file', multiple: true }")
  const { result } = await client.send('Runtime.evaluate', { expression })
  await client.send('DOM.setFileInputFiles', { files, objectId: result.objectId })
}
