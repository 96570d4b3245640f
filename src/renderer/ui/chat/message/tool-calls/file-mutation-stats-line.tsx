/*
 * Turns the reason of a pending file change into one line of numbers. It takes them from
 * getFileMutationDisplayStats, and words them by the mode of the change.
 */
import { getFileMutationDisplayStats } from '../../../../agent/tools/files/change-stats'
import type { ApprovalPauseReason } from '../../../../core/pauses/pause-reasons'
import { useTranslate } from '../../../../locales/translate'

/** How many lines a change of a file would add and remove. */
export function FileMutationStatsLine({
  reason,
}: {
  reason: Extract<ApprovalPauseReason, { type: 'file_mutation_approval' }>
}) {
  const t = useTranslate()
  const stats = getFileMutationDisplayStats(reason)
  // Without numbers nothing is drawn, not even an empty paragraph.
  if (!stats) return null
  const { mode, addedLines, removedLines, approximate } = stats
  // A write has no removed lines to tell, so it gets a sentence in place of the signed pair.
  if (mode === 'write') {
    return (
      <p className="text-sm text-tint-secondary">
        {approximate && '~ '}
        {t('Writing {{count}} lines', { count: addedLines })}
      </p>
    )
  }
  // An exact count of 4 and 0 reads "+4" and "-0"; an approximate one puts "~" before both.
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
