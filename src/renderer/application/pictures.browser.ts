// People pay for each picture: one wish is one order, and nothing that is ready gets lost. Through the program's own
// services and storage, with a hosted service that loses answers.
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { repeatWhileEachWriteFails } from '../../../tests/each-write-fails'
import { answers, blobs, doors } from '../../../tests/page-writes'
import { createPictureTasks } from '../../../tests/services/picture-tasks'
import type { ImageGeneration } from '../../shared/session/image-generation'
import { addReference, getChosenReferences, replaceReferences } from '../engine/pictures/chosen-references'
import { cancelGeneration, imageGenerationStore } from '../engine/pictures/current-generation'
import { deleteRecord } from '../engine/pictures/delete-record'
import {
  resumeGeneration,
  retryGeneration,
  type StartedGeneration,
  startImageGeneration,
} from '../engine/pictures/make-pictures'
import { createRecord } from '../engine/pictures/picture-records'
import { currentModelFactory } from '../models/dependencies/create-model'
import { IMAGE_GENERATION_POLL_INTERVAL_MS } from '../models/hosted/image-tasks'
import { type RendererApplication, setRendererApplication } from '../platform/application'
import { platform } from '../platform/desktop/platform'
import { createRendererApplication } from './renderer-application'

const tasks = createPictureTasks(() => 'https://pictures.example')
/**
 * Hands a request to the fake service, for both ways of sending. The service is asked before the
 * loss is raised, so an order whose answer gets lost has still been recorded. Only requests with a
 * body, which are the orders, pass through confirm; polls come back unchanged.
 */
const answer = (url: string, body?: unknown) => {
  const {
    isLost,
    status = 200,
    body: content,
  } = tasks.answer(new URL(url).pathname, JSON.parse(String(body ?? '{}'))) ?? {}
  if (isLost) throw new TypeError('Failed to fetch')
  const whole = { status, text: JSON.stringify(content) }
  return body ? { ...whole, ...confirm(whole.text) } : whole
}

/** What arrives in place of the answer to an order. */
let confirm: (text: string) => { status?: number; text?: string } = () => ({})

/** Holds back what the service says to an order. */
let delivery: Promise<unknown> | undefined
let unread = ''
// The order is recorded before the wait, so tests can see it in tasks.ordered while its answer is
// held back. The text becomes readable only when the answer is released.
answers['desktop-direct-request:start'] = async ({ url, body }) => {
  const { status, text } = answer(url, body)
  await delivery
  unread = text
  return { status, statusText: '', headers: [['content-type', 'application/json']], hasBody: true }
}
// The first read returns the whole text and empties it, and the next one reports the end.
answers['desktop-direct-request:read'] = () => {
  const chunk = new TextEncoder().encode(unread)
  unread = ''
  return chunk.length ? { done: false, chunk } : { done: true }
}
answers['desktop-direct-request:cancel'] = () => {}

let application: RendererApplication

beforeAll(async () => {
  // The real timer is kept before the stub replaces it. Pauses from the poll interval up to 5000
  // ms shrink to 5 ms, while all other times stay as they are, so longer time limits do not run
  // out early.
  const wait = globalThis.setTimeout
  const isPause = (time = 0) => time >= IMAGE_GENERATION_POLL_INTERVAL_MS && time <= 5000
  vi.stubGlobal('setTimeout', (run: () => void, time?: number) => wait(run, isPause(time) ? 5 : time))
  // Requests that go through fetch carry no body on to the fake service, so confirm and delivery
  // do not touch them.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async input => {
    const { status, text } = answer(String(input))
    return new Response(text, { status, headers: { 'content-type': 'application/json' } })
  })
  application = createRendererApplication()
  setRendererApplication(application)
  await application.bootstrap()
  application.settings.updateSettings({ serviceKey: 'k' })
})
afterAll(() => application.dispose())
// One application serves all tests, so the orders and the faults of the service are reset here.
// Records and stored pictures stay from test to test.
beforeEach(() => {
  tasks.ordered.length = 0
  tasks.pace = 20
  tasks.losesAnswer = () => false
  delivery = undefined
  confirm = () => ({})
})

const wish = {
  prompt: 'A kite',
  referenceImages: [],
  model: { provider: 'parlane-ai', modelId: 'brush' },
  imageGenerateNum: 3,
}
const read = (id: string) => platform.getImageGenerationStorage().getById(id)
const isOrdered = () => vi.waitFor(() => expect(tasks.ordered).toHaveLength(1))
/**
 * Retries are awaited through the store, because the tests get no completion promise from them as
 * they do from a start.
 */
const isIdle = () => vi.waitFor(() => expect(imageGenerationStore.getState().currentGeneratingId).toBeNull())

test('however often people click and answers get lost, a wish is ordered once and gets its pictures', async () => {
  let count = 0
  // Every second answer is lost: the first arrives, the second does not, and so on. Polling has to
  // survive that.
  tasks.losesAnswer = () => ++count % 2 === 0
  // All three starts are made before any of them can finish. The first one wins, and the others
  // must be rejected, not queued.
  const [first, ...others] = await Promise.allSettled([1, 2, 3].map(() => startImageGeneration(wish)))
  expect(others.map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  const record = first?.status === 'fulfilled' ? await first.value.completion : null
  expect(record).toMatchObject({ status: 'done', taskId: tasks.ordered[0]?.id })
  expect(record?.generatedImages).toHaveLength(3)
  expect(tasks.ordered).toHaveLength(1)
})

test('an order whose answer is lost is not sent again, and people read what another try may cost', async () => {
  tasks.losesAnswer = () => true
  const { completion } = await startImageGeneration(wish)
  // The completion resolves with a record that holds the error; it does not reject. The one order
  // shows that nothing was sent again.
  expect(await completion).toMatchObject({ status: 'error', error: expect.stringContaining('pay for it twice') })
  expect(tasks.ordered).toHaveLength(1)
})

// In each row the service has already taken the order when its answer is spoiled. Neither broken
// JSON nor a status of 504 proves that nothing was ordered, so both must lead to the warning about
// paying twice.
test.each([
  ['ends early', (text: string) => ({ text: text.slice(0, 30) })],
  ['is that of a gateway', () => ({ status: 504, text: '<html>Gateway Time-out</html>' })],
  ['is that of a gateway that speaks JSON', () => ({ status: 504, text: '{"message":"Endpoint request timed out"}' })],
])('people read what another try may cost, too, when the answer to an order %s', async (_, arrives) => {
  confirm = arrives
  const { completion } = await startImageGeneration(wish)
  expect(await completion).toMatchObject({ status: 'error', error: expect.stringContaining('pay for it twice') })
  expect(tasks.ordered).toHaveLength(1)
})

test('an order whose answer has words that nobody knows still gets its pictures', async () => {
  // Only the answer to the order has the unknown word. The task id in it is still good, so polling
  // can go on from there.
  confirm = text => ({ text: text.replace('"processing"', '"queued"') })
  const { completion } = await startImageGeneration(wish)
  expect(await completion).toMatchObject({ status: 'done', taskId: tasks.ordered[0]?.id })
})

test('who cancels an order can still have its pictures, and the next wish has its own', async () => {
  let deliver = () => {}
  delivery = new Promise<void>(resolve => {
    deliver = resolve
  })
  const { recordId, completion } = await startImageGeneration(wish)
  // Cancelling now falls between the order and its answer, the moment at which the task id could
  // get lost.
  await isOrdered()
  cancelGeneration()
  // The first order already waits on the old promise and stays held back; the next one is answered
  // at once.
  delivery = undefined
  const next = await startImageGeneration({ ...wish, prompt: 'A boat' })
  deliver()
  expect(await completion).toBeNull()
  // The late answer belongs to the cancelled wish and must not push the new one out of its place
  // as the current generation.
  expect(imageGenerationStore.getState().currentGeneratingId).toBe(next.recordId)
  expect(await next.completion).toMatchObject({ status: 'done' })
  // Although cancelled, the record has received its task id from the late answer. That id lets the
  // resume below fetch the pictures without a third order.
  expect(await read(recordId)).toMatchObject({ status: 'generating', taskId: tasks.ordered[0]?.id })
  expect(await resumeGeneration(recordId)).toMatchObject({ status: 'done' })
  expect(tasks.ordered).toHaveLength(2)
})

test('another try first asks for what was ordered, and orders no more than what is missing', async () => {
  // The service does not know this task id, so a retry finds nothing to fetch and has to order all
  // three pictures.
  const lost = await createRecord({ ...wish, status: 'error', error: 'Network Error', taskId: 'unknown' })
  const { completion } = await startImageGeneration({ ...wish, prompt: 'Fail, kite' })
  const partial = await completion
  expect(partial).toMatchObject({ status: 'error', errorCode: 'image_generation_failed' })
  // The service delivers two of the three pictures for this prompt before it reports the failure.
  expect(partial?.generatedImages).toHaveLength(2)

  // The service went on after the connection was gone for good.
  const ready = await createRecord({ ...wish, status: 'error', error: 'Network Error', taskId: tasks.ordered[0]?.id })
  // The record has no pictures yet, but its task has two. The retry fetches these first and then
  // orders the one that is missing, hence the quantities 3 and 1.
  await retryGeneration(ready.id)
  await isIdle()
  expect((await read(ready.id))?.generatedImages.slice(0, 2)).toEqual(partial?.generatedImages)
  const quantities = () => tasks.ordered.map(({ quantity }) => quantity)
  expect(quantities()).toEqual([3, 1])

  await retryGeneration(lost.id)
  await isIdle()
  expect(await read(lost.id)).toMatchObject({ status: 'done' })
  expect(quantities()).toEqual([3, 1, 3])

  const interrupted = await createRecord({ ...wish, imageGenerateNum: 2, status: 'generating' })
  // The first two records are already done, so trying them again must order nothing. The third was
  // left generating without a task id, so both of its pictures are ordered, which adds the 2 at
  // the end.
  for (const { id } of [ready, lost, interrupted]) {
    await retryGeneration(id)
    await isIdle()
    expect(await read(id)).toMatchObject({ status: 'done' })
  }
  expect(quantities()).toEqual([3, 1, 3, 2])
})

// The reference has no picture in storage. Both the hosted service and a model of people's own
// must be left alone, so orders and calls to paint are both checked.
test.each(['parlane-ai', 'openai'])('nobody pays %s for a picture that can’t look like the photo', async provider => {
  const paint = vi.fn()
  vi.spyOn(currentModelFactory, 'createModel').mockResolvedValue({ paint } as never)
  const model = { provider, modelId: 'brush' }
  const { completion } = await startImageGeneration({ ...wish, model, referenceImages: ['picture:gone'] })
  expect(await completion).toMatchObject({ status: 'error', error: expect.stringContaining('no longer available') })
  expect(tasks.ordered).toHaveLength(0)
  expect(paint).not.toHaveBeenCalled()
})

test('what a model of people’s own has painted stays when the rest fails, and another try asks for the rest', async () => {
  const paint = vi.fn()
  vi.spyOn(currentModelFactory, 'createModel').mockResolvedValue({ paint } as never)
  // Delivers one picture through the callback and then fails, so that picture has to be saved
  // before the call as a whole ends.
  paint.mockImplementationOnce(async (_wish, _signal, onImage) => {
    await onImage('data:image/png;base64,AAAA')
    throw new Error('No more paint')
  })
  const { recordId, completion } = await startImageGeneration({ ...wish, model: { provider: 'openai', modelId: 'p' } })
  expect(await completion).toMatchObject({ status: 'error', error: 'No more paint' })
  // Paints as many pictures as it is asked for. With one of three kept, num must be 2, which gives
  // the pictures 0 and 1 after the first one.
  paint.mockImplementationOnce(async ({ num }) =>
    Array.from({ length: num }, (_, index) => `data:image/png;base64,${index}`),
  )
  await retryGeneration(recordId)
  await isIdle()
  const { status, generatedImages = [] } = (await read(recordId)) ?? {}
  expect(status).toBe('done')
  expect(generatedImages.map(key => blobs.get(key))).toEqual(
    ['AAAA', '0', '1'].map(text => `data:image/png;base64,${text}`),
  )
})

test.each(['parlane-ai', 'openai'])(
  'on a full disk a picture of %s is ordered once and kept, or not ordered',
  async provider => {
    // The same picture arrives twice, through the callback and in the returned list, but the
    // record must end up with one.
    const paint = vi.fn(async (_wish, _signal, onImage) => {
      await onImage('data:image/png;base64,AAAA')
      return ['data:image/png;base64,AAAA']
    })
    vi.spyOn(currentModelFactory, 'createModel').mockResolvedValue({ paint } as never)
    const model = { provider, modelId: 'brush' }
    await repeatWhileEachWriteFails(doors, async attempt => {
      // The block runs repeatedly, so both counts start from zero in each round.
      paint.mockClear()
      tasks.ordered.length = 0
      let started: StartedGeneration | undefined
      await attempt(async () => {
        started = await startImageGeneration({ ...wish, model, imageGenerateNum: 1 })
        // The completion may hang until writing works again. The 100 ms limit lets the attempt end
        // anyway, and the completion is awaited after it.
        await Promise.race([started.completion, new Promise(resolve => setTimeout(resolve, 100))])
      })
      // Now there is room.
      const record = await started?.completion
      // The hosted provider adds to the orders and the other one to the calls of paint, so the sum
      // fits both. A start that fails must have cost nothing; one that succeeds must have cost
      // exactly one picture.
      expect(tasks.ordered.length + paint.mock.calls.length).toBe(started ? 1 : 0)
      if (started) expect(record).toMatchObject({ status: 'done', generatedImages: [expect.any(String)] })
    })
  },
)

test('a deleted record takes along what nobody else needs', async () => {
  const keys = ['image-gen:own', 'image-gen:shared', 'image-gen:chosen', 'image-creator-ref:own', 'chat'].map(
    name => `picture:${name}`,
  )
  for (const key of keys) blobs.set(key, 'data:')
  // Of these five, shared is also a reference of a second record, chosen is among the references
  // picked for the next wish, and ofChat has a key without the prefixes of pictures made or
  // uploaded here.
  const [own = '', shared = '', chosen = '', reference = '', ofChat = ''] = keys
  const pictures: Partial<ImageGeneration> = {
    generatedImages: [own, shared, chosen],
    referenceImages: [reference, ofChat],
  }
  const { id } = await createRecord({ ...wish, ...pictures })
  await createRecord({ ...wish, referenceImages: [shared] })
  addReference({ storageKey: chosen, isTempUpload: false })
  await deleteRecord(id)
  // Only own and reference are removed, as nothing else uses them.
  expect(keys.filter(key => blobs.has(key))).toEqual([shared, chosen, ofChat])
  replaceReferences([])
  expect(getChosenReferences()).toEqual([])
  // Clearing the choice does not delete the picture, since it was added with isTempUpload set to
  // false.
  expect(blobs.has(chosen)).toBe(true)
})
