// How the parts of a reply stand on screen: its steps in groups, and what is left of them when they are folded away.
import type {
  MessageContentPart,
  MessageImagePart,
  MessageReasoningPart,
  MessageToolCallPart,
} from '../../../../../shared/session/message'
import { visibleContentParts } from '../../../../core/session/message-text'

/** What the model did on the way to its answer, one step after the other without a word between them. */
export interface StepGroup {
  type: 'step_group'
  parts: StepPart[]
}

export type StepPart = MessageReasoningPart | MessageToolCallPart
export type DisplayItem = MessageContentPart | StepGroup

export interface MessageTimelineLayout {
  orderedContentParts: MessageContentPart[]
  /** The last thought or tool call; -1 without any. */
  lastStepIndex: number
  groupedContentParts: DisplayItem[]
}

/** A text stays where it has appeared, whatever the model does next. */
export function createMessageTimelineLayout(contentParts: MessageContentPart[]): MessageTimelineLayout {
  const orderedContentParts = visibleContentParts(contentParts)
  const lastStepIndex = orderedContentParts.findLastIndex(isThoughtOrToolCall)
  const groupedContentParts: DisplayItem[] = []
  for (const part of orderedContentParts) {
    const previous = groupedContentParts.at(-1)
    if (!isThoughtOrToolCall(part)) groupedContentParts.push(part)
    else if (previous?.type === 'step_group') previous.parts.push(part)
    else groupedContentParts.push({ type: 'step_group', parts: [part] })
  }
  return { orderedContentParts, lastStepIndex, groupedContentParts }
}

/** The answer alone, or the last step of a reply that ends without one. Images are always results. */
export function createCollapsedDisplayGroups(parts: MessageContentPart[], lastStepIndex: number): DisplayItem[] {
  const answer = parts.slice(lastStepIndex + 1)
  if (answer.length > 0) return [...collectImageParts(parts.slice(0, lastStepIndex + 1)), ...answer]
  const last = parts.at(-1)
  if (!last) return []
  const images = collectImageParts(parts.slice(0, -1))
  return [...images, isThoughtOrToolCall(last) ? { type: 'step_group', parts: [last] } : last]
}

export function collectImageParts(parts: MessageContentPart[]): MessageImagePart[] {
  return parts.filter(part => part.type === 'image')
}

export function isThoughtOrToolCall(part: MessageContentPart): part is MessageReasoningPart | MessageToolCallPart {
  return part.type === 'reasoning' || part.type === 'tool-call'
}
