/*
 * Follows the index record of one long file and offers a way to recover it after a failure. A
 * query asks for the record every 1.5 seconds while it is pending or being indexed, and stops once
 * it is neither. Recovery asks the controller to try again and then fetches once more, which sets
 * the polling going again if the record is running.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { LongFile } from '../../../../../shared/long-files/requests'
import type { FileState } from '../../../../../shared/session/long-file-state'
import type { MessageFile } from '../../../../../shared/session/message'
import { describeRecord } from '../../../../engine/attachments/long-files'
import { useTranslate } from '../../../../locales/translate'
import { rendererApplication } from '../../../../platform/application'
import { platform } from '../../../../platform/desktop/platform'
import { toastActions } from '../../../../platform/ui-state/toasts'
import type { Recovery } from './recovery-button'

const INTERVAL_MS = 1500

interface Indexing extends FileState, Recovery {
  sessionAttachmentProcessingStartedAt?: number
  sessionAttachmentError?: string
}

/**
 * How far the index of a long file is, asked again and again until it is settled. To be laid over what was stored with the
 * file, which holds where nobody can tell.
 */
export function useIndexing({ sessionAttachmentId: id }: Pick<MessageFile, 'sessionAttachmentId'>): Indexing {
  const t = useTranslate()
  const [recovering, setRecovering] = useState(false)
  const { data: record, refetch } = useQuery(
    {
      ...indexingQuery(id),
      enabled: id !== undefined,
      // Judged anew from the latest record after each answer.
      refetchInterval: ({ state }) => (isRunning(state.data) ? INTERVAL_MS : false),
      refetchIntervalInBackground: true,
      refetchOnWindowFocus: 'always',
    },
    rendererApplication.queryClient,
  )
  // The flag is cleared in the end whether the retry worked or threw, so the button can't stay
  // busy.
  const recover = async (attachmentId: number) => {
    setRecovering(true)
    try {
      await platform.getSessionAttachmentRagController().retryAttachment(attachmentId)
      toastActions.add(t('Queued'))
      // Needed because a failed record is no longer polled, and the old status would stay on show.
      await refetch()
    } catch (error) {
      toastActions.add(
        t('{{label}}: {{value}}', {
          label: t('Failed'),
          value: error instanceof Error ? error.message : String(error),
        }),
      )
    } finally {
      setRecovering(false)
    }
  }
  // While loading, without an id or without a record, nothing is laid over the stored fields.
  if (!record) return {}
  return {
    ...describeRecord(record),
    sessionAttachmentProcessingStartedAt: record.processingStartedAt,
    sessionAttachmentError: record.error,
    recoveryAction: record.resumable ? 'continue' : 'retry',
    onRecover: record.status === 'failed' ? () => void recover(record.id) : undefined,
    recovering,
  }
}

/** Null for a file whose record is gone. */
const indexingQuery = (id = 0) => ({
  queryKey: ['session-attachment-rag-attachments', id],
  // Null and not undefined, which a query function may not return. The default id of 0 isn't asked
  // for, as the query is disabled without an id.
  queryFn: async () => (await platform.getSessionAttachmentRagController().getAttachments([id]))[0] ?? null,
  staleTime: INTERVAL_MS,
})

const isRunning = (record: LongFile | null | undefined) => record?.status === 'pending' || record?.status === 'indexing'
