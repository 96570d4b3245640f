import { IconCheck, IconX } from '@tabler/icons-react'
import { memo, useState } from 'react'
import type { MessageToolCallPart } from '../../../../../shared/session/message'
import { useTranslate } from '../../../../locales/translate'
import { isCommandExecutionPart, useCommandExecutionResult } from '../tool-calls/command-result'
import { useApprovalCardHighlighted, usePausedStepElementRegistration } from '../tool-calls/paused-step'
import { hasKnownToolError, isBashNotAvailableResult } from '../tool-calls/payload'
import { getToolIcon } from '../tool-calls/tool-icon'
import { getToolName } from '../tool-calls/tool-name'
import { useKeptOpen } from './kept-open'
import { ToolCallRunningDots } from './running-dots'
import { getFileSubject, getStepOutcome, getStepSummary, type StepOutcome } from './step-outcome'
import { StepTime } from './step-time'
import { StepRow, type StepTone, TimelineStep } from './timeline-step'
import { TimelineToolCallDetail } from './tool-call-detail'

interface ToolCallStepProps {
  part: MessageToolCallPart
  sessionId: string
  messageId: string
  /** Of the reply: a call that is left in one that has ended runs no more. */
  isGenerating: boolean
}

/** A call of a tool: how it went in one line, and below it, once opened, all of it. */
export const TimelineToolCallStep = memo((props: ToolCallStepProps) =>
  isCommandExecutionPart(props.part) ? <CommandStep {...props} /> : <ToolCallStep {...props} />,
)
TimelineToolCallStep.displayName = 'TimelineToolCallStep'

function CommandStep(props: ToolCallStepProps) {
  return <ToolCallStep {...props} commandResult={useCommandExecutionResult(props.part)} />
}

interface ToolCallStepContentProps extends ToolCallStepProps {
  commandResult?: Record<string, unknown>
}

function ToolCallStep({ part, sessionId, messageId, isGenerating, commandResult }: ToolCallStepContentProps) {
  const t = useTranslate()
  const outcome = getStepOutcome({ part, commandResult }, isGenerating)
  const hasNotice = isBashNotAvailableResult(part) || hasKnownToolError(part)
  const isPaused = outcome === 'paused'
  const isHighlighted = useApprovalCardHighlighted(sessionId, messageId, part.toolCallId) && isPaused
  const element = usePausedStepElementRegistration<HTMLLIElement>(sessionId, messageId, part.toolCallId, isPaused)
  const [isOpen, setOpen] = useOpenState(messageId, part.toolCallId, { hasNotice, isHighlighted })
  // What an ordinary tool was given can be read once it has an answer; a command is worth reading while it runs.
  const canOpen = outcome !== 'running' || isCommandExecutionPart(part)
  const summary = getStepSummary({ part, commandResult }, outcome, t)
  const showsPath = outcome === 'succeeded' && getFileSubject(part) !== undefined
  const showsCode = showsPath || (outcome === 'succeeded' && isCommandExecutionPart(part))
  return (
    <TimelineStep ref={element} icon={getToolIcon(part.toolName)} tone={tones[outcome]}>
      <StepRow isOpen={isOpen} onToggle={canOpen ? () => setOpen(!isOpen) : undefined}>
        <span
          dir="auto"
          className={`truncate font-medium ${outcome === 'failed' ? 'text-tint-error' : 'text-tint-secondary'}`}
        >
          {getToolName(part.toolName, part.args, t)}
        </span>
        <span className="max-[480px]:hidden">{'· '}</span>
        <span
          dir="auto"
          className="timeline-summary rtl:text-right"
          data-path={showsPath || undefined}
          data-code={showsCode || undefined}
        >
          {showsPath ? <bdi dir="ltr">{summary}</bdi> : summary}
        </span>
        <OutcomeMark outcome={outcome} />
        <span className="contents max-[480px]:hidden">
          <StepTime startTime={part.startTime} duration={part.duration} isRunning={outcome === 'running'} />
        </span>
      </StepRow>
      {isOpen && canOpen && (
        <div
          className="timeline-panel"
          data-bare={hasNotice || undefined}
          data-paused={isPaused || undefined}
          data-highlighted={isHighlighted || undefined}
        >
          <TimelineToolCallDetail part={part} />
        </div>
      )}
    </TimelineStep>
  )
}

const tones: Record<StepOutcome, StepTone> = {
  running: 'brand',
  paused: 'warning',
  stopped: 'warning',
  failed: 'error',
  succeeded: 'success',
}

export function OutcomeMark({ outcome }: { outcome: StepOutcome }) {
  if (outcome === 'running') return <ToolCallRunningDots />
  if (outcome === 'failed') return <IconX size={14} stroke={3} aria-hidden className="shrink-0 text-tint-error" />
  if (outcome === 'succeeded') return <IconCheck size={14} aria-hidden className="shrink-0 text-tint-success" />
  return null
}

/**
 * A step opens by itself when people can do something about its failure, and when the bar below the chat leads them to
 * it.
 */
function useOpenState(messageId: string, toolCallId: string, signals: { hasNotice: boolean; isHighlighted: boolean }) {
  const [isOpen, chooseOpen, setOpen] = useKeptOpen(messageId, toolCallId, signals.hasNotice)
  const [last, setLast] = useState({ ...signals, isHighlighted: false })
  if (signals.hasNotice !== last.hasNotice || signals.isHighlighted !== last.isHighlighted) {
    setLast(signals)
    if (signals.hasNotice !== last.hasNotice) setOpen(signals.hasNotice)
    if (signals.isHighlighted && !last.isHighlighted) setOpen(true)
  }
  return [isOpen, chooseOpen] as const
}
