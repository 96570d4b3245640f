/*
 * Draws one file of a knowledge base: its name, date and size, how far its indexing is, and
 * buttons to retry, pause, resume or delete it. What is shown follows from the file's status, and
 * the row keeps no state of its own. The buttons hand the file and a controller method to
 * changeFile, so a row looks different once a new file object comes in from the list. The chunk
 * count is a button too, which passes the file up to the list for the preview.
 */
import { ActionIcon, Progress } from '@mantine/core'
import {
  IconCircleCheck,
  IconLoader,
  IconPlayerPause,
  IconPlayerPlay,
  type IconProps,
  IconRefresh,
  IconTrash,
} from '@tabler/icons-react'
import { type ComponentProps, type ComponentType, memo } from 'react'
import type { KnowledgeBaseFile, KnowledgeBaseFileStatus } from '../../../../../shared/knowledge-base/requests'
import { formatByteSize } from '../../../../core/format/numbers'
import { getParserName } from '../../../../core/settings/document-parsers'
import type { PlainTextKey } from '../../../../locales/text-keys'
import { useTranslate } from '../../../../locales/translate'
import { platform } from '../../../../platform/desktop/platform'
import { useLanguage } from '../../../../platform/settings/current-settings'
import { getProgressValue } from '../../../chat/message/attachments/attachment-labels'
import { FileIcon } from '../../../chat/message/attachments/file-icon'
import { AppTooltip } from '../../../render/components/app-tooltip'
import { keepFocusNear } from '../../../render/components/keep-focus-near'
import { changeFile } from './change-file'
import { FailureBadge } from './failure-badge'
import { formatFileDate } from './file-date'
import { hasTooMuchText, needsSignIn } from './server-parsing'

/**
 * The parser of the base can differ from the file's own parser_type. The first words the retry
 * button, the second names what read the file.
 */
interface FileRowProps {
  file: KnowledgeBaseFile
  /** Of its base. */
  parserType: string | undefined
  onPreview: (file: KnowledgeBaseFile) => void
}

/**
 * Memo compares the props by identity, so a row is drawn again when its file object is replaced.
 * An onPreview made anew at each render of the list would undo the saving.
 */
export const FileRow = memo(function FileRow({ file, parserType, onPreview }: FileRowProps) {
  const t = useTranslate()
  const language = useLanguage()
  const { filename, file_size, createdAt, status } = file
  // Pausing, resuming and deleting pass this controller's methods on as bare functions, so they
  // must work without being called on the controller.
  const controller = platform.getKnowledgeBaseController()
  const isPaused = status === 'paused'
  // A base without a parser setting counts as local, as it does in getAcceptedFormats.
  const isLocal = (parserType ?? 'local') === 'local'
  // Needing to sign in goes before the parser of the base. The same test is the second argument of
  // retryFile, so the label and the place where the file is read again agree.
  const retryLabel = needsSignIn(file) ? t('Retry with Server Parsing') : isLocal ? t('Retry locally') : t('Retry')
  return (
    <li className="flex flex-wrap items-center gap-2 border-b border-line py-2 pe-1 last:border-b-0">
      <FileIcon filename={filename} className="hidden size-6 shrink-0 @xs:block" />
      <div className="min-w-0 flex-1 basis-24">
        <p className="truncate" title={filename}>
          <bdi>{filename}</bdi>
        </p>
        <p className="flex flex-wrap items-center gap-x-2 text-xs text-tint-tertiary">
          <span>{formatFileDate(createdAt, language)}</span>
          <bdi>{formatByteSize(file_size)}</bdi>
          {status === 'done' && <span>{getParserName(file.parser_type, t)}</span>}
          <Chunks file={file} onPreview={onPreview} />
        </p>
      </div>
      <div className="ms-auto flex items-center gap-2">
        <Status file={file} />
        <div className="flex justify-end @xs:w-15">
          {status === 'failed' && !hasTooMuchText(file) && (
            <Action
              label={retryLabel}
              icon={IconRefresh}
              onClick={() => changeFile(file, id => controller.retryFile(id, needsSignIn(file)))}
            />
          )}
          {(status === 'processing' || isPaused) && ( // One button, which keeps the focus.
            <Action
              label={isPaused ? t('Resume') : t('Pause')}
              icon={isPaused ? IconPlayerPlay : IconPlayerPause}
              onClick={() => changeFile(file, isPaused ? controller.resumeFile : controller.pauseFile)}
            />
          )}
          <Action
            data-delete
            label={t('Delete')}
            icon={IconTrash}
            disabled={status === 'processing'}
            onClick={({ currentTarget }) =>
              keepFocusNear(currentTarget, '[data-delete]:enabled', () => changeFile(file, controller.deleteFile))
            }
          />
        </div>
      </div>
    </li>
  )
})

/** How much of the file can be found, and the way to look at it. */
function Chunks({ file, onPreview }: Pick<FileRowProps, 'file' | 'onPreview'>) {
  const t = useTranslate()
  const { status, chunk_count, total_chunks } = file
  // The total is 0 until the text has been split, and there is no progress to show before that.
  // With 3 of 12 chunks done the button says 3/12, and once the file is done it gives the bare
  // count.
  const isUnderWay = (status === 'processing' || status === 'paused') && total_chunks > 0
  // Queued and failed files show nothing here, nor do those still being read.
  if (status !== 'done' && !isUnderWay) return null
  // Falls back to 0, since the bar needs a number.
  const percent = getProgressValue(chunk_count, total_chunks) ?? 0
  return (
    <>
      <button
        type="button"
        className="underline underline-offset-2 hover:text-tint-primary"
        onClick={() => onPreview(file)}
      >
        <bdi>
          {isUnderWay ? `${chunk_count}/${total_chunks} ${t('chunks')} (${percent}%)` : `${chunk_count} ${t('chunks')}`}
        </bdi>
      </button>
      {isUnderWay && (
        <Progress
          value={percent}
          size="xs"
          className="w-full"
          color={status === 'paused' ? 'parlane-warning' : 'parlane-brand'}
          aria-label={t('Indexing')}
        />
      )}
    </>
  )
}

interface StatusLook {
  label: PlainTextKey
  icon: ComponentType<IconProps>
  className: string
}

/**
 * Leaving out 'failed' makes the compiler ask for a look whenever another status is added. Failed
 * files have a badge instead of an icon.
 */
const LOOKS: Record<Exclude<KnowledgeBaseFileStatus, 'failed'>, StatusLook> = {
  done: { label: 'Indexed', icon: IconCircleCheck, className: 'text-tint-success' },
  processing: { label: 'Indexing', icon: IconLoader, className: 'animate-spin text-tint-warning' },
  pending: { label: 'Queued', icon: IconLoader, className: 'text-tint-tertiary' },
  paused: { label: 'Paused', icon: IconPlayerPause, className: 'text-tint-warning' },
}

function Status({ file }: { file: KnowledgeBaseFile }) {
  const t = useTranslate()
  // Has to come before the lookup: it narrows the status to those LOOKS has an entry for.
  if (file.status === 'failed') return <FailureBadge file={file} />
  const { label, icon: Icon, className } = LOOKS[file.status]
  return (
    <AppTooltip label={t(label)}>
      <span className="flex shrink-0">
        <Icon size={18} className={className} role="img" aria-label={t(label)} />
      </span>
    </AppTooltip>
  )
}

interface ActionProps extends ComponentProps<typeof ActionIcon<'button'>> {
  label: string
  icon: ComponentType<IconProps>
}

/**
 * The label serves as tooltip and as accessible name, as the button shows just an icon. The other
 * props are spread last, so a className given here would replace the one for disabled buttons.
 */
const Action = ({ label, icon: Icon, ...button }: ActionProps) => (
  <AppTooltip label={label}>
    <ActionIcon aria-label={label} className="disabled:bg-transparent" {...button}>
      <Icon size={18} />
    </ActionIcon>
  </AppTooltip>
)
