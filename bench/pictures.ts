/** What a key press in the prompt for pictures costs while twenty cards with pictures of 3 MB load, against an idle page. */
import type { Page } from 'playwright'
import { TestId } from '../src/renderer/ui/test-ids'
import type { ImageGeneration } from '../src/shared/session/image-generation'
import { startProgram } from '../tests/app/program'
import { storePictureRecords } from '../tests/app/stored-pictures'
import type { Ratio } from './ratio'
import { measureTyping, median } from './typing'

const ROUNDS = 5
const CARDS = 20

export default async function bench(): Promise<Ratio[]> {
  const program = await startProgram()
  const { page } = program
  await page.getByTestId(TestId.chat.messageInput).waitFor()
  const size = await storePictures(page, 2 * CARDS)
  await page.setViewportSize({ width: 1200, height: 210 * CARDS }) // Half of the cards are in sight.
  await page.evaluate(() => location.assign('#/image-creator'))
  const list = page.getByRole('complementary')
  const field = page.getByRole('textbox')
  const works: { idle: number; loading: number }[] = []
  for (let round = 0; round <= ROUNDS; round++) {
    await page.reload() // The cards have to be made anew.
    await list
      .getByRole('listitem')
      .nth(CARDS - 1)
      .locator('img')
      .waitFor()
    const { mean: idle } = await measureTyping(field)
    const showOthers = async () => {
      await list.locator('[data-virtuoso-scroller]').evaluate(list => list.scrollTo(0, 1e6))
      await list.getByText('Picture 0').waitFor()
    }
    const { mean: loading } = await measureTyping(field, '', showOthers)
    await list.getByRole('listitem').last().locator('img').waitFor()
    if (round) works.push({ idle, loading }) // The first round also loads what the page needs for drawing.
  }
  await program.stop()

  const [floor, ours] = [median(works.map(({ idle }) => idle)), median(works.map(({ loading }) => loading))]
  return [
    {
      name: `a key press while ${CARDS} cards of ${(size / 1e6).toFixed(1)} MB load, to one on an idle page`,
      ratio: ours / floor,
      limit: 1.5,
      detail: `${ours.toFixed(1)} ms to ${floor.toFixed(1)} ms of work`,
    },
  ]
}

/** Gives the length of one picture, as it is stored. */
async function storePictures(page: Page, count: number): Promise<number> {
  const keys = Array.from({ length: count }, (_, index) => `picture:image-gen:${index}`)
  const records = keys.map((key, index): ImageGeneration => {
    const model = { provider: 'openai', modelId: 'gpt-image-2' }
    const made = {
      model,
      status: 'done',
      referenceImages: [],
      generatedImages: [key],
    } satisfies Partial<ImageGeneration>
    return { id: key, createdAt: index, prompt: `Picture ${index}`, ...made }
  })
  await storePictureRecords(page, records)
  return page.evaluate(async keys => {
    const canvas = new OffscreenCanvas(1536, 1024)
    const pen = canvas.getContext('2d')!
    // Half of each line is noise, which can't be made smaller: it gives a picture the size of a photo.
    const noise = pen.createImageData(768, 1024)
    let value = 1
    for (let place = 0; place < noise.data.length; place++) {
      value = (value * 16807) % 2147483647
      noise.data[place] = place % 4 === 3 ? 255 : value % 256
    }
    pen.putImageData(noise, 0, 0)
    let length = 0
    for (const [index, key] of keys.entries()) {
      pen.fillStyle = `hsl(${index * 18} 60% 50%)`
      pen.fillRect(768, 0, 768, 1024)
      const reader = new FileReader()
      reader.readAsDataURL(await canvas.convertToBlob())
      await new Promise(done => reader.addEventListener('load', done, { once: true }))
      await parlaneBridge?.invoke('setStoreBlob', key, String(reader.result))
      length = String(reader.result).length
    }
    return length
  }, keys)
}
