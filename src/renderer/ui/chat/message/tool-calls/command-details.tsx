/*
 * Shows a command and its output as labelled blocks. The command is there from the start, while
 * the output waits until the call is over.
 */
import { stringField } from '../../../../../shared/records'
import type { MessageToolCallPart } from '../../../../../shared/session/message'
import { useTranslate } from '../../../../locales/translate'
import { ExactText } from '../../../render/components/exact-text'
import { getCommandExecutionCode, useCommandExecutionResult } from './command-result'
import { readTerminalOutput, TOOL_PAYLOAD_PREVIEW_LENGTH, truncatePreview } from './payload'
import { Labelled, PayloadBlock } from './payload-block'

/** What was run, and what it wrote. */
export function CommandExecutionDetails({ part }: { part: MessageToolCallPart }) {
  const t = useTranslate()
  const result = useCommandExecutionResult(part)
  const command = getCommandExecutionCode(part)
  // A paused or running call shows its command alone; the dash for an empty stdout would otherwise
  // look like an outcome.
  const isOver = part.state === 'result' || part.state === 'error'
  // A result without stderr may tell of its failure in "error", and that is then shown under the
  // same label.
  const errors = stringField(result, 'stderr') ?? stringField(result, 'error')
  return (
    <>
      {command && <Output label={t('Command')} text={command} isCommand />}
      {isOver && <Output label="stdout" text={stringField(result, 'stdout') || '—'} />}
      {isOver && errors && <Output label="stderr" text={errors} />}
    </>
  )
}

function Output({ label, text, isCommand = false }: { label: string; text: string; isCommand?: boolean }) {
  // Output is read as terminal text before it is cut, so the limit applies to what is shown. A
  // command skips that reading and is shown as it was given.
  const shown = truncatePreview(isCommand ? text : readTerminalOutput(text), TOOL_PAYLOAD_PREVIEW_LENGTH)
  return (
    <Labelled label={label}>
      <PayloadBlock>{isCommand ? <ExactText text={shown} /> : shown}</PayloadBlock>
    </Labelled>
  )
}
