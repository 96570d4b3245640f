/*
 * Runs the picture viewer on a real page, opened through the ui store as the program does it, next
 * to a text field that had the focus before. The tests cover the size at which a picture is shown,
 * the ways to close the viewer, moving through a gallery and a picture that can't be read.
 * `beforeEach` sets a window of 1000 by 600, on which the expected sizes and click positions
 * depend.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createTestApplication } from '../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { storage } from '../../../platform/storage'
import { type PictureShow, uiStore } from '../../../platform/ui-state/ui-store'
import { findAccessibilityFaults, showOnPage } from '../theme/test-page'
import { PictureViewer } from './picture-viewer'

const viewer = page.getByRole('dialog')
const field = page.getByRole('textbox')
const show = (picture: PictureShow['picture'], extraButtons?: PictureShow['extraButtons']) =>
  uiStore.getState().setPictureShow({ picture, extraButtons })

function draw(width: number, height: number): string {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  canvas.getContext('2d')?.fillRect(0, 0, width, height)
  return canvas.toDataURL('image/png')
}

beforeEach(async () => {
  await page.viewport(1000, 600)
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
  showOnPage(
    <>
      <input aria-label="Message" />
      <PictureViewer />
    </>,
  )
  await field.click()
})

// The viewer keeps a twentieth of the window free on each side, which leaves 900 by 540. The large
// one is scaled by min(900 / 2000, 540 / 1000) = 0.45 to 900 by 450; the small one isn't enlarged.
test.each([
  ['a large one', 2000, 1000, 900, 450],
  ['a tall one', 100, 5400, 10, 540],
  ['a wide one', 9000, 100, 900, 10],
  ['a small one', 20, 10, 20, 10],
])(
  '%s is seen whole, and Escape leads back to what people typed',
  async (_, width, height, shownWidth, shownHeight) => {
    show({ url: draw(width, height) })
    const size = () => {
      const box = viewer.element().querySelector('img.pswp__img')?.getBoundingClientRect()
      return box && [Math.round(box.width), Math.round(box.height)]
    }
    await expect.element(viewer).toBeVisible()
    await expect.poll(size).toEqual([shownWidth, shownHeight])
    // Sent in one go: the letters reach the field only if it has the focus again as soon as the
    // viewer starts to close.
    await userEvent.keyboard('{Escape}next')
    await expect.element(field).toHaveValue('next')
    await expect.element(viewer).not.toBeInTheDocument()
    expect(uiStore.getState().pictureShow).toBeNull()
  },
)

test('a stored picture stays until people click beside it, or on a button', async () => {
  // Only the part after the comma is stored, so this also needs `blobToDataUrl` to cope with a
  // blob that lacks the head of a data URL.
  const [, bare = ''] = draw(400, 400).split(',')
  vi.spyOn(storage, 'getBlob').mockResolvedValueOnce(bare)
  show({ storageKey: 'picture:old' })
  await expect.element(viewer).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])
  // The picture is 400 wide and centred, so it spans 300 to 700: 500 lies on it, 20 beside it.
  await viewer.click({ position: { x: 500, y: 300 } })
  await expect.element(viewer).toBeVisible()
  await viewer.click({ position: { x: 20, y: 300 } })
  await expect.element(viewer).not.toBeInTheDocument()

  const onClick = vi.fn()
  // The mocked read was good for one call. This time the blob comes from the query cache, which
  // keeps it under its key.
  show({ storageKey: 'picture:old' }, [{ icon: 'Use it', onClick }])
  await viewer.getByRole('button', { name: 'Use it' }).click()
  expect(onClick).toHaveBeenCalledOnce()
  await expect.element(viewer).not.toBeInTheDocument()
})

test('people go on to the next picture, and save the one that they see', async () => {
  const saved = vi.spyOn(platform.exporter, 'exportImageFile').mockResolvedValue()
  const gallery = [{ url: draw(300, 300) }, { url: draw(200, 100) }]
  // The viewer finds where to start with `indexOf`, so this has to be the very object in the
  // gallery, not a copy.
  uiStore.getState().setPictureShow({ picture: gallery[0] as { url: string }, gallery })
  await expect.element(viewer).toBeVisible()
  await userEvent.keyboard('{ArrowRight}')
  await expect.element(viewer.getByText('2 / 2')).toBeVisible()
  await viewer.getByRole('button', { name: 'Download' }).click()
  expect(saved).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^image_/), gallery[1]?.url)
  await expect.element(viewer).toBeVisible()
})

test('a picture that is gone says so', async () => {
  show({ storageKey: 'picture:gone' })
  await expect.element(page.getByText('Preview not available')).toBeVisible()
  await viewer.getByRole('button', { name: 'Close' }).click()
  await expect.element(viewer).not.toBeInTheDocument()
})
