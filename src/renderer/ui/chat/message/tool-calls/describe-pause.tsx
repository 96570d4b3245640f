// What a call waits for: in the bar in which people decide, and in its step of the reply.
import { Spoiler } from '@mantine/core'
import { useMemo } from 'react'
import type {
  ImageGenerationApprovalDetails,
  MessageToolCallPart,
  ToolCallPauseReason,
} from '../../../../../shared/session/message'
import { describeFileChange, getFileMutationDisplayStats } from '../../../../agent/tools/files/change-stats'
import { type ApprovalPauseReason, getApproval, isApprovalPauseReason } from '../../../../core/pauses/approvals'
import { getPauseReason, type PendingPauseInteraction } from '../../../../core/pauses/pending-interactions'
import { type Translate, useTranslate } from '../../../../locales/translate'
import { useProviderName } from '../../../../models/settings/provider-name'
import { ExactText } from '../../../render/components/exact-text'
import { DecisionText } from './decision-text'
import { stringifyToolPayload } from './payload'

/** What it is about, and in a sentence why it waits. */
export function describePause(reason: ToolCallPauseReason | undefined, t: Translate) {
  // The order narrows the type: after approvals and a missing reason, what is left is the limit on
  // tool calls, the one that has maxToolCalls.
  if (isApprovalPauseReason(reason)) {
    const approval = getApproval(reason)
    // A fixed title is translated. Without one the title comes from the description of this very
    // request, and an approval without a sentence of its own uses the title for that as well.
    const title = approval.title ? t(approval.title) : (approval.describe(reason).title ?? '')
    return { title, request: approval.request ? t(approval.request) : title }
  }
  if (!reason) return { title: '', request: t('Tool execution is paused.') }
  // A limit of 25 gives "25 steps" as the title, and the same count goes into the sentence.
  const count = reason.maxToolCalls
  const text = 'Paused after {{count}} steps. Check whether the task is on track, then continue or stop to adjust.'
  return { title: t('{{count}} steps', { count }), request: t(text, { count }) }
}

export function getImageGenerationApproval(
  reason: ToolCallPauseReason | undefined,
): ImageGenerationApprovalDetails | undefined {
  // Other actions of the app share this type of reason, so the action has to be compared too
  // before the details can be taken for those of images.
  const isForImages = reason?.type === 'app_action_approval' && reason.action === 'image.generate'
  return isForImages ? reason.details : undefined
}

/** For the bar, which has the title and the folder beside it. */
export function PauseInteractionBody({ interaction }: { interaction: PendingPauseInteraction }) {
  const t = useTranslate()
  // A limit has no content to decide on, so its sentence is all there is.
  if (interaction.kind === 'tool_call_limit') {
    return <p className="text-sm text-tint-secondary">{describePause(getPauseReason(interaction), t).request}</p>
  }
  const { pauseReason: reason, args } = interaction
  // Requests for images leave early, because number, form and cost need a layout of their own
  // instead of one box of text.
  const images = getImageGenerationApproval(reason)
  if (images) return <ImageRequest images={images} />
  const approval = getApproval(reason)
  // The model's justification stands in when the explanation is undefined. A text of null means
  // that there is nothing to put in a box; an empty text would still get one.
  const { text, isProse, justification, explanation = justification, explanationError } = approval.describe(reason)
  return (
    <>
      {text !== null && (
        <DecisionText
          isProse={isProse}
          text={text}
          label={t(approval.title ?? 'Content')}
          className={`${BAR_BOX} ${isProse ? 'text-sm' : 'text-xs'}`}
        />
      )}
      <FileChange reason={reason} args={args} className={`${BAR_BOX} text-xs`} />
      {explanation && <Explanation text={explanation} />}
      {explanationError && <p className="text-xs text-tint-tertiary">{t('Explanation failed')}</p>}
    </>
  )
}

/**
 * The two surfaces differ in their boxes: the bar fills them with a colour, the step draws a
 * border around them.
 */
const BAR_BOX = 'rounded-md bg-background-secondary px-3 py-2'
const STEP_BOX = 'rounded-sm border border-line bg-background-primary px-2.5 py-2 text-xs'

/** For the step, which stands alone. */
export function PausedToolCallDetails({ part: { pauseReason: reason, args } }: { part: MessageToolCallPart }) {
  const t = useTranslate()
  // A limit and a missing reason have no card, and the arguments of the call are then shown as
  // they are.
  const card = isApprovalPauseReason(reason) ? getApproval(reason).describe(reason) : undefined
  // Without a text the title takes its place, so the box still says what is asked. Missing pieces
  // are filtered out before joining, which leaves no blank lines for them.
  const payload = card
    ? [card.text ?? card.title, card.justification, card.workdir && `Working directory: ${card.workdir}`]
        .filter(Boolean)
        .join('\n\n')
    : stringifyToolPayload(args)
  return (
    <>
      <div className="text-sm">
        <p>{describePause(reason, t).request}</p>
        <p className="text-tint-tertiary">{t('Respond in the action bar at the bottom.')}</p>
      </div>
      {payload && <DecisionText text={payload} className={STEP_BOX} />}
      <FileChange reason={reason} args={args} className={STEP_BOX} />
      {card?.explanation && (
        <p dir="auto" className="text-sm whitespace-pre-wrap wrap-anywhere text-tint-secondary select-text">
          {card.explanation}
        </p>
      )}
      {card?.explanationError && <p className="text-sm text-tint-tertiary">{t('Explanation failed')}</p>}
    </>
  )
}

/** How many lines, and the lines themselves. Nothing for other calls. */
function FileChange({ reason, args, className }: { reason?: ToolCallPauseReason; args: unknown; className: string }) {
  const t = useTranslate()
  // Kept in a constant, the comparison still narrows the type of the reason after the return
  // below, which is what FileMutationStatsLine needs.
  const isFileChange = reason?.type === 'file_mutation_approval'
  // The hook must come before the return for other calls, so the check is made inside it as well,
  // and arguments of other tools are never read as a change of a file.
  const change = useMemo(() => (isFileChange ? describeFileChange(args) : undefined), [isFileChange, args])
  if (!isFileChange) return null
  return (
    <>
      <FileMutationStatsLine reason={reason} />
      {change && <DecisionText text={change} label={t('Content')} className={className} />}
    </>
  )
}

function FileMutationStatsLine({
  reason,
}: {
  reason: Extract<ApprovalPauseReason, { type: 'file_mutation_approval' }>
}) {
  const t = useTranslate()
  const stats = getFileMutationDisplayStats(reason)
  if (!stats) return null
  const { mode, addedLines, removedLines, approximate } = stats
  // Writing tells one number, the lines to be written. Other modes go on to show added and removed
  // lines side by side.
  if (mode === 'write') {
    return (
      <p className="text-sm text-tint-secondary">
        {approximate && '~ '}
        {t('Writing {{count}} lines', { count: addedLines })}
      </p>
    )
  }
  // With 12 lines added, 3 removed and an approximate count this gives "~+12" and "~-3". The bdi
  // element below keeps the signs in front of their numbers in right-to-left languages.
  const about = approximate ? '~' : ''
  return (
    <p className="text-sm tabular-nums">
      <bdi dir="ltr">
        <span className="text-tint-success">{`${about}+${addedLines}`}</span>{' '}
        <span className="text-tint-error">{`${about}-${removedLines}`}</span>
      </bdi>
    </p>
  )
}

function ImageRequest({ images }: { images: ImageGenerationApprovalDetails }) {
  const t = useTranslate()
  // Aspect ratio and style may be missing, and are then left out along with their dots. The
  // warning about charges appears only where billing is "provider".
  const { prompt, count, aspectRatio, style, billing } = images
  const provider = useProviderName(images.provider)
  return (
    <>
      <DecisionText isProse text={prompt} label={t('Prompt')} className={`${BAR_BOX} text-sm`} />
      <p className="text-sm wrap-anywhere text-tint-secondary">
        {t('{{label}}: {{value}}', { label: t('Number of images'), value: count })}
        {[aspectRatio, style].map(text => text && <ExactText key={text} text={` · ${text}`} />)}
      </p>
      {billing === 'provider' && (
        <p className="text-sm text-tint-warning">
          {t('This request may incur charges from {{provider}}.', { provider })}
        </p>
      )}
    </>
  )
}

/** A model's own words: they may be long, and the command counts more. */
function Explanation({ text }: { text: string }) {
  // A text that fits into the height is shown whole, without the control to open it.
  const t = useTranslate()
  return (
    <Spoiler maxHeight={44} showLabel={t('Show more')} hideLabel={t('Show less')} className="text-sm">
      <p className="whitespace-pre-wrap wrap-anywhere text-tint-secondary select-text [unicode-bidi:plaintext]">
        {text}
      </p>
    </Spoiler>
  )
}
