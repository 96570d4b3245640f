/*
 * Lists the files that could not be read and lets people send them to the hosted service, one at a
 * time or all together. Both ways go through retry, which marks the files as on their way, queues
 * them side by side, has the list of the base loaded anew and then takes the marks off. Failures
 * come back as values rather than exceptions, so the callers can count them or show them in a
 * toast.
 */
import { Button } from '@mantine/core'
import { IconRefresh } from '@tabler/icons-react'
import { useState } from 'react'
import { getErrorMessage } from '../../../../../shared/errors/error-status'
import type { KnowledgeBaseFile } from '../../../../../shared/knowledge-base/requests'
import { formatByteSize } from '../../../../core/format/numbers'
import { useTranslate } from '../../../../locales/translate'
import { platform } from '../../../../platform/desktop/platform'
import { invalidateFiles } from '../../../../platform/knowledge-base/knowledge-base-queries'
import { toastActions } from '../../../../platform/ui-state/toasts'
import { FileIcon } from '../../../chat/message/attachments/file-icon'
import { AdaptiveModal } from '../../../render/components/adaptive-modal'
import { toastError } from '../../../render/error-notices/toast-error'
import { FailureBadge } from './failure-badge'
import { canRetryKnowledgeBaseFileWithServer } from './server-parsing'

interface RemoteRetryModalProps {
  opened: boolean
  onClose: () => void
  /** Of one base. Those that wait again leave the list with the next look at it. */
  failedFiles: readonly KnowledgeBaseFile[]
}

/** Sends files that could not be read on this machine to the hosted service. */
export function RemoteRetryModal({ opened, onClose, failedFiles }: RemoteRetryModalProps) {
  const t = useTranslate()
  // Ids of the files on their way, which drive the spinners. The button for all spins when each
  // file that can be retried is among them, even if they were started one by one.
  const [retried, setRetried] = useState<ReadonlySet<number>>(new Set())
  // The other files stay in the list and say that no retry is available. Filtering keeps the same
  // objects, which is why the rows can ask with includes.
  const retryable = failedFiles.filter(canRetryKnowledgeBaseFileWithServer)

  /** Gives the failure, if it is one. */
  const queue = async (file: KnowledgeBaseFile): Promise<string | undefined> => {
    try {
      await platform.getKnowledgeBaseController().retryFile(file.id, true)
    } catch (error) {
      // Returned and not thrown, or a single failure would make Promise.all reject and hide how
      // the other files fared.
      return getErrorMessage(error)
    }
  }
  const retry = async (files: readonly KnowledgeBaseFile[]) => {
    const ids = files.map(({ id }) => id)
    // Builds on the current set, as another retry may have been started in the meantime.
    setRetried(current => new Set([...current, ...ids]))
    // The results keep the order of the files, with undefined for each that was queued.
    const failures = await Promise.all(files.map(queue))
    const [first] = files
    // Awaited before the marks go, so the buttons keep spinning until then. One file is enough to
    // name the base, as they all belong to the same one.
    if (first) await invalidateFiles(first.kb_id)
    // Takes off just the ids of this run, so a retry that is still going on keeps its spinner.
    setRetried(current => new Set([...current].filter(id => !ids.includes(id))))
    return failures
  }
  const retryOne = async (file: KnowledgeBaseFile) => {
    const { filename } = file
    const [error] = await retry([file])
    if (error === undefined) toastActions.add(t('File {{filename}} queued for server parsing', { filename }))
    else toastError(error, (reason = '') => t('Failed to retry {{filename}}: {{error}}', { filename, error: reason }))
  }
  const retryAll = async () => {
    const failures = await retry(retryable)
    // With three files and one failure the list is like [undefined, 'reason', undefined]: 1
    // failed, 2 queued, and both toasts appear.
    const failed = failures.filter(error => error !== undefined).length
    const queued = failures.length - failed
    if (queued > 0) toastActions.add(t('{{count}} file(s) queued for server parsing', { count: queued }))
    if (failed > 0) toastActions.add(t('{{count}} file(s) failed to queue', { count: failed }))
    // Closes even if some could not be queued; the toast has told how many.
    onClose()
  }
  return (
    <AdaptiveModal opened={opened} onClose={onClose} size="lg" title={t('Retry with Server Parsing')}>
      <Button
        variant="default"
        className="mb-3"
        leftSection={<IconRefresh size={16} />}
        disabled={retryable.length === 0}
        loading={retryable.length > 0 && retryable.every(({ id }) => retried.has(id))}
        onClick={retryAll}
      >
        {t('Retry All')} ({retryable.length})
      </Button>
      <ul>
        {failedFiles.map(file => (
          <li key={file.id} className="flex flex-wrap items-center gap-2 border-b border-line py-2 last:border-b-0">
            <FileIcon filename={file.filename} className="size-6 shrink-0" />
            <div className="min-w-24 flex-1">
              <p className="truncate" title={file.filename}>
                <bdi>{file.filename}</bdi>
              </p>
              <p className="text-xs text-tint-tertiary">
                <bdi>{formatByteSize(file.file_size)}</bdi>
              </p>
            </div>
            <div className="ms-auto flex items-center gap-2">
              <FailureBadge file={file} />
              {retryable.includes(file) ? (
                <Button
                  size="compact-sm"
                  variant="subtle"
                  loading={retried.has(file.id)}
                  onClick={() => retryOne(file)}
                >
                  {t('Retry')}
                </Button>
              ) : (
                <span className="text-xs text-tint-tertiary">{t('No retry available')}</span>
              )}
            </div>
          </li>
        ))}
      </ul>
    </AdaptiveModal>
  )
}
