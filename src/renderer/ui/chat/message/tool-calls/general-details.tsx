/*
 * Shows any call by its arguments and what came of them. Long-lived values are turned into text
 * once and kept, while the outcome is chosen in a fixed order: error, missing shell, then plain
 * result. Errors that the program knows get a card, others their text.
 */
import { useMemo } from 'react'
import type { MessageToolCallPart } from '../../../../../shared/session/message'
import { useTranslate } from '../../../../locales/translate'
import { BashNotAvailableNotice } from '../notices/bash-not-available-notice'
import { ToolUnavailableCard } from '../notices/tool-unavailable-card'
import { describeToolPayload, extractToolError, hasKnownToolError, isBashNotAvailableResult } from './payload'
import { Labelled, PayloadBlock } from './payload-block'
import { getToolName } from './tool-name'
import { useToolResult } from './use-tool-result'

interface DetailsProps {
  part: MessageToolCallPart
}

/** What any tool was given and gave back. */
export function GeneralToolCallDetails({ part }: DetailsProps) {
  const t = useTranslate()
  // Kept between renders, so the arguments are described again only when they change.
  const given = useMemo(() => describeToolPayload(part.args), [part.args])
  return (
    <>
      {part.args !== undefined && (
        <Labelled label={t('Arguments')}>
          <PayloadBlock>{given}</PayloadBlock>
        </Labelled>
      )}
      <Outcome part={part} />
    </>
  )
}

function Outcome({ part }: DetailsProps) {
  const t = useTranslate()
  const { result, isLoading } = useToolResult(part)
  // A missing or otherwise falsy result gives an empty text, and then no block is shown below.
  const text = useMemo(() => (result ? describeToolPayload(result) : ''), [result])
  if (part.state === 'error') {
    return (
      <Labelled label={t('Error')}>
        <ToolCallErrorDetails part={part} />
      </Labelled>
    )
  }
  // This must come before the plain result, or the answer that tells of the missing shell would be
  // printed as text instead of the notice.
  if (isBashNotAvailableResult(part)) return <BashNotAvailableNotice />
  if (!text || isLoading) return null
  return (
    <Labelled label={t('Result')}>
      <PayloadBlock>{text}</PayloadBlock>
    </Labelled>
  )
}

/** Why a call failed, and what people can do about it where the program knows. */
export function ToolCallErrorDetails({ part }: DetailsProps) {
  const t = useTranslate()
  const { errorCode, errorText } = extractToolError(part)
  // The card needs a code, and the first check also proves to the compiler that there is one. An
  // error with an unknown code falls through to its text, or to a general sentence if it has none.
  if (errorCode !== undefined && hasKnownToolError(part)) {
    const { toolName, args } = part
    return <ToolUnavailableCard toolLabel={getToolName(toolName, args, t)} toolName={toolName} errorCode={errorCode} />
  }
  return (
    <p dir="auto" className="text-sm whitespace-pre-wrap wrap-anywhere text-tint-error select-text">
      {errorText ?? t('Tool call failed')}
    </p>
  )
}
