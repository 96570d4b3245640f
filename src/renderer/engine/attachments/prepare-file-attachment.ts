import { normalizeFilePreprocessFailure } from '../../../shared/errors/file-preprocess-errors'
import { AttachmentService } from '../../platform/attachments/attachment-service'
import { platform } from '../../platform/desktop/platform'
import { getLogger } from '../../platform/logging/logger'
import { storage } from '../../platform/storage'
import type { PreprocessedFile } from '../../platform/ui-state/draft-files'
import { analyzePickedAsset } from './analyze-picked-asset'
import { type PrepareOptions, parsePickedAsset } from './parse-picked-asset'
import { reportFilePreprocessFailure } from './report-failure'

const log = getLogger('session-helpers')

const attachmentService = new AttachmentService<PrepareOptions>({
  storage,
  storeRawCopy: (file, key) => platform.storeRawCopy(file, key),
  parse: parsePickedAsset,
  analyze: analyzePickedAsset,
})

/** Makes a picked file ready for a message. It never rejects: a failure is a result with an error code. */
export async function prepareFileAttachment(file: File, options: PrepareOptions): Promise<PreprocessedFile> {
  try {
    return { ...(await attachmentService.prepareOrThrow(file, options)), file }
  } catch (error) {
    const failure = normalizeFilePreprocessFailure(error)
    if (!options.signal.aborted) {
      log.error(`Failed to preprocess file "${file.name}":`, failure.originalError ?? failure)
      reportFilePreprocessFailure(file, failure)
    }
    return { file, content: '', storageKey: '', error: failure.code }
  }
}
