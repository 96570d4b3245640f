/*
 * Shows what a waiting request asks for: going on past a limit, images, a command, a file change
 * or an action of the app. The view is chosen by the kind of interaction, then by whether there
 * are image details, and last by the type of the pause reason. What people decide on goes through
 * DecisionText, while the model's explanation is folded to a small height.
 */
import { Spoiler } from '@mantine/core'
import { type ReactNode, useMemo } from 'react'
import type { ImageGenerationApprovalDetails } from '../../../../../shared/session/message'
import { describeFileChange } from '../../../../agent/tools/files/change-stats'
import type { ApprovalPauseReason } from '../../../../core/pauses/pause-reasons'
import type { PendingPauseInteraction } from '../../../../core/pauses/pending-interactions'
import { useTranslate } from '../../../../locales/translate'
import { DecisionText } from '../tool-calls/decision-text'
import { FileMutationStatsLine } from '../tool-calls/file-mutation-stats-line'
import { getImageGenerationApproval } from './pause-interactions'

const BOX = 'rounded-md bg-background-secondary px-3 py-2'
const CODE = `${BOX} text-xs`

/** What a tool call asks for, as far as people have to see it. */
export function PauseInteractionBody({ interaction }: { interaction: PendingPauseInteraction }): ReactNode {
  const t = useTranslate()
  if (interaction.kind === 'tool_call_limit') {
    const text = 'Paused after {{count}} steps. Check whether the task is on track, then continue or stop to adjust.'
    return <p className="text-sm text-tint-secondary">{t(text, { count: interaction.maxToolCalls })}</p>
  }
  // Has to come before the switch. An image request is an app_action_approval too, and with an
  // empty preview that case would show an empty code box instead of the prompt.
  const images = getImageGenerationApproval(interaction)
  if (images) return <ImageRequest images={images} />
  const { pauseReason: reason } = interaction
  // A reason of a type that has no case here would show nothing.
  switch (reason.type) {
    case 'user_exec_approval':
      return (
        <>
          <DecisionText text={reason.command} label={t('Run Command')} className={CODE} />
          {reason.explanation && <Explanation text={reason.explanation} />}
          {reason.explanationError && <p className="text-xs text-tint-tertiary">{t('Explanation failed')}</p>}
        </>
      )
    case 'command_escalation_approval':
      return (
        <>
          <DecisionText text={reason.command} label={t('Retry with full access')} className={CODE} />
          <Explanation text={reason.justification} />
        </>
      )
    case 'file_mutation_approval':
      // The preview in the reason may be cut short, so the arguments of the call go along to show
      // the change itself.
      return <FileChange reason={reason} args={interaction.args} />
    case 'app_action_approval':
      return reason.action.startsWith('memory.') ? (
        <DecisionText isProse text={reason.preview} label={t('Content')} className={`${BOX} text-sm`} />
      ) : (
        <DecisionText text={reason.preview} label={t('Content')} className={CODE} />
      )
  }
}

interface FileChangeProps {
  reason: Extract<ApprovalPauseReason, { type: 'file_mutation_approval' }>
  args: unknown
}

function FileChange({ reason, args }: FileChangeProps) {
  const t = useTranslate()
  // Worked out again only when the call brings other arguments. An empty result leaves out the
  // box, and the line of stats stands alone.
  const change = useMemo(() => describeFileChange(args), [args])
  return (
    <>
      {change && <DecisionText text={change} label={t('Content')} className={CODE} />}
      <FileMutationStatsLine reason={reason} />
    </>
  )
}

function ImageRequest({ images }: { images: ImageGenerationApprovalDetails }) {
  const t = useTranslate()
  // The ratio and the style may be missing and are then dropped from the line: 2 images in 16:9
  // and vivid give "Number of images: 2 · 16:9 · vivid", without both only the count is left.
  const { prompt, count, aspectRatio, style, billing, provider } = images
  return (
    <>
      <DecisionText isProse text={prompt} label={t('Prompt')} className={`${BOX} text-sm`} />
      <p className="text-sm text-tint-secondary">
        {[`${t('Number of images')}: ${count}`, aspectRatio, style].filter(Boolean).join(' · ')}
      </p>
      {billing === 'provider' && (
        <p className="text-sm text-tint-warning">
          {t('This request may incur charges from {{provider}}.', { provider })}
        </p>
      )}
    </>
  )
}

/** The model's own words: they may be long, and the command counts more. */
function Explanation({ text }: { text: string }) {
  // Text higher than 44 pixels is folded behind "Show more". The model's line breaks stay, and
  // each paragraph takes its direction from its own letters, whatever the language of the app.
  const t = useTranslate()
  return (
    <Spoiler maxHeight={44} showLabel={t('Show more')} hideLabel={t('Show less')} className="text-sm">
      <p className="whitespace-pre-wrap wrap-anywhere text-tint-secondary select-text [unicode-bidi:plaintext]">
        {text}
      </p>
    </Spoiler>
  )
}
