// What the tools of a model cost: a command against the same one started directly, and the largest picture that it may see.
import { rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { crc32, deflateSync } from 'node:zlib'
import { TestId } from '../src/renderer/ui/test-ids'
import { ChatPage } from '../tests/app/chat-page'
import { until } from '../tests/app/desktop'
import { buildPageScript } from '../tests/app/page-script'
import { startProgram } from '../tests/app/program'
import { watchQuietly } from '../tests/app/quiet-page'
import { storeChats, WORK_MODE } from '../tests/app/stored-chats'
import { startModelService } from '../tests/services/model-service'
import type { Ratio } from './ratio'
import type { BenchTools } from './tools.page'

const ROUNDS = 40
const LARGEST_SIDE = 5792 // whose square is just within the most pixels
const LONGEST_WORK_MS = 200

type Answer = Awaited<ReturnType<BenchTools['runDirectly']>>

export default async function bench(): Promise<Ratio[]> {
  const program = await startProgram()
  const page = await watchQuietly(program)
  // The braces make the script a block, which keeps its constants out of the page's global scope.
  // `benchTools` is still reachable, because the script assigns it to `globalThis`.
  await page.evaluate(`{${await buildPageScript('bench/tools.page.ts')}}`)
  // `JSON.stringify` turns the text into a literal, so quotes and line breaks in a command survive
  // the way into the evaluated source.
  const call = async (name: keyof BenchTools, text: string) =>
    (await page.evaluate(`benchTools.${name}(${JSON.stringify(text)})`)) as Answer

  const [tool, direct]: [number[], number[]] = [[], []]
  for (let round = 0; round <= ROUNDS; round++) {
    const [ours, bare] = [await call('runThroughTool', 'true'), await call('runDirectly', 'true')]
    // A command that fails may end sooner than one that runs, and its time would distort the
    // medians.
    for (const { result } of [ours, bare])
      if (result.exitCode !== 0) throw new Error(`The command failed: ${JSON.stringify(result)}`)
    if (!round) continue // the first one also makes the room
    tool.push(ours.time)
    direct.push(bare.time)
  }

  // The picture gets a program of its own; this one must not take processor time from it.
  await program.stop()
  const work = await measureLargestPicture()
  const [ours, bare] = [median(tool), median(direct)]
  const [longest = 0, second = 0] = work
  return [
    {
      name: 'a confined `true` through the tool, to the same one started directly',
      ratio: ours / bare,
      limit: 1.3,
      detail: `${ours.toFixed(0)} ms, bare ${bare.toFixed(0)} ms`,
    },
    {
      name: `the longest work of the page for the largest picture, of ${LONGEST_WORK_MS} ms`,
      ratio: longest / LONGEST_WORK_MS,
      limit: 1,
      detail: `longest ${longest.toFixed(0)}, ${second.toFixed(0)} ms`,
    },
  ]
}

/** A model looks at it in the real window, so all that the program does with it counts. */
async function measureLargestPicture(): Promise<number[]> {
  const models = await startModelService({ reply: () => 'I see.' })
  const program = await startProgram({ env: { PARLANE_ORVENNA_ORIGIN: models.origin } })
  await program.page.getByTestId(TestId.chat.messageInput).waitFor()
  await storeChats(program.page, [{ id: 'work', name: 'Work', settings: WORK_MODE }])
  // Beside the profile, not in it. The process id keeps two benchmarks that run at once from
  // writing the same file.
  const picture = join(program.userData, '..', `largest-${process.pid}.png`)
  writeFileSync(picture, makePng(LARGEST_SIDE))

  // Takes the resolver out of the promise, so that calling `look()` later releases the model's
  // answer.
  let look = () => {}
  const isWatched = new Promise<void>(resolve => {
    look = resolve
  })
  // The model holds back its tool call until the page is being watched.
  models.script([{ pause: isWatched }, { toolCall: 'view_image', input: { file_path: picture } }])
  await program.page.evaluate(() => location.assign('#/session/work'))
  await new ChatPage(program.page).send('Look at the picture')
  // Counts the requests that offer tools; others that the program may send would upset the waiting
  // for the first and the second.
  const readAsked = () => models.requests.flatMap(({ asked }) => (asked?.toolNames.length ? asked : []))
  await until(async () => readAsked().length === 1)
  const page = await watchQuietly(program)
  // Sending the message is over by now. The measured span runs from the release of the tool call
  // to the second request, which brings the picture to the model.
  const work = await page.measureWork(async () => {
    look()
    await until(async () => readAsked().length === 2)
  })
  await Promise.all([program.stop(), models.close()])
  rmSync(picture)
  // Without a picture in the second request, the time would be that of a failed look and prove
  // nothing.
  if (!readAsked()[1]?.messages.some(({ pictures }) => pictures)) throw new Error('The model saw no picture')
  return work
}

/** A square of stripes. */
function makePng(side: number): Buffer {
  // Each row of a PNG begins with a byte for its filter, here 0 for none, followed by three bytes
  // a pixel: 1 + 5,792 × 3 = 17,377. The loop starts at 1 to leave that byte alone.
  const row = Buffer.alloc(1 + side * 3, 0)
  for (let x = 1; x < row.length; x++) row[x] = (x * 7) % 251
  // Width and height take the first eight bytes. The last three stay zero: the standard
  // compression and filtering, and no interlacing.
  const header = Buffer.alloc(13)
  header.writeUInt32BE(side, 0)
  header.writeUInt32BE(side, 4)
  header.set([8, 2], 8) // eight bits for each of three colours
  // The list repeats one row without copying it, but `concat` makes about 100 MB of it, so the
  // fastest compression level is used.
  const pixels = deflateSync(Buffer.concat(Array.from({ length: side }, () => row)), { level: 1 })
  const signature = Buffer.from('89504e470d0a1a0a', 'hex')
  return Buffer.concat([signature, makeChunk('IHDR', header), makeChunk('IDAT', pixels), makeChunk('IEND')])
}

function makeChunk(name: string, content = Buffer.alloc(0)): Buffer {
  const body = Buffer.concat([Buffer.from(name), content])
  const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)]
  length.writeUInt32BE(content.length)
  // The checksum covers name and content but not the length, which in turn counts the content
  // alone. `IEND` has none, so its length is 0 and the chunk 12 bytes long.
  check.writeUInt32BE(crc32(body))
  return Buffer.concat([length, body, check])
}

const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0
