/*
 * Sends a file to the hosted service with the key from the settings and turns the outcome into a
 * parse result. A missing key or a failed request comes back as an unsupported file with an error
 * code, not as an exception; only an abort is thrown to the caller.
 */
import {
  PARLANE_AI_PARSER_FAILED_ERROR,
  PARSER_SIGN_IN_REQUIRED_ERROR,
} from '../../../shared/errors/file-preprocess-errors'
import { ParlaneAIAPIError } from '../../../shared/errors/hosted-service-errors'
import type { LocalParseResult } from '../../../shared/files/local-parser'
import { parseByHostedService } from '../../../shared/models/hosted-parser'
import { rendererApplication } from '../../platform/application'
import { getLogger } from '../../platform/logging/logger'
import { getAfetch } from './hosted-requests'

const log = getLogger('remote-file-parser')

/** Has the hosted service read a file that only the page holds. */
export async function parseFileWithHostedService(file: File, signal: AbortSignal): Promise<LocalParseResult> {
  const { serviceKey: credential } = rendererApplication.settings.getSettings()
  if (!credential) return { isSupported: false, errorCode: PARSER_SIGN_IN_REQUIRED_ERROR }
  try {
    const names = { filename: file.name, mimeType: file.type }
    const text = await parseByHostedService(await getAfetch(), { file, ...names, credential, signal })
    return { isSupported: true, text }
  } catch (error) {
    // Has to come first: otherwise a cancelled read would be logged and returned as a failed one.
    signal.throwIfAborted()
    log.error(`"${file.name}" was not read:`, error)
    // The service's own error name is passed on where there is one; anything else becomes the
    // general failure.
    const errorCode = error instanceof ParlaneAIAPIError ? error.detail.name : PARLANE_AI_PARSER_FAILED_ERROR
    return { isSupported: false, errorCode }
  }
}
