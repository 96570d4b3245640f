/*
 * Runs the image viewing tool in a real browser, where pictures are really drawn, scaled and
 * decoded, while the platform calls and the blob store are faked. A helper makes a call the way
 * the SDK would and wraps its output in a tool message. The messages then go through
 * `injectImagesIntoStepMessages`, and another helper shortens them to one line of text each for
 * comparing. Both ways of delivering pictures are covered: inside the tool result, and in a user
 * message behind it.
 */
import type { ModelMessage } from 'ai'
import { beforeEach, expect, test, vi } from 'vitest'
import { platform } from '../../../platform/desktop/platform'
import { storage } from '../../../platform/storage'
import { LocalSandboxProvider } from '../../sandbox/sandbox-provider'
import { buildViewImageToolSet } from './view-image-tool'

const stored = new Map<string, string>()
/**
 * Keyed by full path and filled anew before each test, so files added by one test don't reach the
 * next.
 */
let files: Record<string, Uint8Array>

beforeEach(async () => {
  stored.clear()
  files = { '/room/chart.png': await draw(20, 10), '/home/ann/photo.png': await draw(3000, 10) }
  vi.spyOn(storage, 'setBlob').mockImplementation(async (key, text) => void stored.set(key, text))
  const read = async ({ filePath }: { filePath: string }) => {
    const bytes = files[filePath]
    // An unknown path gives a failed result and doesn't throw, which is what the `ENOENT` case
    // below depends on.
    return bytes ? { success: true as const, bytes } : { success: false as const, error: 'ENOENT' }
  }
  vi.spyOn(platform, 'fsReadImage').mockImplementation(read)
  vi.spyOn(platform, 'sandboxInitTemp').mockResolvedValue({
    success: true,
    workingDirectory: '/room',
    acceptedWorkingDirectories: [],
  })
  vi.spyOn(platform, 'sandboxStatus').mockResolvedValue({ workingDirectory: '/room' } as never)
})

async function draw(width: number, height: number): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(width, height)
  canvas.getContext('2d')?.fillRect(0, 0, 1, 1)
  // `convertToBlob` makes a PNG when no type is given, which fits the file names.
  return new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer())
}

/**
 * Every call gives a tool set with its own list of views, so pictures don't carry over between
 * tests.
 */
const build = (toolResultImages: boolean) =>
  buildViewImageToolSet({ sessionId: 'chat', provider: new LocalSandboxProvider(), toolResultImages })

/** One call as the SDK makes it: what it gives, and what the next request holds of it. */
async function view(set: ReturnType<typeof build>, file_path: string, toolCallId = file_path): Promise<ModelMessage> {
  const tool = set.tools.view_image as any
  const output = await tool.execute({ file_path }, { toolCallId })
  const result = { type: 'tool-result' as const, toolName: 'view_image', toolCallId }
  // The model output is made right after the call, while the view still has its picture. The path
  // doubles as call id unless a test passes another.
  return { role: 'tool', content: [{ ...result, output: tool.toModelOutput({ toolCallId, output }) }] }
}

const describe = (messages: ModelMessage[]) =>
  messages.map(({ role, content }) => {
    const parts = (content as any[]).map(part => {
      // A part without `output` stands for itself, so text and image parts of user messages take
      // the same route as tool results.
      const { type, output = part } = part
      if (type !== 'tool-result') return type === 'image' ? 'picture' : part.text
      if (output.type === 'content') return output.value.map((item: any) => item.text ?? 'picture').join(' + ')
      return output.type === 'json' ? `json ${output.value.file_path}` : output.value
    })
    return `${role}: ${parts.join(' | ')}`
  })

test('a picture of the room or of the user reaches the model, scaled and kept', async () => {
  const set = build(true)
  expect(describe([await view(set, 'chart.png'), await view(set, '/home/ann/photo.png')])).toEqual([
    'tool: Viewed image: chart.png + picture',
    'tool: Viewed image: /home/ann/photo.png + picture',
  ])
  expect([...stored.keys()][0]).toMatch(/^picture:view-image:chat:/)
  const image = new Image()
  // A `Map` keeps the order of insertion, so the second value is the photo, 3000 pixels wide
  // before scaling.
  image.src = [...stored.values()][1] ?? ''
  await image.decode()
  expect(image.width).toBe(1567) // rounded down twice
})

test('where results hold no pictures, they follow right after', async () => {
  const set = build(false)
  const messages: ModelMessage[] = [{ role: 'user', content: [{ type: 'text', text: 'Look' }] }]
  // Nothing has been viewed yet, so the very same array must come back, not an equal copy.
  expect(set.injectImagesIntoStepMessages(messages)).toBe(messages)
  messages.push(await view(set, 'chart.png'))
  expect(describe(set.injectImagesIntoStepMessages(messages))).toEqual([
    'user: Look',
    'tool: Viewed image: chart.png. The image is attached in the user message directly after this tool result.',
    'user: [Image from view_image tool: chart.png] | picture',
  ])
})

test.each([true, false])('only the latest five pictures travel along (in results: %s)', async toolResultImages => {
  const set = build(toolResultImages)
  // A picture from an earlier reply, unknown to this tool set's views. It can be found only by its
  // label and by the notice in the tool result before it.
  const earlier: ModelMessage[] = toolResultImages
    ? []
    : [
        {
          role: 'tool',
          content: [
            {
              type: 'tool-result',
              toolName: 'view_image',
              toolCallId: '0',
              output: {
                type: 'text',
                value:
                  'Viewed image: old.png. The image is attached in the user message directly after this tool result.',
              },
            },
          ],
        },
        {
          role: 'user',
          content: [
            { type: 'text', text: '[Image from view_image tool: old.png]' },
            { type: 'image', image: 'x' },
          ],
        },
      ]
  const views: ModelMessage[] = []
  // The service uses the same id for all its calls.
  for (let index = 0; index < 7; index++) {
    files[`/room/${index}.png`] = files['/room/chart.png'] as Uint8Array
    // With one id for all seven calls, order is all that tells them apart. Matching from the front
    // or by id alone would strip the wrong pictures.
    views.push(await view(set, `${index}.png`, 'call_0'))
  }
  const shown = describe(set.injectImagesIntoStepMessages([...earlier, ...views]))
  // Pictures 2 to 6 fill the five places. In the second mode the old one would be the sixth, so it
  // goes, together with its label and its message.
  expect(shown.join('\n').match(/picture/g)).toHaveLength(5)
  expect(shown.filter(text => text.includes('json'))).toEqual(['tool: json 0.png', 'tool: json 1.png'])
  // The earlier tool message stays first, but its notice must no longer announce an attached
  // picture.
  if (!toolResultImages) expect(shown[0]).toMatch(/old\.png\. Image omitted from this replay/)
})

test.each([
  ['none.png', 'ENOENT'],
  ['huge.png', 'Image dimensions are too large (20000x100, up to 2000000 pixels)'],
  ['text.png', 'Failed to inspect image dimensions safely. The file may be corrupted.'],
  ['text.txt', 'Unsupported or unrecognized image format. Supported: png, jpg, webp, gif, bmp, svg.'],
  ['script.svg', 'Failed to decode image. The file may be corrupted or not a valid image.'],
])('%s is refused in words', async (name, message) => {
  const text = (value: string) => new TextEncoder().encode(value)
  // Thirty bytes hold the start of a PNG signature, the width at byte 16 and the height at byte
  // 20, both big-endian as `DataView` writes by default. There is no pixel data, so the refusal
  // has to come from the header: 20,000 x 100 = 2,000,000.
  const huge = new Uint8Array(30)
  huge.set([0x89, 0x50, 0x4e, 0x47])
  new DataView(huge.buffer).setUint32(16, 20_000)
  new DataView(huge.buffer).setUint32(20, 100)
  Object.assign(files, {
    '/room/huge.png': huge,
    '/room/text.png': text('no picture at all'),
    '/room/text.txt': text('no picture at all'),
    '/room/script.svg': text('<svg xmlns="http://www.w3.org/2000/svg"><script>run()</script></svg>'),
  })
  expect(describe([await view(build(true), name)])).toEqual([`tool: Error: ${message}`])
})
