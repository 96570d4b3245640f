import { ActionIcon } from '@mantine/core'
import { IconBulb, IconCopy } from '@tabler/icons-react'
import { memo, useState } from 'react'
import type { MessageReasoningPart } from '../../../../../shared/session/message'
import { useTranslate } from '../../../../locales/translate'
import { copyText } from '../message-actions/message-operations'
import { runAction } from '../message-actions/run-action'
import { useKeptOpen } from './kept-open'
import { getReasoningSummary, splitGrowingText } from './reasoning-text'
import { ToolCallRunningDots } from './running-dots'
import { StepTime } from './step-time'
import { StepRow, TimelineStep } from './timeline-step'

interface ReasoningStepProps {
  part: MessageReasoningPart
  messageId: string
  /** It is what the model writes at the moment. */
  isLive: boolean
  /** Only of replies that came piece by piece is it known how long a thought took. */
  showsTime: boolean
}

/** A thought on the way to the answer, folded away but for its newest line. */
export const TimelineReasoningStep = memo(({ part, messageId, isLive, showsTime }: ReasoningStepProps) => {
  const t = useTranslate()
  const { text, startTime, duration } = part
  const isThinking = useIsThinking(isLive, Boolean(text || duration))
  const [isOpen, setOpen] = useKeptOpen(messageId, `thought ${startTime ?? text.slice(0, 100)}`, false)
  return (
    <TimelineStep icon={IconBulb} tone={isThinking ? 'brand' : 'warning'}>
      <div className="flex items-center gap-1.5">
        <StepRow isOpen={isOpen} onToggle={text ? () => setOpen(!isOpen) : undefined}>
          <span className="shrink-0 font-medium text-tint-secondary">
            {isThinking ? t('Thinking') : t('Deeply thought')}
          </span>
          {isThinking && <ToolCallRunningDots />}
          {showsTime && <StepTime startTime={startTime} duration={duration} isRunning={isThinking} />}
          {!isOpen && <InlineSummary text={getReasoningSummary(text, isThinking)} isThinking={isThinking} />}
        </StepRow>
        {isOpen && text && (
          <ActionIcon
            size="sm"
            variant="subtle"
            color="parlane-tertiary"
            aria-label={t('Copy reasoning content')}
            onClick={runAction(() => copyText(text))}
          >
            <IconCopy size={14} />
          </ActionIcon>
        )}
      </div>
      {isOpen && text && (
        <div
          // biome-ignore lint/a11y/noNoninteractiveTabindex: long thoughts are scrolled with the keyboard, too
          tabIndex={0}
          className="mt-1 max-h-100 overflow-y-auto border-s-2 border-tint-warning/40 ps-3 whitespace-pre-wrap wrap-anywhere text-tint-secondary select-text *:[unicode-bidi:plaintext]"
        >
          {splitGrowingText(text).map((piece, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a piece is known by its place
            <div key={index}>{piece}</div>
          ))}
        </div>
      )}
    </TimelineStep>
  )
})
TimelineReasoningStep.displayName = 'TimelineReasoningStep'

/** A thought that has ended once stays so, whatever the reply does next. */
function useIsThinking(isLive: boolean, hasContent: boolean): boolean {
  const [hasEnded, setEnded] = useState(!isLive && hasContent)
  if (!isLive && hasContent && !hasEnded) setEnded(true)
  return isLive && !hasEnded
}

/** One line, of which the newest words stay in view while it grows. */
function InlineSummary({ text, isThinking }: { text: string; isThinking: boolean }) {
  if (!text) return null
  return (
    <>
      <span className="max-sm:hidden">·</span>
      {isThinking ? (
        // A line that is too long for an end-justified box leaves it at its start.
        <span className="flex min-w-0 justify-end overflow-hidden max-sm:hidden">
          <bdi className="me-auto shrink-0">{text}</bdi>
        </span>
      ) : (
        <bdi className="truncate max-sm:hidden">{text}</bdi>
      )}
    </>
  )
}
