// The parser of the hosted service: a file goes up, and its text comes back.
import { z } from 'zod'
import { KNOWLEDGE_BASE_MAX_FILE_SIZE } from '../errors/knowledge-base-errors'
import type { HostedServiceFetch } from './call/model-dependencies'
import { getParlaneAPIOrigin } from './hosted-service'

/**
 * Both schemas throw when a field is missing, so an odd reply fails at its own step.
 */
const UploadSchema = z.object({ data: z.object({ url: z.string(), filename: z.string() }) })
const ParsedSchema = z.object({ data: z.object({ uuid: z.string(), content: z.string() }) })

export interface HostedParseRequest {
  file: Blob
  filename: string
  mimeType: string
  credential: string
  signal: AbortSignal
}

/**
 * Three requests that build on one another: get an upload address, put the file there, have it
 * parsed. The last one names the file as the first reply did, not as the caller did. All share one
 * signal.
 */
export async function parseByHostedService(
  afetch: HostedServiceFetch,
  { file, filename, mimeType, credential, signal }: HostedParseRequest,
): Promise<string> {
  // A file of exactly the maximum size still passes; a larger one fails before a request is made.
  if (file.size > KNOWLEDGE_BASE_MAX_FILE_SIZE) {
    throw new Error(`File too large: ${file.size} bytes (max: ${KNOWLEDGE_BASE_MAX_FILE_SIZE})`)
  }
  const ask = async <Answer>(name: string, body: object, schema: z.ZodType<Answer>) => {
    const response = await afetch(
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
  const { data: place } = await ask('generate-upload-url', { filename }, UploadSchema)
  await upload(file, place.url, mimeType, signal)
  const { data } = await ask(
    'create',
    { filename: place.filename, filetype: mimeType, returnContent: true },
    ParsedSchema,
  )
  return data.content
}

/** Goes to a storage service, which gets no credential. */
async function upload(file: Blob, url: string, mimeType: string, signal: AbortSignal): Promise<void> {
  // An unknown type may be an empty string, which `??` would let through.
  const headers = { 'Content-Type': mimeType || 'application/octet-stream' }
  const { ok, status } = await fetch(url, { method: 'PUT', headers, body: file, signal })
  // `fetch` resolves for failure statuses too; without this check the service would be asked to
  // parse a file that never arrived.
  if (!ok) throw new Error(`File upload failed with status ${status}`)
}
