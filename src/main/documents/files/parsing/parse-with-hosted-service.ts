/*
 * Checks for a service key, readies the network and hands the file to `ParlaneParser`. Failures
 * inside the `try` come out as an `Error` whose message is a code and whose cause is the first
 * error.
 */
import { basename } from 'node:path'
import { ParlaneAIAPIError } from '../../../../shared/errors/hosted-service-errors'
import { prepareFetch } from '../../../network/network'
import { getSettings } from '../../../store/settings'
import { createMainAfetch } from '../../models/main-model-dependencies'

/** Sends the file up and gives its text. Fails with the code that tells people why. */
export async function parseWithHostedService(path: string, mimeType: string, signal: AbortSignal): Promise<string> {
  const { ParlaneParser } = await import('./remote-file-parser')
  const { serviceKey } = getSettings()
  if (!serviceKey) throw new Error('parser_sign_in_required')
  await prepareFetch()
  try {
    const parser = new ParlaneParser(createMainAfetch(), () => serviceKey)
    return await parser.parse(path, { filename: basename(path), mimeType }, signal)
  } catch (error) {
    // A file that can't be opened is no `ParlaneAIAPIError`, so it gets the general code.
    const code = error instanceof ParlaneAIAPIError ? error.detail.name : 'parlane_ai_parser_failed'
    throw new Error(code, { cause: error })
  }
}
