// The service that answers people who have signed in to OpenAI with their subscription. It knows one format and always
// streams, so what the SDK asks for is changed on its way.
import { z } from 'zod'
import { addresses } from '../../addresses'
import { parseRecord } from '../../records'

const CODEX_ENDPOINT = `${addresses.codexOrigin}/backend-api/codex/responses`
const DEFAULT_INSTRUCTIONS = 'You are a helpful assistant.'

export async function sendToCodex(
  send: typeof globalThis.fetch,
  input: Parameters<typeof globalThis.fetch>[0],
  init: RequestInit,
): Promise<Response> {
  if (!shouldRewriteUrl(input)) return send(input, init)
  const request = typeof init.body === 'string' ? parseRecord(init.body) : undefined
  if (!request) return send(CODEX_ENDPOINT, init)
  const instructions = request.instructions || DEFAULT_INSTRUCTIONS
  const body = JSON.stringify({ ...request, store: false, instructions, stream: true })
  const response = await send(CODEX_ENDPOINT, { ...init, body })
  if (request.stream === true || !response.ok || !response.body) return response
  const result = await bufferCodexStream(response)
  return new Response(JSON.stringify(result), { headers: { 'Content-Type': 'application/json' } })
}

export function shouldRewriteUrl(input: Parameters<typeof globalThis.fetch>[0]): boolean {
  const { pathname } = new URL(input instanceof Request ? input.url : String(input))
  return /\/v1\/responses|\/chat\/completions/.test(pathname)
}

const EventSchema = z.object({
  type: z.enum(['response.completed', 'response.done', 'response.incomplete', 'response.failed']),
  response: z.looseObject({ error: z.looseObject({}).nullish() }),
})

/** The whole reply, which stands in the last event of the stream, also when it was cut off or has failed. */
export async function bufferCodexStream(response: Response): Promise<Record<string, unknown>> {
  let result: Record<string, unknown> | undefined
  for (const line of (await response.text()).split(/\r?\n/)) {
    if (!line.startsWith('data: ')) continue
    const data = line.slice('data: '.length)
    if (data === '[DONE]') break
    const event = EventSchema.safeParse(parseRecord(data))
    if (event.success) result = event.data.response
  }
  result ??= { error: { message: 'Failed to parse streaming response from Codex endpoint' } }
  // The SDK reads only errors that have both.
  return result.error ? { ...result, error: { type: 'error', code: 'unknown', ...result.error } } : result
}
