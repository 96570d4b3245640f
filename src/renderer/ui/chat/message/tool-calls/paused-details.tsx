/*
 * Tells the user why a tool call is waiting and lays out what it would do. The pause reason picks
 * both the sentence at the top and the payload below it, and where the reason has no payload of
 * its own, the call's arguments are written out instead. File changes add their statistics and
 * content, and commands add an explanation or a note that explaining failed. Nothing is decided
 * here: the text sends people to the action bar for that.
 */
import { useMemo } from 'react'
import type { MessageToolCallPart, ToolCallPauseReason } from '../../../../../shared/session/message'
import { describeFileChange } from '../../../../agent/tools/files/change-stats'
import { type Translate, useTranslate } from '../../../../locales/translate'
import { DecisionText } from './decision-text'
import { FileMutationStatsLine } from './file-mutation-stats-line'
import { stringifyToolPayload } from './payload'

const BOX = 'rounded-sm border border-line bg-background-primary px-2.5 py-2 text-xs'

/** Why a call waits for the user, and what it would do. */
export function PausedToolCallDetails({ part: { pauseReason, args } }: { part: MessageToolCallPart }) {
  const t = useTranslate()
  // The arguments step in only for undefined, which is what a pause at the step limit or one
  // without a known reason gives.
  const payload = describePayload(pauseReason) ?? stringifyToolPayload(args)
  const isFileChange = pauseReason?.type === 'file_mutation_approval'
  // The hook has to run whatever the reason is, so the condition sits inside it. The change is
  // described again only when the arguments or the kind of pause differ, not on each render.
  const change = useMemo(() => (isFileChange ? describeFileChange(args) : undefined), [isFileChange, args])
  return (
    <>
      <div className="text-sm">
        <p>{describePause(pauseReason, t)}</p>
        <p className="text-tint-tertiary">{t('Respond in the action bar at the bottom.')}</p>
      </div>
      {payload && <DecisionText text={payload} className={BOX} />}
      {isFileChange && <FileMutationStatsLine reason={pauseReason} />}
      {change && <DecisionText text={change} label={t('Content')} className={BOX} />}
      {pauseReason?.type === 'user_exec_approval' && (
        <>
          {pauseReason.explanation && (
            <p dir="auto" className="text-sm whitespace-pre-wrap wrap-anywhere text-tint-secondary select-text">
              {pauseReason.explanation}
            </p>
          )}
          {pauseReason.explanationError && <p className="text-sm text-tint-tertiary">{t('Explanation failed')}</p>}
        </>
      )}
    </>
  )
}

/**
 * The last case also covers a call that is paused without any reason, so there is always a
 * sentence to show.
 */
function describePause(reason: ToolCallPauseReason | undefined, t: Translate): string {
  switch (reason?.type) {
    case 'tool_call_limit':
      return t('Paused after {{count}} steps. Check whether the task is on track, then continue or stop to adjust.', {
        count: reason.maxToolCalls,
      })
    case 'user_exec_approval':
      return t('Approval required before executing this command.')
    case 'command_escalation_approval':
      return t('Approval required before retrying this command with full access.')
    case 'file_mutation_approval':
      return t('Approval required before modifying files.')
    case 'app_action_approval':
      return reason.title
    default:
      return t('Tool execution is paused.')
  }
}

/**
 * Undefined means that the reason has nothing to show by itself, and the caller then falls back to
 * the arguments.
 */
function describePayload(reason: ToolCallPauseReason | undefined): string | undefined {
  switch (reason?.type) {
    case 'user_exec_approval':
      // A missing workdir makes this block falsy, so joinBlocks drops it. The escalation case
      // below writes its directory unconditionally.
      return joinBlocks(reason.command, reason.workdir && `Working directory: ${reason.workdir}`)
    case 'command_escalation_approval':
      return joinBlocks(reason.command, reason.justification, `Working directory: ${reason.workdir}`)
    case 'file_mutation_approval':
      return reason.title
    case 'app_action_approval':
      return reason.preview
    default:
      return undefined
  }
}

/**
 * Empty blocks leave no gap: 'ls', undefined and 'Working directory: /a' become 'ls', a blank line
 * and the directory.
 */
const joinBlocks = (...blocks: (string | undefined)[]) => blocks.filter(Boolean).join('\n\n')
