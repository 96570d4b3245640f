/*
 * Turns the parts of a message into what is drawn. A layout puts the parts in order and groups
 * them; when the process is folded, a shorter list takes the place of the groups. Each entry of
 * the chosen list goes through Item, which picks the component for its type. Older thoughts stand
 * above the list, artifacts and the status of tool calls in preparation below it.
 */
import { IconInfoCircle } from '@tabler/icons-react'
import { useMemo } from 'react'
import type { Message, MessageContentPart, MessageImagePart, MessageInfoPart } from '../../../../shared/session/message'
import type { SessionType } from '../../../../shared/session/session'
import { containsText } from '../../../core/format/contains-text'
import type { SessionMode } from '../../../engine/actions/session-mode'
import type { TextValues } from '../../../locales/text-keys'
import { useTranslate } from '../../../locales/translate'
import { useOpenForFoundWords } from '../../render/components/found-words'
import { TestId } from '../../test-ids'
import { PictureRow } from './attachments/message-picture'
import { isProcessCollapsible, ProcessHeader, useProcessTimelineCollapse } from './process-timeline'
import { MessageText } from './timeline/message-text'
import { StepTimelineUI } from './timeline/step-timeline'
import { ToolCallPartUI } from './timeline/tool-call-part'
import { PreparingToolCallStatus } from './timeline-layout/message-status'
import {
  createCollapsedDisplayGroups,
  createMessageTimelineLayout,
  type DisplayItem,
} from './timeline-layout/timeline-layout'
import { MessageArtifactsUI } from './tool-calls/message-artifacts'
import { WorkModeSuggestion } from './work-mode-suggestion'

interface MessageContentProps {
  msg: Message
  sessionId: string
  sessionType: SessionType
  sessionMode: SessionMode
  /** Nothing in it can be answered here. */
  readOnly: boolean
}

/** What a message says, in the order in which it was said. */
export function MessageContent(props: MessageContentProps) {
  const { msg, sessionId, sessionMode } = props
  // Worked out again only when contentParts is another array; parts changed in place would not
  // show.
  const layout = useMemo(() => createMessageTimelineLayout(msg.contentParts), [msg.contentParts])
  const { orderedContentParts, lastStepIndex, groupedContentParts } = layout
  const collapse = useProcessTimelineCollapse(sessionMode, msg)
  const isCollapsible = isProcessCollapsible(msg, layout)
  // Both are needed: the collapse state alone may say "collapsed" for a message that has nothing
  // to fold.
  const isFolded = isCollapsible && collapse.isCollapsed
  // Only steps are folded here, and texts between them.
  useOpenForFoundWords(
    words => isFolded && containsText(words, orderedContentParts.slice(0, lastStepIndex).map(getPartText)),
    collapse.open,
  )
  // The folded list is built from the ordered parts, not from the groups, because lastStepIndex
  // counts in the ordered parts.
  const items = isFolded ? createCollapsedDisplayGroups(orderedContentParts, lastStepIndex) : groupedContentParts
  return (
    <div data-testid={TestId.message.content} className="message-content">
      {isCollapsible && <ProcessHeader msg={msg} parts={orderedContentParts} collapse={collapse} />}
      {/* Old messages keep their thoughts beside their parts. */}
      {msg.reasoningContent && !isFolded && (
        <StepTimelineUI
          message={msg}
          sessionId={sessionId}
          parts={[{ type: 'reasoning', text: msg.reasoningContent }]}
        />
      )}
      {/* An empty message is as high as a line. */}
      {!msg.generating && !msg.error && items.every(isEmptyText) && <p>&nbsp;</p>}
      {items.map((_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: parts are only added at the end
        <Item key={index} items={items} index={index} {...props} />
      ))}
      <MessageArtifactsUI message={msg} sessionId={sessionId} />
      {msg.status?.map((status, index) =>
        // biome-ignore lint/suspicious/noArrayIndexKey: an entry is nothing but its place
        status.type === 'preparing_tool_call' ? <PreparingToolCallStatus key={index} status={status} /> : null,
      )}
    </div>
  )
}

/**
 * Other parts count as empty text in the search for found words. With lastStepIndex 3, parts 0 to
 * 2 are searched, so a match in a text behind the last step doesn't unfold anything.
 */
const getPartText = (part: MessageContentPart) => (part.type === 'text' ? part.text : '')

/**
 * An empty list passes "every" as well, so a message without items also gets its blank line. A
 * text of spaces does not count as empty.
 */
const isEmptyText = (item: DisplayItem) => item.type === 'text' && item.text === ''

/**
 * An item gets the whole list and its place in it, since pictures depend on their neighbours.
 */
interface ItemProps extends MessageContentProps {
  items: DisplayItem[]
  index: number
}

function Item({ items, index, msg, sessionId, sessionType, readOnly }: ItemProps) {
  const item = items[index]
  if (!item) return null
  const text = { sessionId, generating: msg.generating }
  switch (item.type) {
    case 'text':
      return <MessageText text={item.text} uniqueId={`${msg.id}-${index}`} {...text} />
    // A lone thought is drawn as a timeline with one part, so it looks like those in a group.
    case 'reasoning':
      return <StepTimelineUI message={msg} sessionId={sessionId} parts={[item]} />
    case 'step_group':
      return <StepTimelineUI message={msg} sessionId={sessionId} parts={item.parts} />
    case 'tool-call':
      return (
        <ToolCallPartUI part={item} sessionId={sessionId} messageId={msg.id} isGenerating={msg.generating ?? false} />
      )
    case 'info':
      return <Notice {...item} />
    case 'image':
      // Picture chats show all of them together below.
      if (sessionType === 'picture' || items[index - 1]?.type === 'image') return null
      // The first picture of a run draws the whole run, and the others draw nothing. For text,
      // image, image, text, image, index 1 draws two pictures, index 2 none, and index 4 starts a
      // row of its own.
      return <PictureRow parts={getPicturesFrom(items, index)} compact={msg.role === 'user'} />
    case 'agent-mode-suggestion':
      return <WorkModeSuggestion reason={item.reason} sessionId={sessionId} messageId={msg.id} readOnly={readOnly} />
    default:
      return null
  }
}

/** Those that follow each other without a word between them. */
function getPicturesFrom(items: DisplayItem[], start: number): MessageImagePart[] {
  // Finds the first item behind the start that is no picture. When the run reaches the end of the
  // list this is -1, which slice would take as "all but the last", so undefined is passed instead.
  // The caller starts at a picture, so the filter drops nothing and only narrows the type.
  const end = items.findIndex((item, index) => index > start && item.type !== 'image')
  return items.slice(start, end < 0 ? undefined : end).filter(item => item.type === 'image')
}

/**
 * The text comes with the message and is not a fixed key, hence t.any, which also takes the values
 * to fill in.
 */
function Notice({ text, values }: MessageInfoPart) {
  const t = useTranslate()
  return (
    <p className="flex items-start gap-1.5 rounded-sm bg-wash-brand px-2 py-1.5 text-sm text-tint-secondary">
      <IconInfoCircle size={16} className="mt-0.5 shrink-0 text-tint-brand" />
      {t.any(text, values as TextValues | undefined)}
    </p>
  )
}
