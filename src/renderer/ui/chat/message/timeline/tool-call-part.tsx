// Tool calls that stand by themselves, outside of any timeline: a pill each, which opens to the details of a step.
import { Loader } from '@mantine/core'
import { stringField } from '../../../../../shared/records'
import type { MessageToolCallPart } from '../../../../../shared/session/message'
import { COMMAND_DENIED } from '../../../../core/pauses/approvals'
import { useTranslate } from '../../../../locales/translate'
import { isDownloadArtifact } from '../tool-calls/artifact-files'
import { useCommandExecutionResult } from '../tool-calls/command-result'
import { CreateDownloadUI } from '../tool-calls/message-artifacts'
import { useAutoExpandOnSignal } from '../tool-calls/paused-step'
import { getFirstStringValue, hasKnownToolError, isBashNotAvailableResult } from '../tool-calls/payload'
import { extractSearchResults } from '../tool-calls/search-results'
import { getToolIcon } from '../tool-calls/tool-icon'
import { getToolName } from '../tool-calls/tool-name'
import { useToolResult } from '../tool-calls/use-tool-result'
import { getStepOutcome, type StepOutcome } from './step-outcome'
import { StepRow } from './timeline-step'
import { TimelineToolCallDetail } from './tool-call-detail'
import { OutcomeMark, TimelineToolCallStep } from './tool-call-step'

/**
 * The part and the state of its reply travel together, because an outcome is worked out from both:
 * the same part in state "call" may stand for work under way or for work cut short.
 */
interface ToolCallProps {
  part: MessageToolCallPart
  /** Of the reply: a call that is left in one that has ended runs no more. */
  isGenerating: boolean
}

/** One call in the form that suits its tool. */
export function ToolCallPartUI(props: ToolCallProps & { sessionId: string; messageId: string }) {
  // The ids of session and message are needed by two forms alone, the paused step and the
  // download; the pills do without them.
  const { part, isGenerating, messageId, sessionId } = props
  // This comes before the choice by tool, so a paused call of any tool takes the form of a
  // timeline step, which registers its element for the pause and can be highlighted. The list
  // around it is needed because that step is a list item.
  if (part.state === 'paused') {
    return (
      <ol className="timeline">
        <TimelineToolCallStep {...props} />
      </ol>
    )
  }
  // Cases that return nothing fall out of the switch to the plain pill below it. A create_download
  // call gets there when it failed, when its result is not marked downloadable, or when its reply
  // ended before an answer came.
  switch (part.toolName) {
    case 'web_search':
      return <WebSearchGroupUI part={part} isGenerating={isGenerating} />
    case 'parse_link':
      return <ParseLinkUI part={part} isGenerating={isGenerating} />
    case 'user_exec':
      return <UserExecUI part={part} isGenerating={isGenerating} />
    case 'create_download':
      if (part.state === 'call' && isGenerating) return <PreparingFile />
      if (isDownloadArtifact(part)) {
        return <CreateDownloadUI part={part} messageId={messageId} sessionId={sessionId} />
      }
  }
  return <ToolCallPill part={part} outcome={getStepOutcome({ part }, isGenerating)} />
}

/** With how much was found. */
function WebSearchGroupUI({ part, isGenerating }: ToolCallProps) {
  const t = useTranslate()
  // The count is 0 while the result is still being loaded, so a count of 0 alone does not mean
  // that nothing was found.
  const { result, isLoading } = useToolResult(part)
  const count = extractSearchResults(result).length
  // All three conditions are needed: without the state a running search would count as failed, and
  // without isLoading a finished one would until its result is there.
  const isInVain = part.state === 'result' && !isLoading && count === 0
  const outcome = isInVain ? 'failed' : getStepOutcome({ part }, isGenerating)
  // With 3 results the label gives that count, with 0 after loading it tells of the failure, and
  // before that there is none.
  const label = count > 0 ? t('{{count}} results', { count }) : isInVain ? t('Search unsuccessful') : undefined
  return <ToolCallPill part={part} outcome={outcome} label={label} />
}

/** With the title of the page. */
function ParseLinkUI({ part, isGenerating }: ToolCallProps) {
  // A result without a title gives no label, and the pill then shows the name of the tool by
  // itself.
  const { result } = useToolResult(part)
  const outcome = getStepOutcome({ part }, isGenerating)
  return <ToolCallPill part={part} outcome={outcome} label={getFirstStringValue(result, ['title'])} />
}

function UserExecUI({ part, isGenerating }: ToolCallProps) {
  const t = useTranslate()
  const commandResult = useCommandExecutionResult(part)
  // A denial is known by its stderr alone, which must equal the text of COMMAND_DENIED exactly.
  // Text added around it would lose the label.
  const isDenied = stringField(commandResult, 'stderr') === COMMAND_DENIED.stderr
  const outcome = getStepOutcome({ part, commandResult }, isGenerating)
  return <ToolCallPill part={part} outcome={outcome} label={isDenied ? t('Denied') : undefined} />
}

/**
 * Stands in for the download while the reply is still being generated and its call has no answer.
 */
function PreparingFile() {
  const t = useTranslate()
  return (
    <p className="flex items-center gap-2 text-sm text-tint-secondary">
      <Loader size={14} color="parlane-secondary" />
      {t('Preparing file...')}
    </p>
  )
}

interface ToolCallPillProps {
  part: MessageToolCallPart
  outcome: StepOutcome
  /** What came of it. */
  label?: string
}

/**
 * Unlike a step of the timeline, a pill can be opened whatever its outcome, even while the call
 * runs.
 */
function ToolCallPill({ part, outcome, label }: ToolCallPillProps) {
  const t = useTranslate()
  // The signal is true for the two failures that have a notice of their own in the details, so
  // that people need not look for it.
  const [isOpen, setOpen] = useAutoExpandOnSignal(isBashNotAvailableResult(part) || hasKnownToolError(part))
  const Icon = getToolIcon(part.toolName)
  return (
    <div className="text-sm">
      <div className="w-fit max-w-full rounded-2xl border border-line px-3">
        <StepRow isOpen={isOpen} onToggle={() => setOpen(!isOpen)}>
          <Icon size={14} aria-hidden className="shrink-0" />
          <span
            dir="auto"
            className={`font-medium ${outcome === 'failed' ? 'text-tint-error' : 'text-tint-secondary'}`}
          >
            {getToolName(part.toolName, part.args, t)}
          </span>
          {label && (
            <span dir="auto" className="timeline-summary">
              {label}
            </span>
          )}
          <OutcomeMark outcome={outcome} />
        </StepRow>
      </div>
      {isOpen && (
        <div className="timeline-panel">
          <TimelineToolCallDetail part={part} />
        </div>
      )}
    </div>
  )
}
