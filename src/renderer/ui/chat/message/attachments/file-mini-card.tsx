/*
 * Draws the card of a file from its props alone and keeps no state. The status chooses the mark in
 * the corner, the colour of the words, and whether a progress bar or a way to recover appears.
 * Words given by the caller come first, then those the card finds for an error or a parser. One
 * surface takes the click that opens something, while the buttons for recovery and removal lie
 * over it as siblings.
 */
import { Loader } from '@mantine/core'
import { IconAlertCircle, IconCircleCheck } from '@tabler/icons-react'
import type { Ref } from 'react'
import { useTranslate } from '../../../../locales/translate'
import { getErrorStatusLabel, getTranslatedErrorMessage } from '../../../render/error-notices/attachment-failures'
import { getParserDisplayName } from './attachment-labels'
import { AttachmentSurface } from './attachment-surface'
import { FileIcon } from './file-icon'
import { FileName } from './file-name'
import { IndexingProgress } from './indexing-progress'
import { type Recovery, RecoveryButton } from './recovery-button'
import { RemoveButton } from './remove-button'

export interface FileMiniCardProps extends Recovery {
  /**
   * Reaches the outermost element, so that a caller can scroll the whole card into view.
   */
  ref?: Ref<HTMLDivElement>
  name: string
  /**
   * Without one the card shows no mark and has no words of its own.
   */
  status?: 'processing' | 'completed' | 'error'
  /** Takes the place of what the card says by itself. */
  statusText?: string
  /**
   * Named only on a completed card without a `statusText`.
   */
  parserType?: string
  /** In percent. */
  progressValue?: number
  /**
   * Turns the words to the warning colour, unless the card has failed: the error colour goes
   * first.
   */
  isTakingLong?: boolean
  /** An error code, or what was reported. */
  errorMessage?: string
  /**
   * Without it there is no button for removal.
   */
  onDelete?: () => void
  /**
   * Used only while the status is 'error'. Where it is missing, a failed card still opens its
   * preview, if it has one.
   */
  onErrorClick?: () => void
  /**
   * Without this, and without an error to open, the surface is plain text instead of a button.
   */
  onPreviewClick?: () => void
}

/** A file that goes with the next message: how far it is, what is wrong with it, and a way to take it out again. */
export function FileMiniCard(props: FileMiniCardProps) {
  const { ref, name, status, statusText, parserType, progressValue, isTakingLong, errorMessage, ...others } = props
  // What is left over goes to `RecoveryButton` as it is. A new prop of the card has to be taken
  // out here or above, or it ends up there too.
  const { onDelete, onErrorClick, onPreviewClick, ...recovery } = others
  const t = useTranslate()
  const hasFailed = status === 'error'
  // An `errorMessage` has no effect under another status. The full message goes into the tooltip,
  // as the card has room for two lines only.
  const error = hasFailed ? getTranslatedErrorMessage(errorMessage, t, recovery.recoveryAction) : undefined
  const ownLabel = hasFailed
    ? getErrorStatusLabel(errorMessage, t)
    : status === 'completed'
      ? getParserDisplayName(parserType, t)
      : undefined
  // A failed index thus reads "Indexing failed · 3/10 chunks" in place of the short name of its
  // error, while the tooltip still explains the error. An empty `statusText` would count as given
  // and leave the card without words.
  const label = statusText ?? ownLabel
  return (
    <div
      ref={ref}
      className="group relative h-27 w-33 shrink-0 overflow-hidden rounded-md border border-line bg-background-secondary text-center"
    >
      <AttachmentSurface
        label={label ? `${name}: ${label}` : name}
        tooltip={error ?? (onPreviewClick ? t('Click to view parsed content') : name)}
        onClick={(hasFailed && onErrorClick) || onPreviewClick}
        className="flex size-full flex-col items-center rounded-md px-2 pt-3 -outline-offset-2 enabled:hover:bg-background-hover"
      >
        <FileIcon filename={name} className="size-8 shrink-0 text-tint-tertiary" />
        <span className="mt-1.5 flex w-full flex-col items-center text-xs">
          <FileName name={name} />
        </span>
        {label && (
          <span
            className={`mt-0.5 flex max-w-full items-center gap-1 text-[0.6875rem] leading-tight ${hasFailed ? 'text-tint-error' : isTakingLong ? 'text-tint-warning' : 'text-tint-tertiary'}`}
          >
            {status === 'processing' && <Loader size={10} color="parlane-tertiary" className="shrink-0" />}
            <span className="line-clamp-2 wrap-anywhere">{label}</span>
          </span>
        )}
      </AttachmentSurface>
      <span className="pointer-events-none absolute start-1.5 top-1.5">
        {status === 'processing' && !statusText && <Loader size={14} color="parlane-tertiary" />}
        {status === 'completed' && <IconCircleCheck size={15} aria-hidden className="text-tint-success" />}
        {hasFailed && <IconAlertCircle size={15} aria-hidden className="text-tint-error" />}
      </span>
      {hasFailed && (
        <span className="absolute end-1 bottom-1">
          <RecoveryButton {...recovery} />
        </span>
      )}
      {status === 'processing' && <IndexingProgress value={progressValue} />}
      {onDelete && <RemoveButton onDelete={onDelete} name={name} />}
    </div>
  )
}
