/*
 * Has the hosted service turn a local file into text, asking for the credential anew at each
 * parse.
 */
import { openAsBlob } from 'node:fs'
import type { HostedServiceFetch } from '../../../../shared/models/call/model-dependencies'
import { parseByHostedService } from '../../../../shared/models/hosted-parser'
import { getLogger } from '../../../logging/logger'

const log = getLogger('knowledge-base:remote-file-parser')

/** The hosted service's parser, for files of this machine. */
export class ParlaneParser {
  constructor(
    private readonly afetch: HostedServiceFetch,
    private readonly getCredential: () => string | undefined,
  ) {}

  async parse(path: string, names: { filename: string; mimeType: string }, signal: AbortSignal): Promise<string> {
    const credential = this.getCredential()
    // Stands before the file is opened; an empty credential fails like a missing one.
    if (!credential) throw new Error('parser_sign_in_required') // the name of its text
    log.info(`[REMOTE] Starting remote parsing for: ${names.filename}`)
    // The blob is backed by the file, whose bytes are read only when the blob is; if the file
    // changes before that, reading fails.
    const file = await openAsBlob(path)
    const text = await parseByHostedService(this.afetch, { ...names, file, credential, signal })
    log.info(`[REMOTE] Remote parsing completed for: ${names.filename}`)
    return text
  }
}
