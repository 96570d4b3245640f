// A direct request is one that the main process makes for the page, whose own must follow the browser's rules. The page
// starts it, then reads the answer's body piece by piece.
import { z } from 'zod'

export const DESKTOP_DIRECT_REQUEST_CHANNELS = {
  start: 'desktop-direct-request:start',
  read: 'desktop-direct-request:read',
  cancel: 'desktop-direct-request:cancel',
} as const

export const DirectRequestSchema = z.object({
  /** Chosen by the page; no two running requests share one. */
  requestId: z.string(),
  url: z.string(),
  method: z.string(),
  headers: z.record(z.string(), z.string()),
  /** "manual" answers a redirect as it is; otherwise the request follows it. */
  redirect: z.enum(['follow', 'manual']).optional(),
  body: z.union([z.string(), z.custom<Uint8Array>(value => value instanceof Uint8Array)]).optional(),
})
/** The code of a request that has failed before anything of it left this machine. */
export const NOT_SENT = 'ERR_NOT_SENT'

export type DirectRequest = z.infer<typeof DirectRequestSchema>

export interface DirectResponse {
  status: number
  statusText: string
  headers: [name: string, value: string][]
  hasBody: boolean
}

export type DirectRequestChunk = { done: true } | { done: false; chunk: Uint8Array }

export function serializeHeaders(headers: Headers): Record<string, string> {
  return Object.fromEntries(headers)
}
