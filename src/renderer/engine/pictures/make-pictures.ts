// Has pictures made: by the hosted service, which goes on by itself and is asked how far it is, or by a model of people's
// own. Each order is paid for, so nothing is ordered twice, and what is ready is kept whatever else fails.
import type { ImageGeneration } from '../../../shared/session/image-generation'
import { IMAGE_GENERATION_POLL_INTERVAL_MS, isUnknownTask } from '../../models/hosted/image-tasks'
import { platform } from '../../platform/desktop/platform'
import { getLogger } from '../../platform/logging/logger'
import { holdBlobsOfForm } from '../../platform/storage/recent-blob-writes'
import { keepPageFor } from '../../platform/work-under-way'
import { beginRun, endRun, type PictureRun, setCurrentRecordId } from './current-generation'
import { followHostedTask, orderHostedPictures, requireHostedCredential, shouldUseAsyncPath } from './hosted-pictures'
import { countMissing, getErrorRecordUpdate, NO_ERROR } from './outcome'
import { paintPictures } from './own-models'
import { createRecord, updateRecord } from './picture-records'

const log = getLogger('image-generation-actions')

export type PictureRequest = Pick<ImageGeneration, 'prompt' | 'referenceImages' | 'model'> &
  Partial<Pick<ImageGeneration, 'dalleStyle' | 'imageGenerateNum' | 'parentIds' | 'aspectRatio' | 'source'>>

export interface StartedGeneration {
  recordId: string
  /** Milliseconds since the epoch. */
  startedAt: number
  monitoring: { mode: 'polling'; intervalMs: number } | { mode: 'direct' }
  /** The record with what came of it; null when people have cancelled it, or deleted the record. */
  completion: Promise<ImageGeneration | null>
}

/** Resolves once there is a record and its pictures are being made. `onRecordCreated` may still prevent that by failing. */
export async function startImageGeneration(
  { aspectRatio, ...request }: PictureRequest,
  { onRecordCreated }: { onRecordCreated?: (record: ImageGeneration) => unknown } = {},
): Promise<StartedGeneration> {
  const id = crypto.randomUUID()
  const release = holdBlobsOfForm(new Set(request.referenceImages))
  try {
    const { record, completion } = await begin(id, async signal => {
      const wanted = { ...request, id, aspectRatio: aspectRatio === 'auto' ? undefined : aspectRatio }
      const record = await createRecord(wanted)
      try {
        await onRecordCreated?.(record)
      } catch (error) {
        await updateRecord(id, getErrorRecordUpdate(error))
        throw error
      }
      return { record, work: () => makeMissing(record, signal) }
    })
    setCurrentRecordId(id)
    const isHosted = shouldUseAsyncPath(record.model.provider)
    return {
      recordId: id,
      startedAt: record.createdAt,
      monitoring: isHosted ? { mode: 'polling', intervalMs: IMAGE_GENERATION_POLL_INTERVAL_MS } : { mode: 'direct' },
      completion,
    }
  } finally {
    release()
  }
}

/** For callers who follow the record. */
export async function createAndGenerate(request: PictureRequest): Promise<string> {
  return (await startImageGeneration(request)).recordId
}

/** Asks the service what has become of an order. */
export async function resumeGeneration(recordId: string): Promise<ImageGeneration | null> {
  const { completion } = await begin(recordId, async signal => {
    const record = await readRecord(recordId)
    if (!record.taskId) throw new Error('No task ID found for this record')
    requireHostedCredential()
    return { record, work: () => followHostedTask(record, signal) }
  })
  return completion
}

/** Orders what is missing, unless the last order turns out to have brought it. Resolves when that has begun. */
export async function retryGeneration(recordId: string): Promise<void> {
  await begin(recordId, async signal => {
    const record = await readRecord(recordId)
    if (shouldUseAsyncPath(record.model.provider)) requireHostedCredential()
    await updateRecord(recordId, { status: 'generating', ...NO_ERROR })
    return {
      record,
      async work() {
        // A failed item is only known of an order that has ended; any other may have gone on after its record failed.
        if (!record.taskId || record.errorItemUuid) return makeMissing(record, signal)
        const latest = await followHostedTask(record, signal).catch(error => {
          if (isUnknownTask(error)) return { ...record, status: 'error' as const }
          throw error
        })
        return latest?.status === 'error' ? makeMissing(latest, signal) : latest
      },
    }
  })
}

function makeMissing(record: ImageGeneration, signal: AbortSignal): Promise<ImageGeneration | null> {
  if (countMissing(record) === 0) return updateRecord(record.id, { status: 'done', ...NO_ERROR })
  return shouldUseAsyncPath(record.model.provider)
    ? orderHostedPictures(record, signal)
    : keepPageFor(paintPictures(record, signal)) // Nobody could ask for them later.
}

interface Prepared {
  record: ImageGeneration
  work(): Promise<ImageGeneration | null>
}

/** Nobody else begins anything from the first moment on, until the work has ended or could not be prepared. */
async function begin(recordId: string, prepare: (signal: AbortSignal) => Promise<Prepared>) {
  const run = beginRun(recordId)
  try {
    const { record, work } = await prepare(run.signal)
    const completion = finish(run, work)
    completion.catch(error => log.error('What came of a request for pictures could not be stored:', error))
    return { record, completion }
  } catch (error) {
    endRun(run)
    throw error
  }
}

async function finish(run: PictureRun, work: Prepared['work']): Promise<ImageGeneration | null> {
  try {
    run.signal.throwIfAborted()
    return await work()
  } catch (error) {
    if (run.signal.aborted) return null
    log.error('Pictures could not be made:', error)
    return await updateRecord(run.recordId, getErrorRecordUpdate(error))
  } finally {
    endRun(run)
  }
}

async function readRecord(id: string): Promise<ImageGeneration> {
  const record = await platform.getImageGenerationStorage().getById(id)
  if (!record) throw new Error('Record not found')
  return record
}
