// What a model did on the way to its answer.
import type { Message } from '../../../../../shared/session/message'
import type { StepPart } from '../timeline-layout/timeline-layout'
import { TimelineReasoningStep } from './reasoning-step'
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
        return (
          <TimelineReasoningStep
            key={index}
            part={part}
            messageId={id}
            isLive={part === livePart}
            showsTime={isStreamingMode}
          />
        )
        // biome-ignore-end lint/suspicious/noArrayIndexKey: see above
      })}
    </ol>
  )
}
