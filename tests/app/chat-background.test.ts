// A picture lies behind the chat: everything can be read on it, and nothing cuts it into bands.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { TestId } from '../../src/renderer/ui/test-ids'
import { createMessage } from '../../src/shared/session/message'
import { type Program, startProgram } from './program'
import { storeChats } from './stored-chats'

let program: Program
beforeAll(async () => {
  program = await startProgram()
  // The window is this wide so that a strip at the right stays free of text. The examination reads
  // its line there, at x 2060.
  await program.page.setViewportSize({ width: 2100, height: 800 })
  const messages = [createMessage('user', 'How is the sea?'), createMessage('assistant', 'Calm, and **blue**.')]
  // The last two chats name pictures that must not show: a key under which nothing was stored, and
  // an address of a local file.
  await storeChats(program.page, [
    { id: 'sea', name: 'The sea', messages },
    {
      id: 'own',
      name: 'Own',
      backgroundImage: {
        type: 'url',
        url: 'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg==',
      },
    },
    { id: 'lost', name: 'Lost', backgroundImage: { type: 'storage-key', storageKey: 'nowhere' } },
    { id: 'unsafe', name: 'Unsafe', backgroundImage: { type: 'url', url: 'file:///etc/hostname' } },
  ])
})
afterAll(() => program?.stop())

/** The pictures on which the texts of a mode are hardest to read. */
test.each([
  { theme: 1, color: '#000000', messageLayout: 'left' },
  { theme: 0, color: '#ffffff', messageLayout: 'left' },
  { theme: 0, color: '#ffffff', messageLayout: 'bubble' },
])('$messageLayout over a picture of $color at full strength', async ({ theme, color, messageLayout }) => {
  const { page } = program
  await page.evaluate(
    async ([color, settings]) => {
      // The picture is made in the page and is one plain colour, so any change of colour in the
      // free margin comes from what the program paints over it.
      const canvas = new OffscreenCanvas(40, 30)
      const pen = canvas.getContext('2d')!
      pen.fillStyle = color
      pen.fillRect(0, 0, 40, 30)
      const bytes = new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer())
      // The picture is stored before the settings that name its key. Spreading the bytes into
      // arguments works because so small a picture has few of them.
      await parlaneBridge?.invoke('setStoreBlob', `picture:${color}`, btoa(String.fromCharCode(...bytes)))
      await parlaneBridge?.invoke('setStoreValue', 'settings', settings)
    },
    [
      color,
      JSON.stringify({
        __version: 6,
        languageInited: true,
        language: 'en',
        theme,
        messageLayout,
        backgroundImageKey: `picture:${color}`,
        backgroundImageOpacity: 1,
      }),
    ] as const,
  )
  // The settings were written straight to the store, so the page is loaded anew to take them up.
  await page.reload()
  await page.evaluate(() => location.assign('#/session/sea'))
  await page.getByTestId(TestId.message.item).nth(1).waitFor()
  await page.locator('.background-picture[style*="blob:"]').waitFor({ state: 'attached' })
  // Whatever still fades lies over the colours.
  await page.waitForFunction(() =>
    document.getAnimations().every(({ effect }) => effect?.getComputedTiming().endTime === Number.POSITIVE_INFINITY),
  )
  // Only endless animations are left by now, so the screenshot shows colours that have settled.
  const pixels = (await page.screenshot()).toString('base64')
  // The function is sent to the page as text and runs there. It can use only its argument and what
  // it declares itself, so its helpers have to stay inside it.
  const { unreadable, steps, edge } = await page.evaluate(examine, pixels)
  expect(unreadable).toEqual([])
  expect(steps).toEqual([])
  // The first two digits give the strength of red: 0 for #000000 and 255 for #ffffff. At full
  // strength the margin must come within 8 of that, so hardly anything may veil the picture there.
  expect(Math.abs(edge - Number.parseInt(color.slice(1, 3), 16))).toBeLessThan(8)
})

test('a chat shows its own picture, or else that of all chats, and other pages show none', async () => {
  const { page } = program
  // The order matters. Chats with a picture come again after those without, so a picture that
  // lingers or fails to return is noticed. White is the picture for all chats that the last case
  // above left in the settings.
  const pictures = [
    ['/', 'white'],
    ['/session/own', 'red'],
    ['/session/sea', 'white'],
    ['/session/lost', 'none'],
    ['/session/own', 'red'],
    ['/session/unsafe', 'none'],
    ['/session/sea', 'white'],
    ['/about', 'none'],
  ] as const
  for (const [path, color] of pictures) {
    await page.evaluate(path => location.assign(`#${path}`), path)
    // The layer may change some time after the address does, hence the poll. The path serves as
    // message, to tell which step failed.
    await expect.poll(() => page.evaluate(readPicture), { message: path, timeout: 5000 }).toBe(color)
  }
})

/**
 * Runs in the page and names the picture by a single pixel. Without a layer, or with a layer that
 * has no blob address, the answer is none.
 */
async function readPicture() {
  const layer = document.querySelector('.background-picture')
  const address = layer && getComputedStyle(layer).backgroundImage.match(/blob:[^"]+/)?.[0]
  if (!address) return 'none'
  const picture = await createImageBitmap(await (await fetch(address)).blob())
  const pen = new OffscreenCanvas(1, 1).getContext('2d')!
  // Shifts the picture so that a spot 20 pixels from its right edge, halfway down, falls on the
  // only pixel of the canvas. A picture of 40 by 30 is moved by -20 and -15, which reads its pixel
  // at 20, 15.
  pen.drawImage(picture, 20 - picture.width, -picture.height / 2)
  const [, green = 0] = pen.getImageData(0, 0, 1, 1).data
  // Green alone tells the two apart: white has it at full strength, red hardly at all.
  return green > 200 ? 'white' : 'red'
}

/** In the page, which can read pictures: texts with what is painted around them, and a line down the free margin. */
async function examine(pixels: string) {
  const picture = await createImageBitmap(await (await fetch(`data:image/png;base64,${pixels}`)).blob())
  const pen = new OffscreenCanvas(picture.width, picture.height).getContext('2d', { willReadFrequently: true })!
  // From here on the boxes of the page serve as places in the screenshot, which holds as long as
  // one CSS pixel is one pixel of the picture.
  pen.drawImage(picture, 0, 0)
  const read = (x: number, y: number) => [...pen.getImageData(x, y, 1, 1).data.slice(0, 3)]
  /** What most of a text's box is painted with. */
  const readBackground = (left: number, top: number, width: number, height: number) => {
    const { data } = pen.getImageData(left, top, width, height)
    const counts = new Map<string, number>()
    for (let place = 0; place < data.length; place += 4) {
      const color = data.slice(place, place + 3).join()
      counts.set(color, (counts.get(color) ?? 0) + 1)
    }
    // The commonest colour counts as the background, since letters cover less of their box than
    // what lies around them. With 70 pixels of 0,0,0 and 30 others, the result is [0, 0, 0].
    const [[color] = ['']] = [...counts].sort(([, one], [, other]) => other - one)
    return color.split(',').map(Number)
  }
  // The relative luminance of WCAG: each part is first made linear, then weighted by how bright
  // the eye finds it. Black gives 0 and white gives 1.
  const luminance = (color: number[]) => {
    const [red = 0, green = 0, blue = 0] = color.map(part => {
      const value = part / 255
      return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
    })
    return 0.2126 * red + 0.7152 * green + 0.0722 * blue
  }
  const contrast = (one: number[], other: number[]) => {
    // Sorting puts the darker one first, so the order of the arguments does not matter. Black and
    // white give 1.05 / 0.05 = 21, two equal colours give 1.
    const [dark = 0, light = 0] = [luminance(one), luminance(other)].sort((a, b) => a - b)
    return (light + 0.05) / (dark + 0.05)
  }

  const unreadable: string[] = []
  const walker = document.createTreeWalker(document.querySelector('main') ?? document.body, NodeFilter.SHOW_TEXT)
  const range = document.createRange()
  while (walker.nextNode()) {
    const { data, parentElement } = walker.currentNode as Text
    range.selectNodeContents(walker.currentNode)
    const { left, top, width, height } = range.getBoundingClientRect()
    // Blank and invisible texts have nothing to read. The limit on the width also keeps out empty
    // boxes, for which getImageData would throw.
    if (!data.trim() || !parentElement?.checkVisibility({ opacityProperty: true }) || width < 2) continue
    const background = readBackground(left, top, width, height)
    // A computed colour can come in several notations. Painting one pixel with it and reading that
    // back gives plain numbers, like those of the background.
    pen.fillStyle = getComputedStyle(parentElement).color
    pen.fillRect(0, 0, 1, 1)
    const ratio = contrast(read(0, 0), background)
    // 4.5 is what WCAG asks for normal text. Grey #777777 on white reaches about 4.48 and would be
    // listed.
    if (ratio < 4.5) unreadable.push(`${data}: ${ratio.toFixed(2)}`)
  }

  const margin = innerWidth - 40
  // Compares each pixel of the line with the one below it, from y 60 to 779 in a window 800 high.
  // A slow fade passes, as it changes by no more than 6 from one pixel to the next; the edge of a
  // band does not.
  const steps = Array.from({ length: innerHeight - 80 }, (_, place) => place + 60).filter(y => {
    const [above, below] = [read(margin, y), read(margin, y + 1)]
    return above.some((part, index) => Math.abs(part - (below[index] ?? 0)) > 6)
  })
  // Red alone will do, because the pictures are black or white and have all three parts equal.
  const [edge = 0] = read(margin, innerHeight / 2)
  return { unreadable, steps, edge }
}
