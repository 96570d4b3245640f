/*
 * Draws one tool call as a step of the timeline. The exported component picks a variant by the
 * kind of call: image tasks and commands first fetch their own state through hooks, and then hand
 * it to the same ToolCallStep as the others. There a single outcome is settled, which decides the
 * tone, the mark, the clock and whether the step can be opened. Whether it is open is kept under
 * the ids of message and call, and is changed by people as well as by signals from the call.
 */
import { IconCheck, IconX } from '@tabler/icons-react'
import { memo, useState } from 'react'
import type { MessageToolCallPart } from '../../../../../shared/session/message'
import { type AcceptedImageTask, getImageTask } from '../../../../core/agent-texts/image-task'
import { useTranslate } from '../../../../locales/translate'
import { formatElapsedTime } from '../timeline-layout/step-timing'
import { isCommandExecutionPart, useCommandExecutionResult } from '../tool-calls/command-result'
import { describeImageTask, type ImageTaskState, useImageTask } from '../tool-calls/image-task-state'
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
export const TimelineToolCallStep = memo((props: ToolCallStepProps) => {
  // The variants are components of their own because their hooks may not be called conditionally.
  // If a call moves from one variant to another, React mounts a new step and drops the state held
  // inside the old one.
  const imageTask = getImageTask(props.part)
  if (imageTask) return <ImageTaskStep {...props} task={imageTask} />
  return isCommandExecutionPart(props.part) ? <CommandStep {...props} /> : <ToolCallStep {...props} />
})
TimelineToolCallStep.displayName = 'TimelineToolCallStep'

function CommandStep(props: ToolCallStepProps) {
  return <ToolCallStep {...props} commandResult={useCommandExecutionResult(props.part)} />
}

/** Its call has an answer at once, and its work goes on. */
function ImageTaskStep({ task, ...props }: ToolCallStepProps & { task: AcceptedImageTask }) {
  const t = useTranslate()
  const { record, state } = useImageTask(task)
  const { pollIntervalMs } = task.wait
  // The interval is told only while the task runs. Otherwise this is a falsy value, which the
  // filter below removes, so that no separator is left at the end of the summary.
  const rhythm =
    state === 'running' && pollIntervalMs && t('Checking every {{time}}', { time: formatElapsedTime(pollIntervalMs) })
  // Takes the place of what the call itself says. The start comes from the record, or from the
  // task as accepted while the record is being read or when there is none.
  const background = {
    outcome: imageTaskOutcomes[state],
    summary: [describeImageTask(state, t), rhythm].filter(Boolean).join(' · '),
    startTime: record?.createdAt ?? task.startedAt,
  }
  return <ToolCallStep {...props} background={background} />
}

/**
 * Both "resumable" and "gone" become "stopped", which has a warning tone and no mark: neither is
 * under way, and neither counts as a failure. The Record type makes the compiler ask for an entry
 * when a state is added.
 */
const imageTaskOutcomes: Record<ImageTaskState, StepOutcome> = {
  running: 'running',
  resumable: 'stopped',
  interrupted: 'failed',
  failed: 'failed',
  done: 'succeeded',
  gone: 'stopped',
}

interface ToolCallStepContentProps extends ToolCallStepProps {
  commandResult?: Record<string, unknown>
  /** What the call has begun. */
  background?: { outcome: StepOutcome; summary: string; startTime: number }
}

function ToolCallStep(props: ToolCallStepContentProps) {
  const { part, sessionId, messageId, isGenerating, commandResult, background } = props
  const t = useTranslate()
  // The background goes first, because a call that has begun a task already has its answer while
  // the task still runs. Judged by the call, the step would look finished too early.
  const outcome = background?.outcome ?? getStepOutcome({ part, commandResult }, isGenerating)
  const hasNotice = isBashNotAvailableResult(part) || hasKnownToolError(part)
  const isPaused = outcome === 'paused'
  // The hook stands to the left of "&&" so that it is called at every render. With isPaused in
  // front it would be skipped for other calls, and React needs the same hooks in the same order.
  const isHighlighted = useApprovalCardHighlighted(sessionId, messageId, part.toolCallId) && isPaused
  const element = usePausedStepElementRegistration<HTMLLIElement>(sessionId, messageId, part.toolCallId, isPaused)
  const [isOpen, setOpen] = useOpenState(messageId, part.toolCallId, { hasNotice, isHighlighted })
  // What an ordinary tool was given can be read once it has an answer; a command is worth reading while it runs.
  const canOpen = outcome !== 'running' || background !== undefined || isCommandExecutionPart(part)
  const summary = background?.summary ?? getStepSummary({ part, commandResult }, outcome, t)
  // A path is laid out from left to right even in a right-to-left language, and only after
  // success, since the summary of other outcomes may be a sentence.
  const showsPath = outcome === 'succeeded' && getFileSubject(part) !== undefined
  const showsCode = showsPath || (outcome === 'succeeded' && isCommandExecutionPart(part))
  // Flags are passed as undefined rather than false, because React would write a data attribute
  // with the text "false", and a style that asks only whether the attribute is there would match
  // it. The panel also asks for canOpen: a step that is kept open shows nothing while an ordinary
  // tool runs.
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
          data-whole={background !== undefined || undefined}
        >
          {showsPath ? <bdi dir="ltr">{summary}</bdi> : summary}
        </span>
        <OutcomeMark outcome={outcome} />
        <span className="contents max-[480px]:hidden">
          <StepTime {...(background ?? part)} isRunning={outcome === 'running'} />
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

/**
 * Paused and stopped calls get no mark; in the timeline the warning tone of their icon tells them
 * apart.
 */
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
  // The notice is also the state to begin with, so a step that already has one when it is mounted
  // needs no change to open.
  const [isOpen, chooseOpen, setOpen] = useKeptOpen(messageId, toolCallId, signals.hasNotice)
  // The highlight starts as false whatever the signal says. A step that is mounted while
  // highlighted therefore counts as changed at its first render, and opens.
  const [last, setLast] = useState({ ...signals, isHighlighted: false })
  // State is set during rendering, which React allows for a component's own state and follows with
  // another render at once. The condition is what ends this: without it setLast would run at each
  // render, endlessly.
  if (signals.hasNotice !== last.hasNotice || signals.isHighlighted !== last.isHighlighted) {
    setLast(signals)
    // This follows the notice both ways, and closes the step when the notice goes. It acts only on
    // a change, so a step that people close stays closed while the notice lasts.
    if (signals.hasNotice !== last.hasNotice) setOpen(signals.hasNotice)
    // A highlight only opens. When it goes from true to false the step stays as it is, so that
    // nobody loses what they are reading.
    if (signals.isHighlighted && !last.isHighlighted) setOpen(true)
  }
  // Callers get the setter meant for people's own choice; the one for signals stays in here.
  return [isOpen, chooseOpen] as const
}
