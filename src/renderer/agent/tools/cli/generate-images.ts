// A model has pictures made. People pay for them: they approve exactly what is ordered, and one tool call orders once,
// also when it runs again after the program was killed.
import { once } from 'es-toolkit'
import { z } from 'zod'
import type { ImageGeneration } from '../../../../shared/session/image-generation'
import type { ImageGenerationApprovalDetails } from '../../../../shared/session/message'
import { AppActionApprovalPausedError } from '../../../core/pauses/approvals'
import { imageGenerationStore } from '../../../engine/pictures/current-generation'
import { shouldUseAsyncPath } from '../../../engine/pictures/hosted-pictures'
import { startImageGeneration } from '../../../engine/pictures/make-pictures'
import { queueImageTaskCompletion, queueImageTaskCompletionError } from '../../../engine/pictures/notify-chat'
import { translate } from '../../../locales/translate'
import { type ImageModelEntry, listImageModelCatalog } from '../../../models/hosted/image-model-catalog'
import { rendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { storage } from '../../../platform/storage'
import { keepPageFor } from '../../../platform/work-under-way'
import {
  type CommandCall,
  type CommandResult,
  integerFlag,
  ParlaneCliUsageError,
  type ParsedArguments,
  stringFlag,
} from './command-line'
import { describeRecord } from './describe-record'
import { completeChoice, describeImageModels, findImageModel } from './find-image-model'

const LONGEST_PROMPT = 8000
/**
 * Used for a new order as well as for a repeated call whose pictures are still being made, so both
 * tell the model to wait alike.
 */
const CALLBACK = { mode: 'callback', managedBy: 'parlane', modelShouldPoll: false }

/**
 * A new request usually passes here twice. The first run resolves the model and throws the pause
 * that asks people; the second brings their approval, is compared with it and places the order.
 * Before either happens, a call that has ordered already gets its running result or its stored
 * record back. That lookup has to come before the question and the order, or a repeat would ask or
 * charge again.
 */
export async function generateImages(parsed: ParsedArguments, call: CommandCall | undefined): Promise<CommandResult> {
  if (!call) throw new ParlaneCliUsageError('Image generation requires an active chat session.')
  const wish = readWish(parsed)
  // One listing serves the name lookup, the completion and the final check. A repeated call that
  // names no model can be answered without it.
  const listModels = once(() => listImageModelCatalog())
  const [provider, model] = [stringFlag(parsed, 'provider'), stringFlag(parsed, 'model')]
  const named = provider || model ? findImageModel(await listModels(), { provider, model }) : {}
  // Details count only together with the approved flag. An approved call without details is
  // treated as unapproved and asks again.
  const approved = call.approved ? call.approvalDetails : undefined
  // Names are resolved before the comparison, so "GPT Image 2" is compared as "gpt-image-2" and
  // does not look like a change.
  if (approved && !isApproved({ ...wish, ...named }, approved)) {
    throw new Error('The image request changed after approval. Ask the user to review it again.')
  }

  const key = `${call.sessionId}:${call.toolCallId}`
  // Memory comes first; storage is read only when this page has no entry for the call.
  const marker = inFlight.has(key) ? null : await readMarker(key)
  const earlier = inFlight.get(key)?.signature ?? marker?.signature
  // The approved card decides the model. Without one, a repeated call starts from the model it
  // ordered earlier, overridden by what it names now, so a changed catalog order does not make the
  // same words look like another request.
  const request = await chooseModel(
    wish,
    approved ?? { ...(earlier && readSignature(key, earlier)), ...named },
    listModels,
  )
  // Undefined fields drop out of the JSON text, so a request without shape and style signs only
  // prompt, provider, model id and count.
  const signature = JSON.stringify(request)
  if (earlier !== undefined) checkIsSame(key, earlier, signature)
  // This is looked up afresh because the awaits above give another run of the same call time to
  // start its order.
  const running = inFlight.get(key)
  if (running) return running.result
  if (marker) return restore(marker)

  // Only new orders get this far, so a repeat is still answered after its model has been disabled
  // or has left the catalog.
  await checkModel(request, listModels)
  if (!approved) throw askForApproval(request, call)
  // This is the last look at the abort signal before the order goes out.
  call.abortSignal?.throwIfAborted()
  return startOnce(key, signature, () => order(request, signature, call))
}

type Wish = Pick<ImageGenerationApprovalDetails, 'prompt' | 'count' | 'aspectRatio' | 'style'>

/**
 * The --prompt flag wins over loose words, which are otherwise joined with spaces: A kite becomes
 * "A kite". Everything is validated here, before the catalog is read or people are asked.
 */
function readWish(parsed: ParsedArguments): Wish {
  const prompt = stringFlag(parsed, 'prompt') ?? parsed.positionals.join(' ').trim()
  if (!prompt) throw new ParlaneCliUsageError('Missing --prompt.')
  if (prompt.length > LONGEST_PROMPT) {
    throw new ParlaneCliUsageError(`Prompt must be at most ${LONGEST_PROMPT} characters.`)
  }
  const count = integerFlag(parsed, 'count', { defaultValue: 1, min: 1, max: 4 })
  const style = stringFlag(parsed, 'style')
  if (style !== undefined && style !== 'vivid' && style !== 'natural') {
    throw new ParlaneCliUsageError('--style must be vivid or natural.')
  }
  return { prompt, count, aspectRatio: stringFlag(parsed, 'aspect-ratio'), style }
}

/** Whom people pay besides the hosted service. */
const getBilling = (provider: string) => (shouldUseAsyncPath(provider) ? undefined : 'provider')

/** What the call names is what people have seen, with what it may cost: a chat of others can hold any card. */
const isApproved = (asked: Wish & { provider?: string; modelId?: string }, seen: ImageGenerationApprovalDetails) =>
  asked.prompt === seen.prompt &&
  asked.count === seen.count &&
  asked.aspectRatio === seen.aspectRatio &&
  asked.style === seen.style &&
  (asked.provider ?? seen.provider) === seen.provider &&
  (asked.modelId ?? seen.modelId) === seen.modelId &&
  seen.billing === getBilling(seen.provider)

/** Its JSON text tells one request from another, also in stored markers: the order of the fields stays. */
interface ImageRequest {
  prompt: string
  provider: string
  modelId: string
  count: number
  aspectRatio?: string
  dalleStyle?: ImageGeneration['dalleStyle']
}

async function chooseModel(
  { prompt, count, aspectRatio, style: dalleStyle }: Wish,
  choice: { provider?: string; modelId?: string },
  listModels: () => Promise<ImageModelEntry[]>,
): Promise<ImageRequest> {
  // A choice with both parts is taken as it is, without the catalog; checkModel later makes sure
  // that it exists.
  const isWhole = choice.provider && choice.modelId
  const { provider, modelId } = isWhole ? choice : completeChoice(await listModels(), choice)
  if (!provider || !modelId) {
    throw new ParlaneCliUsageError(`Unable to resolve an image model. ${describeImageModels(await listModels())}`)
  }
  return { prompt, provider, modelId, count, aspectRatio, dalleStyle }
}

async function checkModel(
  { provider, modelId }: ImageRequest,
  listModels: () => Promise<ImageModelEntry[]>,
): Promise<void> {
  // People's exclusions are checked first, so a model they have switched off gets that reason
  // rather than "not available".
  const { providers } = rendererApplication.settings.getSettings()
  if (providers?.[provider]?.excludedModels?.includes(modelId)) {
    throw new ParlaneCliUsageError(`Image model is disabled in settings: ${provider}/${modelId}`)
  }
  const models = await listModels()
  if (models.some(model => model.provider === provider && model.modelId === modelId)) return
  throw new ParlaneCliUsageError(`Image model is not available: ${provider}/${modelId}. ${describeImageModels(models)}`)
}

/**
 * Builds the pause but leaves throwing it to the caller.
 */
function askForApproval(request: ImageRequest, { toolCallId }: CommandCall): AppActionApprovalPausedError {
  const { provider, modelId, prompt, count, aspectRatio, dalleStyle: style } = request
  // Quoting as JSON keeps each value on its own line: a line break in the prompt shows as \n and
  // cannot pass for another line such as "Images: 1".
  const lines = [
    `Provider: ${JSON.stringify(provider)}`,
    `Model: ${JSON.stringify(modelId)}`,
    `Images: ${count}`,
    aspectRatio && `Aspect ratio: ${JSON.stringify(aspectRatio)}`,
    style && `Style: ${JSON.stringify(style)}`,
    `Prompt: ${JSON.stringify(prompt)}`,
  ]
  // The details must hold every field that isApproved compares, billing included, since they are
  // what the approved run is measured against.
  return new AppActionApprovalPausedError({
    toolCallId,
    action: 'image.generate',
    title: translate('Generate image'),
    preview: lines.filter(Boolean).join('\n'),
    details: {
      type: 'image_generation',
      provider,
      modelId,
      prompt,
      count,
      aspectRatio,
      style,
      billing: getBilling(provider),
    },
  })
}

/**
 * Without this a reused call id would silently get the result of a different order.
 */
function checkIsSame(key: string, earlier: string, signature: string): void {
  if (earlier !== signature) throw new Error(`Tool call ${key} was reused with different image arguments.`)
}

/** The calls of this page, which may come twice while the first is on its way. */
const inFlight = new Map<string, { signature: string; result: Promise<CommandResult> }>()
/**
 * A Map keeps insertion order, so the first key is the oldest call. Once dropped, a call that has
 * left a marker is still recognised from storage.
 */
const MOST_IN_FLIGHT = 100

/**
 * Nothing is awaited between the lookup and the entry being set, so of two runs that arrive
 * together the second always finds the first. Adding an await in between would allow two orders.
 */
function startOnce(key: string, signature: string, start: () => Promise<CommandResult>): Promise<CommandResult> {
  const present = inFlight.get(key)
  if (present) {
    checkIsSame(key, present.signature, signature)
    return present.result
  }
  const entry = { signature, result: start() }
  inFlight.set(key, entry)
  const [oldest] = inFlight.keys()
  if (oldest !== undefined && inFlight.size > MOST_IN_FLIGHT) inFlight.delete(oldest)
  // Only a failed order is forgotten; a successful one keeps answering repeats. The comparison
  // spares a newer entry under the same key. The caller still receives the rejection through the
  // promise returned below.
  entry.result.catch(() => {
    if (inFlight.get(key) === entry) inFlight.delete(key) // It may be tried again.
  })
  return entry.result
}

/**
 * Starts the pictures and returns without waiting for them. The chat hears of the outcome later,
 * through the completion promise.
 */
async function order(request: ImageRequest, signature: string, call: CommandCall): Promise<CommandResult> {
  const { prompt, provider, modelId, count, aspectRatio, dalleStyle } = request
  // Two ids are in use: toolCallId keys the marker, while the chat is addressed by the reply id,
  // or by toolCallId where there is none.
  const { sessionId, toolCallId, replyCallId = toolCallId } = call
  const model = { provider, modelId }
  // The chat is told of its call, which it knows by the id that the model has given.
  const target = { sessionId, toolCallId: replyCallId }
  const source = { type: 'parlane_cli', ...target } as const
  const { recordId, startedAt, monitoring, completion } = await startImageGeneration(
    { prompt, referenceImages: [], model, imageGenerateNum: count, aspectRatio, dalleStyle, source },
    {
      // The marker is written when the record is created, not when this function returns, so a
      // later run can find the record even if the program stopped in between. Its key must be
      // built just as in generateImages.
      onRecordCreated: ({ id: recordId, createdAt: startedAt }) =>
        storage.setItemNow(getMarkerKey(`${sessionId}:${toolCallId}`), { version: 1, signature, recordId, startedAt }),
    },
  )
  // Without a record there is nothing to tell. A failure of the generation and one of queueing the
  // message both end in the error notice.
  const telling = completion
    .then(record => record && queueImageTaskCompletion(record, target, startedAt))
    .catch(error => queueImageTaskCompletionError(recordId, startedAt, target, error))
  // A closed window waits for these pictures, and then for the model's word on them. Others can be resumed.
  if (monitoring.mode === 'direct') void keepPageFor(telling)
  // The status is fixed, as the pictures are still to come. An interval is passed on only when the
  // hosted task is polled, and even then the model is told not to poll.
  return {
    accepted: true,
    background: true,
    recordId,
    status: 'pending',
    startedAt,
    model,
    wait: { ...CALLBACK, pollIntervalMs: monitoring.mode === 'polling' ? monitoring.intervalMs : undefined },
    message: 'Image generation is running in the background. End this turn and wait for Parlane to call you back.',
  }
}

/** Tells after a restart what a call has ordered. */
const MarkerSchema = z.object({
  version: z.literal(1),
  signature: z.string(),
  recordId: z.string(),
  startedAt: z.number(),
})
type Marker = z.infer<typeof MarkerSchema>

const getMarkerKey = (key: string) => `parlane-cli:image-generation-execution:${key}`

/**
 * A missing marker gives null, but a malformed one throws. Taking it for missing would let the
 * same call order and charge again.
 */
async function readMarker(key: string): Promise<Marker | null> {
  const stored = await storage.getItem<unknown>(getMarkerKey(key), null)
  if (stored === null) return null
  const { data } = MarkerSchema.safeParse(stored)
  if (!data) throw new Error(`Stored image execution metadata is invalid for tool call ${key}.`)
  return data
}

/**
 * Picks just the model out of a signature; the remaining fields are compared as part of the whole
 * text.
 */
const SignatureSchema = z.object({ provider: z.string(), modelId: z.string() })

/**
 * Text that is no JSON and JSON of the wrong shape both end in the same error, with the original
 * as its cause.
 */
function readSignature(key: string, signature: string) {
  try {
    return SignatureSchema.parse(JSON.parse(signature))
  } catch (cause) {
    throw new Error(`Stored image execution signature is invalid for tool call ${key}.`, { cause })
  }
}

/**
 * Answers from the stored record and never starts an order, even if the record failed or was
 * interrupted.
 */
async function restore({ recordId }: Marker): Promise<CommandResult> {
  const record = await platform.getImageGenerationStorage().getById(recordId)
  if (!record) {
    throw new Error(
      'The image record linked to this approved tool call no longer exists. Start a new request and ask the user to approve it again.',
    )
  }
  const { status, createdAt: startedAt, model, taskId } = record
  const isUnfinished = status === 'pending' || status === 'generating'
  // A callback can be promised only while the store still names this record as generating. After a
  // restart an unfinished record falls through to the messages below.
  if (isUnfinished && imageGenerationStore.getState().currentGeneratingId === recordId) {
    return {
      accepted: true,
      background: true,
      restored: true,
      recordId,
      status: 'pending',
      recordStatus: status,
      startedAt,
      model,
      wait: CALLBACK,
      message: 'This image request is already running. End this turn and wait for the existing Parlane callback.',
    }
  }
  // A finished record, one that can be resumed by its task id, and one that was cut off without an
  // id each get their own advice; none of them is submitted again.
  const message = !isUnfinished
    ? 'This tool call is already linked to the returned image record and was not submitted again.'
    : taskId
      ? 'This image request was already submitted. Do not submit it again or poll it; resume it from the original chat or Image Creator.'
      : 'This image generation was interrupted without a resumable task id. Do not submit it again without new user approval.'
  // No shown flag is passed, so the picture sources themselves are listed, shortened.
  return { restored: true, recordId, ...describeRecord(record), message }
}
