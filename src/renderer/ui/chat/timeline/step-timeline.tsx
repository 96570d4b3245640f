// What a model did on the way to its answer.
import { IconMessage } from '@tabler/icons-react'
import { memo } from 'react'
import type { Message } from '../../../../shared/session/message'
import type { StepPart } from '../timeline-layout/timeline-layout'
import { MessageText } from './message-text'
import { TimelineReasoningStep } from './reasoning-step'
import { TimelineStep } from './timeline-step'
import { TimelineToolCallStep } from './tool-call-step'

interface StepTimelineProps {
  message: Message
  sessionId: string
  parts: readonly StepPart[]
}

/**
 * A growing reply is a new message with every piece, so the steps get only what they show of it: those that did not
 * change are not drawn again.
 */
export function StepTimelineUI({ message, sessionId, parts }: StepTimelineProps) {
  const { id, contentParts, status, generating = false, isStreamingMode = false } = message
  const livePart = generating && !status?.length ? contentParts.at(-1) : undefined
  return (
    <ol className="timeline">
      {parts.map((part, index) => {
        // biome-ignore-start lint/suspicious/noArrayIndexKey: steps are only added at the end
        if (part.type === 'tool-call')
          return (
            <TimelineToolCallStep
              key={index}
              part={part}
              sessionId={sessionId}
              messageId={id}
              isGenerating={generating}
            />
          )
        if (part.type === 'reasoning') {
          return (
            <TimelineReasoningStep key={index} part={part} isLive={part === livePart} showsTime={isStreamingMode} />
          )
        }
        const uniqueId = `${id}-step-${index}`
        return (
          <TimelineTextStep
            key={index}
            text={part.text}
            uniqueId={uniqueId}
            sessionId={sessionId}
            generating={generating}
          />
        )
        // biome-ignore-end lint/suspicious/noArrayIndexKey: see above
      })}
    </ol>
  )
}

/** What the model said between two steps. */
const TimelineTextStep = memo((props: Parameters<typeof MessageText>[0]) => (
  <TimelineStep icon={IconMessage} tone="quiet">
    <div className="py-1">
      <MessageText {...props} />
    </div>
  </TimelineStep>
))
TimelineTextStep.displayName = 'TimelineTextStep'
