/*
 * Answers requests about long files by joining one store, one worker and a search. A request that
 * adds work writes to the store first and wakes the worker after it, and one that deletes tells
 * the worker the ids once the store is done. Where files go back to the caller, their records pass
 * through one conversion that drops the canceled ones and adds what is worked out afresh, such as
 * whether a failed file can be resumed.
 */
import { z } from 'zod'
import {
  CreateLongFileSchema,
  LiveOwnersSchema,
  type LongFile,
  LongFileOwnerSchema,
  LongFileQuerySchema,
  MaintenanceRequestSchema,
  ReadParentsSchema,
} from '../../../shared/long-files/requests'
import { checked } from '../../door/door'
import type { Service, ServiceParts } from '../../door/services'
import { getLogger } from '../../logging/logger'
import { embedQuestion } from '../models/embed'
import { loadRerankModel } from '../models/load-models'
import { getSessionAttachmentEmbeddingModelString, getSessionAttachmentEmbeddingProvider } from './embedding-model'
import { isSessionAttachmentCheckpointResumable } from './index-long-file'
import { type LongFileRecord, LongFileStore } from './long-file-store'
import { LongFileWorker } from './long-file-worker'
import { searchLongFiles } from './search-long-files'

/** After a start the window comes first. */
const DELAY_AFTER_START = 3000

const log = getLogger('session-attachment-rag:index')

export function createLongFileService({ store, databases, userData }: ServiceParts): Service {
  const longFiles = new LongFileStore(databases, userData)
  const worker = new LongFileWorker({
    store: longFiles,
    findContent: key => store.blobs.findStoreBlob(key),
    resolveEmbeddingProvider: getSessionAttachmentEmbeddingProvider,
  })
  const queryParts = {
    store: longFiles,
    getRerankProvider: loadRerankModel,
    // Vectors can only be compared when the same model made them, so the caller names the model
    // and the provider is looked up for each query.
    async embedQuery(query: string, modelString: string | undefined) {
      const { provider } = await getSessionAttachmentEmbeddingProvider(modelString)
      return embedQuestion(provider, query)
    },
  }

  // Gives a list of one or none, so that `toPage` can drop canceled files by flattening.
  async function toRendererSessionAttachment(record: LongFileRecord): Promise<LongFile[]> {
    const { status } = record
    if (status === 'canceled') return []
    const model = getSessionAttachmentEmbeddingModelString()
    // The checkpoint is only looked at for failed files; for the others `&&` stops before the
    // call.
    const resumable = status === 'failed' && (await isSessionAttachmentCheckpointResumable(longFiles, record, model))
    return [{ ...record, status, indexStatus: status, availability: 'allowed', resumable }]
  }
  // Takes the deletion while it still runs and waits for it, so the worker hears of the ids only
  // when the store is done. If the deletion fails, the error goes to the caller and the worker is
  // not told.
  async function leave(deleting: Promise<number[]>): Promise<number[]> {
    const ids = await deleting
    worker.leave(ids)
    return ids
  }
  // The order of the records is kept: of three with the second canceled, `[[a], [], [c]]` becomes
  // `[a, c]`.
  const toPage = async (records: readonly LongFileRecord[]) =>
    (await Promise.all(records.map(toRendererSessionAttachment))).flat()

  let starting: NodeJS.Timeout | undefined
  return {
    name: 'Long files',
    async start() {
      // Without a records file no file can be waiting, so there is no work to hold back.
      if (longFiles.isEmpty) worker.start()
      else starting = setTimeout(() => worker.start(), DELAY_AFTER_START)
    },
    stop() {
      // Without this, a stop within the first three seconds would be followed by the timer
      // starting the worker again.
      clearTimeout(starting)
      worker.stop()
    },
    answers: {
      'session-attachment-rag:create': checked(CreateLongFileSchema, async (_, request) => {
        const id = await longFiles.createSessionAttachment(request)
        // Only after the insert, or the worker could look before there is a row to find.
        worker.wake()
        // Read back because the insert gives only the id. The list is empty when the file was
        // canceled or deleted in between, and the request then fails.
        const [created] = await toPage(await longFiles.listSessionAttachmentsByIds([id]))
        if (!created) throw new Error(`Session attachment ${id} not found`)
        return created
      }),
      'session-attachment-rag:get-attachments': checked(z.array(z.number()), async (_, ids) =>
        toPage(await longFiles.listSessionAttachmentsByIds(ids)),
      ),
      'session-attachment-rag:retry': checked(z.number(), async (_, id) => {
        log.info(`Retry: attachmentId=${id}`)
        // Throws unless the file had failed, and then the worker is not woken.
        await longFiles.retrySessionAttachment(id)
        worker.wake()
      }),
      'session-attachment-rag:rebind': checked(LongFileOwnerSchema, (_, owner) =>
        longFiles.rebindSessionAttachment(owner),
      ),
      'session-attachment-rag:delete-attachment': checked(z.number(), async (_, id) => {
        log.info(`Delete: attachmentId=${id}`)
        await longFiles.deleteSingleAttachment(id)
        // Told in both cases, whether the store deleted the file or only marked it as canceled.
        worker.leave([id])
      }),
      'session-attachment-rag:delete-message-attachments': checked(z.string(), (_, id) =>
        leave(longFiles.deleteMessageAttachments(id)),
      ),
      'session-attachment-rag:delete-session-attachments': checked(z.string(), (_, id) =>
        leave(longFiles.deleteSessionAttachments(id)),
      ),
      'session-attachment-rag:cleanup-orphans': checked(LiveOwnersSchema, (_, live) =>
        leave(longFiles.cleanupOrphanAttachments(live)),
      ),
      'session-attachment-rag:list-owners': () => longFiles.listOwners(),
      'session-attachment-rag:run-maintenance': checked(MaintenanceRequestSchema, async (_, request) => ({
        interruptedFailedCount: 0,
        canceledPurgedCount: await longFiles.purgeCanceledSessionAttachments(50),
        orphanDeletedIds: await leave(longFiles.cleanupOrphanAttachments(request)),
      })),
      'session-attachment-rag:query': checked(LongFileQuerySchema, (_, query) => searchLongFiles(query, queryParts)),
      'session-attachment-rag:read-parents': checked(ReadParentsSchema, (_, { parentIds, attachmentIds }) =>
        longFiles.readSessionAttachmentParents(parentIds, attachmentIds),
      ),
      'session-attachment-rag:get-debug-snapshot': async () => {
        // The records are taken out here, as they still need the conversion; the rest goes on
        // unchanged.
        const { recentAttachments, ...snapshot } = await longFiles.getSessionAttachmentDebugSnapshot()
        return { ...snapshot, recentAttachments: await toPage(recentAttachments) }
      },
      'session-attachment-rag:clear-all': () => longFiles.clearAllSessionAttachments(),
    },
  }
}
