// The steps of a reply as a plain stack. Views with the tools' arguments and results take its place with the tools.
import { IconBulb, IconTool } from '@tabler/icons-react'
import { type ReactNode, useState } from 'react'
import type { Message, MessageReasoningPart, MessageToolCallPart } from '../../../../shared/session/message'
import { useTranslate } from '../../../locales/translate'
import { PlainText } from '../../render/markdown/plain-text'
import type { StepPart } from '../timeline-layout/timeline-layout'
import { FoldMark } from './fold-mark'
import { formatElapsedTime, MIN_STEP_DURATION_MS, useThinkingTimer } from './step-timing'

interface StepTimelineUIProps {
  message: Message
  parts: readonly StepPart[]
  /**
   * The index is the place among all the parts given, steps included, not a count of the texts.
   */
  renderText: (text: string, index: number) => ReactNode
}

export function StepTimelineUI({ message, parts, renderText }: StepTimelineUIProps) {
  return (
    <div className="flex flex-col gap-2">
      {parts.map((part, index) => {
        // Texts are left to the caller, who decides how they are drawn; thoughts and tool calls
        // are drawn here.
        if (part.type === 'text') return renderText(part.text, index)
        // biome-ignore-start lint/suspicious/noArrayIndexKey: steps are only added at the end
        if (part.type === 'reasoning') return <ReasoningStep key={index} message={message} part={part} />
        return <ToolCallStep key={index} part={part} />
        // biome-ignore-end lint/suspicious/noArrayIndexKey: see above
      })}
    </div>
  )
}

/** The thoughts behind a reply, folded away. Old messages keep them beside their parts. */
export function ReasoningStep({ message, part }: { message: Message; part?: MessageReasoningPart }) {
  const t = useTranslate()
  const [isOpen, setOpen] = useState(false)
  // Compared by identity, so the part must be the very object held in the message. A thought is
  // over as soon as another part follows it, and a status entry also ends the pulse. Without a
  // part, this holds only while the message has no parts yet, since the last of an empty list is
  // undefined too.
  const isThinking = message.generating === true && !message.status?.length && message.contentParts.at(-1) === part
  // The timer gives 0 once the step is no longer active, so a finished thought without a stored
  // duration falls below the minimum and shows no time.
  const sinceStart = useThinkingTimer(part?.startTime, isThinking)
  // A stored duration wins over the running clock; a missing one or 0 falls through to it.
  const time = part?.duration || sinceStart
  // Falls back to the text kept on the message itself. If both are empty, the button is disabled
  // and has no fold mark, as there is nothing to open.
  const text = part?.text || message.reasoningContent || ''
  return (
    <div>
      <button
        type="button"
        aria-expanded={isOpen}
        className="flex max-w-full items-center gap-1.5 rounded-sm text-sm text-tint-tertiary hover:text-tint-primary"
        disabled={!text}
        onClick={() => setOpen(!isOpen)}
      >
        <IconBulb size={15} className="shrink-0" />
        <span className={isThinking ? 'animate-pulse motion-reduce:animate-none' : undefined}>
          {isThinking ? t('Thinking') : t('Deeply thought')}
        </span>
        {message.isStreamingMode && time >= MIN_STEP_DURATION_MS && (
          <span className="tabular-nums">· {formatElapsedTime(time)}</span>
        )}
        {text && <FoldMark isOpen={isOpen} />}
      </button>
      {isOpen && (
        <div
          dir="auto"
          className="mt-1.5 max-h-100 overflow-y-auto border-s-2 border-line ps-3 text-sm whitespace-pre-wrap wrap-anywhere text-tint-secondary select-text"
        >
          <PlainText text={text} />
        </div>
      )}
    </div>
  )
}

/**
 * Shows the tool's name and state as the message holds them, untranslated and without arguments or
 * result.
 */
function ToolCallStep({ part }: { part: MessageToolCallPart }) {
  return (
    <p className="flex items-center gap-1.5 text-sm text-tint-tertiary">
      <IconTool size={15} className="shrink-0" />
      <span className="truncate">
        {part.toolName} · {part.state}
      </span>
    </p>
  )
}
