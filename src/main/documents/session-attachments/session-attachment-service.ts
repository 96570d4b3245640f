/*
 * Answers the page's requests about files attached to sessions and runs the worker that indexes
 * them. Requests change or read the attachment store; new or retried work then wakes the worker,
 * and after most deletions it is told which ids to leave. Records on their way to the page go
 * through `toPage`, which drops canceled ones and adds whether a failed one can resume. Questions
 * are embedded and reranked with the functions gathered in `queryParts`.
 */
import { z } from 'zod'
import {
  AttachmentOwnerSchema,
  AttachmentQuerySchema,
  CreateAttachmentSchema,
  LiveOwnersSchema,
  MaintenanceRequestSchema,
  ReadParentsSchema,
  type SessionAttachment,
} from '../../../shared/session-attachments/requests'
import { checked } from '../../door/door'
import type { Service, ServiceParts } from '../../door/services'
import { getLogger } from '../../logging/logger'
import { embedQuestion } from '../models/embed'
import { loadRerankModel } from '../models/load-models'
import { getSessionAttachmentEmbeddingModelString, getSessionAttachmentEmbeddingProvider } from './attachment-models'
import { type AttachmentRecord, AttachmentStore } from './attachment-store'
import { AttachmentWorker } from './attachment-worker'
import { isSessionAttachmentCheckpointResumable } from './process-attachment'
import { queryAttachments } from './query-attachments'

/** After a start the window comes first. */
const DELAY_AFTER_START = 3000

const log = getLogger('session-attachment-rag:index')

/**
 * Store, worker and query functions are made once here and shared by all answers; the worker does
 * not run until `start` is called.
 */
export function createSessionAttachmentService({ store, databases, userData }: ServiceParts): Service {
  const attachments = new AttachmentStore(databases, userData)
  const worker = new AttachmentWorker({
    store: attachments,
    findContent: key => store.blobs.findStoreBlob(key),
    resolveEmbeddingProvider: getSessionAttachmentEmbeddingProvider,
  })
  const queryParts = {
    store: attachments,
    getRerankProvider: loadRerankModel,
    // A file has to be searched with the model that indexed it, as vectors of different models
    // cannot be compared. When modelString is undefined, the provider function falls back to the
    // model for new files.
    async embedQuery(query: string, modelString: string | undefined) {
      const { provider } = await getSessionAttachmentEmbeddingProvider(modelString)
      return embedQuestion(provider, query)
    },
  }

  // Gives a list of one record or none, so that `toPage` can drop canceled ones simply by
  // flattening.
  async function toRendererSessionAttachment(record: AttachmentRecord): Promise<SessionAttachment[]> {
    const { status } = record
    if (status === 'canceled') return []
    const model = getSessionAttachmentEmbeddingModelString()
    // The checkpoint is looked up for failed records only; for any other status the `&&` ends
    // before the call.
    const resumable = status === 'failed' && (await isSessionAttachmentCheckpointResumable(attachments, record, model))
    return [{ ...record, status, indexStatus: status, availability: 'allowed', resumable }]
  }
  // Waits for the deletion first, because the ids are known only from its result. If it fails, the
  // worker is told nothing and the error goes to the caller.
  async function leave(deleting: Promise<number[]>): Promise<number[]> {
    const ids = await deleting
    worker.leave(ids)
    return ids
  }
  // The records are converted side by side, yet the result keeps their order.
  const toPage = async (records: readonly AttachmentRecord[]) =>
    (await Promise.all(records.map(toRendererSessionAttachment))).flat()

  let starting: NodeJS.Timeout | undefined
  return {
    name: 'Session attachments',
    async start() {
      // The delay applies when the store is not empty; otherwise the worker starts at once.
      if (attachments.isEmpty) worker.start()
      else starting = setTimeout(() => worker.start(), DELAY_AFTER_START)
    },
    stop() {
      // Without this, a stop within the first three seconds would be followed by a start of the
      // worker. Clearing a timer that was never set does nothing.
      clearTimeout(starting)
      worker.stop()
    },
    answers: {
      'session-attachment-rag:create': checked(CreateAttachmentSchema, async (_, request) => {
        // The record is stored before the worker is woken, so that it is there when the worker
        // looks for something to do.
        const id = await attachments.createSessionAttachment(request)
        worker.wake()
        // The record is read back for the answer. It can be absent if it was deleted or canceled
        // in the meantime, and then the request fails.
        const [created] = await toPage(await attachments.listSessionAttachmentsByIds([id]))
        if (!created) throw new Error(`Session attachment ${id} not found`)
        return created
      }),
      'session-attachment-rag:get-attachments': checked(z.array(z.number()), async (_, ids) =>
        toPage(await attachments.listSessionAttachmentsByIds(ids)),
      ),
      'session-attachment-rag:retry': checked(z.number(), async (_, id) => {
        log.info(`Retry: attachmentId=${id}`)
        // The store has to take the retry in first; a worker woken earlier could find nothing to
        // do and go back to sleep.
        await attachments.retrySessionAttachment(id)
        worker.wake()
      }),
      'session-attachment-rag:rebind': checked(AttachmentOwnerSchema, (_, owner) =>
        attachments.rebindSessionAttachment(owner),
      ),
      'session-attachment-rag:delete-attachment': checked(z.number(), async (_, id) => {
        log.info(`Delete: attachmentId=${id}`)
        // The id is already known here, so the worker is told directly once the deletion is
        // through, without `leave`.
        await attachments.deleteSingleAttachment(id)
        worker.leave([id])
      }),
      'session-attachment-rag:delete-message-attachments': checked(z.string(), (_, id) =>
        leave(attachments.deleteMessageAttachments(id)),
      ),
      'session-attachment-rag:delete-session-attachments': checked(z.string(), (_, id) =>
        leave(attachments.deleteSessionAttachments(id)),
      ),
      'session-attachment-rag:cleanup-orphans': checked(LiveOwnersSchema, (_, live) =>
        leave(attachments.cleanupOrphanAttachments(live)),
      ),
      'session-attachment-rag:list-owners': () => attachments.listOwners(),
      'session-attachment-rag:run-maintenance': checked(MaintenanceRequestSchema, async (_, request) => ({
        interruptedFailedCount: 0,
        canceledPurgedCount: await attachments.purgeCanceledSessionAttachments(50),
        orphanDeletedIds: await leave(attachments.cleanupOrphanAttachments(request)),
      })),
      'session-attachment-rag:query': checked(AttachmentQuerySchema, (_, query) => queryAttachments(query, queryParts)),
      'session-attachment-rag:read-parents': checked(ReadParentsSchema, (_, { parentIds, attachmentIds }) =>
        attachments.readSessionAttachmentParents(parentIds, attachmentIds),
      ),
      'session-attachment-rag:get-debug-snapshot': async () => {
        // The recent attachments come as raw records, so they are taken out of the snapshot and
        // replaced by the form the page gets elsewhere. Canceled ones are therefore missing from
        // that list.
        const { recentAttachments, ...snapshot } = await attachments.getSessionAttachmentDebugSnapshot()
        return { ...snapshot, recentAttachments: await toPage(recentAttachments) }
      },
      'session-attachment-rag:clear-all': () => attachments.clearAllSessionAttachments(),
    },
  }
}
