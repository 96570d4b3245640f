// The parser of the hosted service: a file goes up, and its text comes back.
import { openAsBlob } from 'node:fs'
import { stat } from 'node:fs/promises'
import { z } from 'zod'
import { KNOWLEDGE_BASE_MAX_FILE_SIZE } from '../../../../shared/errors/knowledge-base-errors'
import type { HostedServiceFetch } from '../../../../shared/models/call/model-dependencies'
import { getParlaneAPIOrigin } from '../../../../shared/models/hosted-service'
import { getLogger } from '../../../logging/logger'

const log = getLogger('knowledge-base:remote-file-parser')

const UploadSchema = z.object({ data: z.object({ url: z.string(), filename: z.string() }) })
const ParsedSchema = z.object({ data: z.object({ uuid: z.string(), content: z.string() }) })

export class ParlaneParser {
  constructor(
    private readonly afetch: HostedServiceFetch,
    private readonly getCredential: () => string | undefined,
  ) {}

  async parse(path: string, file: { filename: string; mimeType: string }, signal: AbortSignal): Promise<string> {
    const credential = this.getCredential()
    if (!credential) throw new Error('parser_sign_in_required') // the name of its text
    const { size } = await stat(path)
    if (size > KNOWLEDGE_BASE_MAX_FILE_SIZE) {
      throw new Error(`File too large: ${size} bytes (max: ${KNOWLEDGE_BASE_MAX_FILE_SIZE})`)
    }
    log.info(`[REMOTE] Starting remote parsing for: ${file.filename}`)
    const ask = async <Answer>(name: string, body: object, schema: z.ZodType<Answer>) => {
      const response = await this.afetch(
        `${getParlaneAPIOrigin()}/api/files/${name}`,
        {
          method: 'POST',
          headers: { Authorization: credential, 'Content-Type': 'application/json' },
          body: JSON.stringify({ serviceKey: credential, ...body }),
          signal,
        },
        { parseParlaneRemoteError: true },
      )
      return schema.parse(await response.json())
    }
    const { data: place } = await ask('generate-upload-url', { filename: file.filename }, UploadSchema)
    await uploadFileFromPath(path, place.url, file.mimeType, signal)
    const request = { filename: place.filename, filetype: file.mimeType, returnContent: true }
    const { data } = await ask('create', request, ParsedSchema)
    log.info(`[REMOTE] Remote parsing completed for: ${file.filename}, UUID: ${data.uuid}`)
    return data.content
  }
}

/** Goes to a storage service, which gets no credential. */
async function uploadFileFromPath(path: string, url: string, mimeType: string, signal: AbortSignal): Promise<void> {
  const headers = { 'Content-Type': mimeType || 'application/octet-stream' }
  const { ok, status } = await fetch(url, { method: 'PUT', headers, body: await openAsBlob(path), signal })
  if (!ok) throw new Error(`File upload failed with status ${status}`)
}
