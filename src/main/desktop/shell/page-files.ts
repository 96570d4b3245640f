// The files of the page as answers to its browser.
import { readFile, stat } from 'node:fs/promises'
import type { IncomingMessage, OutgoingHttpHeaders } from 'node:http'
import { basename, extname, join, normalize } from 'node:path'
import { getContentType } from '../../../shared/files/media-types'
import { PAGE_POLICY } from '../../../shared/page-policy'

export interface Answer {
  status: number
  headers?: OutgoingHttpHeaders
  body?: string | Buffer
}

export async function answerFile(folder: string, path: string, request: IncomingMessage): Promise<Answer> {
  // Normalised as an absolute path it cannot climb out of the folder.
  const file = join(folder, normalize(decodeURIComponent(path)), path.endsWith('/') ? 'index.html' : '')
  const found = await stat(file).catch(() => null)
  if (!found?.isFile()) return { status: 404 }
  // The tag lets the browser keep the compiled code of unchanged scripts.
  const etag = `"${found.size}-${found.mtimeMs}"`
  const headers = { ...pageHeaders(extname(file)), etag }
  // Named after what they hold, so the next start need not ask whether they have changed, while we have much to do.
  if (path.startsWith('/assets/')) headers['cache-control'] = 'max-age=31536000, immutable'
  if (extname(file) === '.html' && basename(file) !== 'index.html') headers['content-security-policy'] = FRAME_POLICY
  if (request.headers['if-none-match'] === etag) return { status: 304, headers }
  return { status: 200, headers, body: await readFile(file) }
}

/** Its key may get another one. */
export function answerBlob(body: Buffer | null): Answer {
  return body
    ? { status: 200, headers: { ...pageHeaders('.txt'), 'cache-control': 'no-store' }, body }
    : { status: 404 }
}

export function pageHeaders(extension: string): OutgoingHttpHeaders {
  return {
    'cache-control': 'no-cache',
    'content-security-policy': `${PAGE_POLICY}; frame-ancestors 'none'`,
    'content-type': getContentType(extension),
    'cross-origin-resource-policy': 'same-origin',
    'x-content-type-options': 'nosniff',
  }
}

/** Pages that the program frames for what it does not trust. They have no rights in the program, wherever they are opened. */
const FRAME_POLICY = "frame-ancestors 'self'; sandbox allow-scripts allow-forms"
