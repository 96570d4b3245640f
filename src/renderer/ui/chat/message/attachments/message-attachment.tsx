/*
 * Draws the card of one file or link in a message: an icon, the name, a line of details and, for a
 * file that is searched by retrieval, the state of its index. The stored index fields are first
 * turned into one small record of state, status text, progress and problem; the details line,
 * tooltip, mark, recovery button and progress bar read that record and not the raw fields. A click
 * depends on the storage key alone, so a file whose indexing failed can still be opened if it has
 * one.
 */
import { Loader } from '@mantine/core'
import { IconAlertTriangle, IconCircleCheck, IconEye, IconLink } from '@tabler/icons-react'
import { cutText } from '../../../../../shared/cut-text'
import type { MessageFile } from '../../../../../shared/session/message'
import { type Translate, useTranslate } from '../../../../locales/translate'
import { openDialog } from '../../../render/components/dialogs/dialogs'
import '../../../render/components/dialogs/content-viewer'
import {
  formatAttachmentSize,
  getFileTypeLabel,
  getIndexingStageLabel,
  getParserDisplayName,
  getProgressValue,
  isTakingLong,
  joinLabels,
} from './attachment-labels'
import { AttachmentSurface } from './attachment-surface'
import { FileIcon } from './file-icon'
import { FileName } from './file-name'
import { IndexingProgress } from './indexing-progress'
import { type Recovery, RecoveryButton } from './recovery-button'

/**
 * The stored fields that the card reads. Pick checks them against MessageFile, so a field renamed
 * there fails to compile here.
 */
type FieldsOfFile =
  | 'storageKey'
  | 'byteLength'
  | 'parserType'
  | 'ragMode'
  | 'sessionAttachmentAvailability'
  | 'sessionAttachmentIndexStatus'
  | 'sessionAttachmentBlockedReason'
  | 'sessionAttachmentStatus'
  | 'sessionAttachmentChunkCount'
  | 'sessionAttachmentTotalChunks'
  | 'sessionAttachmentEmbeddedChunks'
  | 'sessionAttachmentIndexingStage'

export interface MessageAttachmentProps extends Pick<MessageFile, FieldsOfFile>, Recovery {
  label: string
  /** Only files have one, only links have an address. */
  filename?: string
  url?: string
  fileType?: string
  sessionAttachmentProcessingStartedAt?: number
  sessionAttachmentError?: string
}

/** A file or link of a message. A click shows the text that was read from it. */
export function MessageAttachment(attachment: MessageAttachmentProps) {
  const { label, filename, fileType, byteLength, storageKey, ragMode } = attachment
  const t = useTranslate()
  // Undefined for links and for files in another mode, and then the mark, the recovery button and
  // the progress bar all stay away.
  const indexing = ragMode === 'session-retrieval' ? describeIndexing(attachment, t) : undefined
  // The index status takes the parser's place in the details, so at most one of the two is told,
  // here and in the dialog's metadata.
  const parser = filename && !indexing ? getParserDisplayName(attachment.parserType, t) : undefined
  const details = joinLabels([
    filename && getFileTypeLabel(filename, fileType),
    formatAttachmentSize(byteLength),
    parser,
    indexing?.status,
  ])
  const show = () =>
    void openDialog('content-viewer', {
      title: nameContent(attachment, t),
      storageKey,
      metadata: [
        ...(parser ? [{ value: parser }] : []),
        ...(indexing ? [{ label: t('Status'), value: indexing.status }] : []),
      ],
    })
  return (
    <div className="group relative flex min-w-0 items-center overflow-hidden rounded-md border border-line bg-background-primary pe-2">
      <AttachmentSurface
        label={joinLabels([label, details])}
        tooltip={
          indexing?.problem ? `${label}\n${indexing.problem}` : storageKey ? t('Click to view parsed content') : label
        }
        onClick={storageKey ? show : undefined}
        className="flex min-w-0 flex-1 items-center gap-2 rounded-md p-1.5 text-start -outline-offset-2"
      >
        <span className="grid size-8 shrink-0 place-items-center rounded-sm bg-background-secondary text-tint-tertiary">
          {filename ? <FileIcon filename={filename} className="size-5" /> : <IconLink size={18} stroke={1.5} />}
        </span>
        <span className="min-w-0 flex-1 leading-tight">
          <span className="block text-xs">
            <FileName name={label} />
          </span>
          <Details text={details} progress={indexing?.progress} />
        </span>
      </AttachmentSurface>
      {storageKey && (
        <IconEye
          size={16}
          aria-hidden
          className="pointer-events-none shrink-0 text-tint-tertiary opacity-0 transition-opacity group-hover:opacity-100 group-has-focus-visible:opacity-100"
        />
      )}
      {indexing && <IndexingMark state={indexing.state} />}
      {indexing?.state === 'failed' && <RecoveryButton {...attachment} />}
      {indexing?.state === 'running' && <IndexingProgress value={indexing.progress} />}
    </div>
  )
}

/** On one line. Where it is too long, people still see how far the file is. */
function Details({ text, progress }: { text: string; progress?: number }) {
  // Must equal the end of the status that describeIndexing builds, because it is cut off by length
  // and not searched for. With a progress of 40, "4/10 chunks (40%)" becomes "4/10 chunks", which
  // may shrink to an ellipsis, and " (40%)", which may not. Whatever is joined after the status
  // would break this.
  const end = progress === undefined ? '' : ` (${progress}%)`
  return (
    <span dir="auto" className="mt-0.5 flex w-fit max-w-full whitespace-pre text-[0.6875rem] text-tint-tertiary">
      <span className="overflow-hidden text-ellipsis">{text.slice(0, text.length - end.length)}</span>
      {end && <span className="shrink-0">{end}</span>}
    </span>
  )
}

type IndexingState = 'blocked' | 'ready' | 'failed' | 'running'

interface Indexing {
  state: IndexingState
  status: string
  /**
   * Set only while running, and only where a percentage is known. The status then ends in the same
   * number.
   */
  progress?: number
  /**
   * Stands under the name in the tooltip. It can be missing even for a blocked or failed file, and
   * the tooltip then falls back to its usual text.
   */
  problem?: string
}

/** How a large file gets on that is searched, not sent. */
function describeIndexing(attachment: MessageAttachmentProps, t: Translate): Indexing {
  const { sessionAttachmentChunkCount: count = 0, sessionAttachmentEmbeddedChunks: embedded = 0 } = attachment
  // Takes the raw fields and not the defaults of 0 above, so that a missing count can be told from
  // a count of zero.
  const progress = getProgressValue(attachment.sessionAttachmentEmbeddedChunks, attachment.sessionAttachmentTotalChunks)
  // Without a stored total this reads "0/undefined chunks", so both uses below stand behind a
  // check that progress is defined.
  const chunks = `${embedded}/${attachment.sessionAttachmentTotalChunks} ${t('chunks')}`
  // Comes before the index status, so a blocked file is shown as unavailable even if its index is
  // ready.
  if (attachment.sessionAttachmentAvailability === 'blocked') {
    return { state: 'blocked', status: t('Unavailable'), problem: attachment.sessionAttachmentBlockedReason }
  }
  // The second status counts only where the first is missing. Any value other than 'ready' or
  // 'failed', and no value at all, is shown as running.
  switch (attachment.sessionAttachmentIndexStatus ?? attachment.sessionAttachmentStatus) {
    case 'ready':
      return { state: 'ready', status: count > 0 ? t('Indexed · {{count}} chunks', { count }) : t('Indexed') }
    case 'failed':
      // How far it came is told only if something was embedded: 3 of 10 adds "3/10 chunks", 0 of
      // 10 adds nothing. Progress is left out, so no percentage is split off.
      return {
        state: 'failed',
        status: joinLabels([t('Indexing failed'), progress !== undefined && embedded > 0 ? chunks : undefined]),
        problem: attachment.sessionAttachmentError,
      }
    default: {
      const isLong = isTakingLong(attachment.sessionAttachmentProcessingStartedAt)
      const stage = getIndexingStageLabel(attachment.sessionAttachmentIndexingStage, t)
      // Without a percentage, "Still indexing" replaces the stage; with one, both are told. The
      // percentage has to stay last for Details.
      const status =
        progress === undefined
          ? [isLong ? t('Still indexing') : stage]
          : [isLong ? t('Still indexing') : undefined, stage, `${chunks} (${progress}%)`]
      return { state: 'running', status: joinLabels(status), progress }
    }
  }
}

function IndexingMark({ state }: { state: IndexingState }) {
  if (state === 'running') return <Loader size={14} color="parlane-tertiary" className="shrink-0" />
  if (state === 'ready') return <IconCircleCheck size={16} aria-hidden className="shrink-0 text-tint-success" />
  // Blocked and failed share this mark. The icons are hidden from screen readers, which get the
  // status from the label of the surface.
  return <IconAlertTriangle size={16} aria-hidden className="shrink-0 text-tint-warning" />
}

/** An address is cut after so many characters. */
const LONGEST_ADDRESS = 50

/**
 * A filename wins over an address, and with neither the title is plain. An address of exactly 50
 * characters stays whole; one of 51 is cut and gets three dots.
 */
function nameContent({ filename, url }: MessageAttachmentProps, t: Translate): string {
  if (filename) return t('{{label}}: {{value}}', { label: t('File Content'), value: filename })
  if (!url) return t('Content')
  return t('{{label}}: {{value}}', {
    label: t('Link Content'),
    value: url.length > LONGEST_ADDRESS ? `${cutText(url, LONGEST_ADDRESS)}...` : url,
  })
}
