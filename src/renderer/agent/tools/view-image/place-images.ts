// Every picture travels again with each request of a reply, so only the latest do. The others are told by their path.
import type { ModelMessage, ToolModelMessage, ToolResultPart, UserModelMessage } from 'ai'
import {
  buildViewImageUserMessage,
  VIEW_IMAGE_TOOL_NAME,
  viewImageAttachmentNotice,
  viewImageUserMessageLabel,
} from '../../../core/agent-texts/view-image'
import { changeItems } from '../../../core/change-items'
import type { View } from './view-image-tool'

/**
 * Shared by the views of this reply and by the final pass over the whole conversation.
 */
const MOST_IMAGES = 5

/** The same list when there is nothing to change, and the same messages: what they cost is remembered by object. */
export function placeViewedImages(
  messages: ModelMessage[],
  views: readonly View[],
  toolResultImages: boolean,
): ModelMessage[] {
  if (views.length === 0) return messages
  // Views stand in the order in which they were recorded, so the last five are the newest. With
  // seven views, the first two lose their picture.
  const recent = new Set(views.slice(-MOST_IMAGES))
  // This changes the shared `View` objects, not copies, so the base64 data can be freed. From then
  // on `toModelOutput` finds no image for them and answers in plain text.
  for (const view of views) if (!recent.has(view)) view.image = undefined
  const viewOf = matchViews(messages, views)
  const placed = messages.flatMap((message): ModelMessage[] => {
    if (message.role !== 'tool') return [message]
    // Runs after the older images were cleared, so just the recent views of this message add a
    // picture here.
    const shown = message.content.flatMap(part => viewOf.get(part)?.image ?? [])
    // A part of an older view is replaced by its small JSON result: path, storage key and media
    // type. Recent and foreign parts are handed back as the same object, which lets the comparison
    // below keep the message itself.
    const content = changeItems(message.content, part => {
      const view = viewOf.get(part)
      if (!view || recent.has(view) || part.type !== 'tool-result') return part
      return { ...part, output: { type: 'json' as const, value: view.result } }
    })
    const changed = content === message.content ? message : { ...message, content }
    // Pictures of one tool message share a single user message, placed directly behind it.
    // `boundToolResultImages` relies on that position to find them again.
    return shown.length > 0 && !toolResultImages ? [changed, buildViewImageUserMessage(shown)] : [changed]
  })
  // The views alone are within the limit by now, but messages of earlier replies may hold pictures
  // too, and these count towards the same five.
  return boundToolResultImages(placed, MOST_IMAGES)
}

/** By the ids of the calls, from the end on: some services use an id again. */
function matchViews(messages: readonly ModelMessage[], views: readonly View[]): Map<unknown, View> {
  // A copy, because matched views are taken out below and the caller's list must stay whole.
  const waiting = [...views]
  const found = new Map<unknown, View>()
  for (const message of messages.toReversed()) {
    if (message.role !== 'tool') continue
    for (const part of message.content.toReversed()) {
      if (part.type !== 'tool-result' || part.toolName !== VIEW_IMAGE_TOOL_NAME) continue
      // If seven calls share the id `call_0`, the last result takes the last view, the one before
      // it the sixth, and so on. A still older result with that id finds nothing left and stays
      // unmatched.
      const index = waiting.findLastIndex(({ toolCallId }) => toolCallId === part.toolCallId)
      const [view] = index < 0 ? [] : waiting.splice(index, 1)
      if (view) found.set(part, view)
    }
  }
  return found
}

/** Counts those of earlier replies too, the newest first. */
export function boundToolResultImages(messages: ModelMessage[], limit: number): ModelMessage[] {
  // One budget for the whole walk, from the newest message to the oldest. With a limit of 5,
  // `takeRoom` says yes five times and no from then on, without going below zero.
  let room = limit
  const takeRoom = () => room > 0 && room-- > 0
  let dropped: string[] = []
  const bounded: ModelMessage[] = []
  for (const [index, message] of [...messages.entries()].reverse()) {
    // Only a user message right after a tool message can hold viewed pictures; others pass
    // untouched. `index` still refers to the original order, since the entries were numbered
    // before they were reversed.
    if (message.role === 'user' && messages[index - 1]?.role === 'tool') {
      const rest = boundUserMessage(message, takeRoom, path => dropped.push(path))
      if (rest) bounded.push(rest)
    } else if (message.role === 'tool') {
      bounded.push(boundToolMessage(message, takeRoom, dropped))
      // Walking backwards, the user message comes before the tool message that announced its
      // pictures. The paths are therefore collected first, used on that one tool message, and then
      // forgotten, so they can't alter an older one.
      dropped = []
    } else bounded.push(message)
  }
  const isSame =
    bounded.length === messages.length && bounded.toReversed().every((one, index) => one === messages[index])
  return isSame ? messages : bounded.reverse()
}

/** Each picture stands behind its label, and goes with it. */
function boundUserMessage(
  message: UserModelMessage,
  takeRoom: () => boolean,
  drop: (path: string) => void,
): UserModelMessage | undefined {
  if (typeof message.content === 'string') return message
  const parts = message.content
  const gone = new Set<number>()
  // Stops at 1, as a picture needs a label in front of it. `takeRoom` comes last in the condition,
  // so a picture without a label uses up no room and is kept.
  for (let index = parts.length - 1; index > 0; index--) {
    const path = readLabel(parts[index - 1])
    if (parts[index]?.type !== 'image' || path === undefined || takeRoom()) continue
    gone.add(index).add(index - 1)
    drop(path)
  }
  if (gone.size === 0) return message
  const content = parts.filter((_, index) => !gone.has(index))
  // A message that held nothing but dropped pictures and their labels disappears altogether.
  return content.length > 0 ? { ...message, content } : undefined
}

/**
 * The wording around the path is found by building a label for a NUL character and splitting
 * there, so both ends follow `viewImageUserMessageLabel` if its text changes.
 */
const [LABEL_START = '', LABEL_END = ''] = viewImageUserMessageLabel('\0').split('\0')

function readLabel(part: Exclude<UserModelMessage['content'], string>[number] | undefined): string | undefined {
  const text = part?.type === 'text' ? part.text : ''
  const isLabel = text.startsWith(LABEL_START) && text.endsWith(LABEL_END)
  return isLabel ? text.slice(LABEL_START.length, -LABEL_END.length) : undefined
}

/**
 * The parts are reversed so that the newest result gets room first, and turned back at the end.
 * That is why the comparison counts from the end of the original content.
 */
function boundToolMessage(message: ToolModelMessage, takeRoom: () => boolean, dropped: string[]): ToolModelMessage {
  const content = changeItems(message.content.toReversed(), part =>
    part.type === 'tool-result' ? boundResult(part, takeRoom, dropped) : part,
  )
  const isSame = content.every((part, index) => part === message.content.at(-1 - index))
  return isSame ? message : { ...message, content: content.toReversed() }
}

function boundResult(part: ToolResultPart, takeRoom: () => boolean, dropped: string[]): ToolResultPart {
  const { output } = part
  if (output.type === 'content') {
    // Text items stay without asking for room; `image-data` items stay while there is some.
    const value = output.value.filter(item => item.type !== 'image-data' || takeRoom())
    return value.length === output.value.length ? part : { ...part, output: { ...output, value } }
  }
  // The notice promises a picture in the next message. Once that picture is dropped, the text has
  // to say so instead. Each path is used up by one result, so two results with the same path need
  // two dropped pictures.
  const index =
    output.type === 'text' ? dropped.findIndex(path => output.value === viewImageAttachmentNotice(path)) : -1
  const [path] = index < 0 ? [] : dropped.splice(index, 1)
  if (path === undefined) return part
  const value = `Viewed image: ${path}. Image omitted from this replay to keep the request payload bounded.`
  return { ...part, output: { type: 'text', value } }
}
