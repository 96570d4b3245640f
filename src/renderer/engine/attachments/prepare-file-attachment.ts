/*
 * Prepares a picked file with an AttachmentService that is given the parser, the analysis and the
 * storage, and turns failures into results with a code. When the storage is full, it frees
 * orphaned blobs and tries a second and last time. Final failures pass through refuse, which logs
 * and reports them unless the file was given up meanwhile.
 */
import {
  FILE_STORAGE_QUOTA_EXCEEDED_ERROR,
  FilePreprocessFailure,
  normalizeFilePreprocessFailure,
} from '../../../shared/errors/file-preprocess-errors'
import { AttachmentService } from '../../platform/attachments/attachment-service'
import { platform } from '../../platform/desktop/platform'
import { getLogger } from '../../platform/logging/logger'
import { storage } from '../../platform/storage'
import type { PreprocessedFile } from '../../platform/ui-state/draft-files'
import { analyzePickedAsset } from './analyze-picked-asset'
import { tryFreeOrphanedBlobs } from './clean-up-blobs'
import { type PrepareOptions, parsePickedAsset } from './parse-picked-asset'
import { reportFilePreprocessFailure } from './report-failure'

const log = getLogger('session-helpers')

const attachmentService = new AttachmentService<PrepareOptions>({
  storage,
  // Wrapped in a function, so that the method keeps its platform object and is looked up at each
  // call.
  storeRawCopy: (file, key) => platform.storeRawCopy(file, key),
  parse: parsePickedAsset,
  analyze: analyzePickedAsset,
})

/** Makes a picked file ready for a message. It never rejects: a failure is a result with an error code. */
export async function prepareFileAttachment(file: File, options: PrepareOptions): Promise<PreprocessedFile> {
  const first = await tryToPrepare(file, { ...options, needsRawCopy: true })
  if (!(first instanceof FilePreprocessFailure)) return first
  // Only a full storage is worth a cleanup, and only while somebody still waits for the file.
  if (first.code !== FILE_STORAGE_QUOTA_EXCEEDED_ERROR || options.signal.aborted) {
    return refuse(file, first, options)
  }

  // The second attempt is made whatever comes of this. Undefined means that the cleanup failed,
  // while 0 is a cleanup that found nothing and is reported as such.
  const freed = await tryFreeOrphanedBlobs()
  const cleanup: Record<string, string> =
    freed === undefined ? { cleanup_outcome: 'cleanup_failed' } : { freed_blob_count: String(freed) }
  const second = await tryToPrepare(file, options)
  if (second instanceof FilePreprocessFailure) {
    return refuse(file, second, options, { quota_recovery: 'retry_failed', ...cleanup })
  }
  // People see no error here, but the first failure is still reported, marked as recovered.
  reportFilePreprocessFailure(file, first, { quota_recovery: 'recovered', ...cleanup })
  return second
}

async function tryToPrepare(file: File, options: PrepareOptions): Promise<PreprocessedFile | FilePreprocessFailure> {
  try {
    // The file comes last in the object, so that the result holds the very one that was picked.
    return { ...(await attachmentService.prepareOrThrow(file, options)), file }
  } catch (error) {
    return normalizeFilePreprocessFailure(error)
  }
}

function refuse(file: File, failure: FilePreprocessFailure, { signal }: PrepareOptions, tags?: Record<string, string>) {
  if (!signal.aborted) {
    log.error(`Failed to preprocess file "${file.name}":`, failure.originalError ?? failure)
    reportFilePreprocessFailure(file, failure, tags)
  }
  return { file, content: '', storageKey: '', error: failure.code }
}
