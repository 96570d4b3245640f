// A model has pictures made: people pay once, and for just what they have seen.
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ImageGenerationApprovalDetails } from '../../../../shared/session/message'
import { createTestApplication } from '../../../application/test-application'
import { imageGenerationStore } from '../../../engine/pictures/current-generation'
import { currentModelFactory } from '../../../models/dependencies/create-model'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { storage } from '../../../platform/storage'
import { executeParlaneCli } from './parlane-cli'

/**
 * Each call of this mock stands for one paid order, so its call count is what the tests on paying
 * twice look at.
 */
const paint = vi.fn()
let sessionId = ''

beforeEach(async () => {
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
  rendererApplication.settings.updateSettings({ providers: { openai: { apiKey: 'k' } } })
  sessionId = (await rendererApplication.sessions.createSession({ name: 'Kites', messages: [] })).id
  // The order matters: gpt-image-2 comes first, so it is also what an open choice would be
  // completed with.
  const imageModels = ['gpt-image-2', 'gpt-image-1'].map(modelId => ({ modelId, modelName: modelId, type: 'image' }))
  const manifest = { data: { groupName: 'openai', models: [], imageModels } }
  // A new Response is made for each request, because a response body can be read only once.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json(manifest))
  vi.spyOn(platform, 'getConfig').mockResolvedValue({ uuid: '' } as never)
  vi.spyOn(platform, 'getPlatform').mockResolvedValue('linux')
  vi.spyOn(platform, 'getVersion').mockResolvedValue('1')
  vi.spyOn(currentModelFactory, 'createModel').mockResolvedValue({ paint } as never)
  paint.mockReset().mockResolvedValue([])
})
afterEach(async () => {
  // Generation goes on after the command has returned. Disposing of the application before the
  // shared store is free would let one test's work run into the next.
  await vi.waitFor(() => expect(imageGenerationStore.getState().currentGeneratingId).toBeNull())
  rendererApplication.dispose()
})

/**
 * The model is named loosely on purpose: the approval must hold the resolved id "gpt-image-2", and
 * the comparison after it must use that id too.
 */
const KITE = ['--prompt', 'A kite', '--model', 'GPT Image 2']

/** Runs it as often as asked: first unapproved, and then as people have approved it. */
function generate(words: string[], toolCallId: string, approvalDetails?: ImageGenerationApprovalDetails) {
  // The reply id is the same for every call here, while toolCallId varies. Only the latter tells
  // one order from another.
  const call = {
    sessionId,
    toolCallId,
    replyCallId: 'call_0',
    approved: approvalDetails !== undefined,
    approvalDetails,
  }
  return executeParlaneCli({ argv: ['image', 'generate', ...words] }, { call })
}

async function approve(words: string[], toolCallId: string): Promise<ImageGenerationApprovalDetails> {
  // An unapproved order ends by throwing, so the error itself is the value to look at. Had the
  // call returned an answer instead, the check of the name would fail.
  const pause = await generate(words, toolCallId).catch(error => error)
  expect(pause).toMatchObject({ name: 'AppActionApprovalPausedError', toolCallId, action: 'image.generate' })
  return pause.details
}

test('people approve a request once, however often its call runs, and the chat is told by the id that it knows', async () => {
  const details = await approve(KITE, 'a')
  expect(details).toMatchObject({ provider: 'openai', modelId: 'gpt-image-2', count: 1, billing: 'provider' })
  expect(paint).not.toHaveBeenCalled()
  // Both runs may pass the first lookup while storage is still being read, so this also exercises
  // the second lookup, right before an order starts. The same record id in both answers shows that
  // they share one order.
  const results = await Promise.all([generate(KITE, 'a', details), generate(KITE, 'a', details)])
  const { recordId } = results[0]
  expect(results).toEqual([1, 2].map(() => expect.objectContaining({ ok: true, accepted: true, recordId })))
  // This run carries no approval and names no model. The model is taken from the earlier order, so
  // the prompt is the difference that is noticed.
  expect(await generate(['--prompt', 'A boat'], 'a')).toMatchObject({ error: expect.stringContaining('was reused') })
  await vi.waitFor(() => expect(paint).toHaveBeenCalledTimes(1))

  // After a restart only what is stored is left.
  const key = (id: string) => `parlane-cli:image-generation-execution:${sessionId}:${id}`
  // Copying the marker to an id that this page has not run imitates the restart: nothing is in
  // flight under "restarted", so the answer must come from storage.
  await storage.setItemNow(key('restarted'), await storage.getItem(key('a'), null))
  await vi.waitFor(() => expect(imageGenerationStore.getState().currentGeneratingId).toBeNull())
  // Even without approval the earlier record is returned rather than a new question asked.
  // Painting gave no pictures, and its record is expected to have ended as an error.
  expect(await generate(KITE, 'restarted')).toMatchObject({ ok: true, restored: true, recordId, status: 'error' })
  expect(paint).toHaveBeenCalledTimes(1)
  expect(await executeParlaneCli({ argv: ['image', 'history'] })).toMatchObject({ items: [{ id: recordId }] })
})

test.each<[string, string[], object?]>([
  ['another prompt', ['--prompt', 'A boat']],
  ['more pictures', [...KITE, '--count', '4']],
  ['another shape', [...KITE, '--aspect-ratio', '3:2']],
  ['another model', ['--prompt', 'A kite', '--model', 'gpt-image-1']],
  ['a card that hides the costs', KITE, { billing: undefined }],
])('what people have approved buys nothing else (%s)', async (_, words, seen = {}) => {
  // The last row changes the card instead of the words: without its billing field it no longer
  // equals what getBilling gives for this provider.
  const details = { ...(await approve(KITE, 'b')), ...seen }
  expect(await generate(words, 'b', details)).toMatchObject({
    ok: false,
    error: 'The image request changed after approval. Ask the user to review it again.',
  })
  expect(paint).not.toHaveBeenCalled()
})

test('a request that had to wait for another one can be tried again', async () => {
  const [first, second] = [await approve(KITE, 'c'), await approve(KITE, 'd')]
  let finish = () => {}
  // The promise stays open until finish is called, which keeps the first record current while the
  // second call is tried. The executor runs at once, so finish is already replaced when this line
  // is done.
  paint.mockReturnValueOnce(new Promise<string[]>(resolve => (finish = () => resolve([]))))
  await generate(KITE, 'c', first)
  // The refused call must leave neither an entry in flight nor a marker, or the last try below
  // would get the old failure or a restored record instead of a new order.
  expect(await generate(KITE, 'd', second)).toMatchObject({ ok: false, error: expect.stringContaining('Please wait') })
  await vi.waitFor(() => expect(paint).toHaveBeenCalledTimes(1))
  finish()
  await vi.waitFor(() => expect(imageGenerationStore.getState().currentGeneratingId).toBeNull())
  expect(await generate(KITE, 'd', second)).toMatchObject({ ok: true, accepted: true })
})

// Each call is unapproved, so a valid request would pause for approval. Getting a usage answer
// shows that the arguments are checked before that. The long prompt is just one character over the
// limit.
test.each([
  [[], 'Missing --prompt.'],
  [['--prompt', 'x'.repeat(8001)], 'Prompt must be at most 8000 characters.'],
  [['A', 'kite', '--count', '5'], '--count must be between 1 and 4.'],
  [['A', 'kite', '--style', 'wild'], '--style must be vivid or natural.'],
])('a wrong request asks nobody (%#)', async (words, error) =>
  expect(await generate(words, 'e')).toMatchObject({ ok: false, kind: 'usage', error }),
)

test('without a model the answer leads to the settings', async () => {
  // With no provider set up the catalog has nothing to offer, so completing the open choice fails
  // before people are asked.
  rendererApplication.settings.updateSettings({ providers: {} })
  expect(await generate(['A', 'kite'], 'f')).toMatchObject({ ok: false, error: expect.stringContaining('Settings') })
})
