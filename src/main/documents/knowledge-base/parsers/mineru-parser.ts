// MinerU reads difficult documents on its own servers: a file goes up, and some time later its text comes down.
import { openAsBlob } from 'node:fs'
import { stat } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import { addresses } from '../../../../shared/addresses'
import type { Outcome } from '../../../../shared/knowledge-base/requests'
import { boundedAnswer } from '../../../../shared/requests/bounded-answer'
import { getLogger } from '../../../logging/logger'
import { prepareFetch } from '../../../network/network'
import type { DocumentParser } from './parser'

/** Bytes. */
const MAX_FILE_SIZE = 200 * 1024 * 1024
const MAX_POLL_ATTEMPTS = 30
const POLL_INTERVAL_MS = 10_000

const log = getLogger('knowledge-base:mineru-parser')

type MineruErrorCode =
  'AUTH_FAILED' | 'FILE_TOO_LARGE' | 'UNSUPPORTED_FORMAT' | 'PARSE_FAILED' | 'NETWORK_ERROR' | 'TIMEOUT'

export class MineruError extends Error {
  override name = 'MineruError'

  constructor(
    message: string,
    readonly code: MineruErrorCode,
  ) {
    super(message)
  }
}

const ERROR_CODES = new Map<string, MineruErrorCode>([
  ['A0202', 'AUTH_FAILED'],
  ['A0211', 'AUTH_FAILED'],
  ['-60005', 'FILE_TOO_LARGE'],
  ['-60006', 'FILE_TOO_LARGE'],
  ['-60002', 'UNSUPPORTED_FORMAT'],
  ['-60010', 'PARSE_FAILED'],
])
const mapErrorCode = (code: unknown) => ERROR_CODES.get(String(code)) ?? 'NETWORK_ERROR'

interface Answer {
  /** The HTTP status. */
  status: number
  /** 0 when all is well; a refused token is told by `msgCode` alone. */
  code?: unknown
  msgCode?: unknown
  msg?: string
  data?: { batch_id?: string; file_urls?: string[]; extract_result?: Extraction[] }
}

interface Extraction {
  data_id?: string
  /** "done", "failed", or how far it is. */
  state?: string
  err_msg?: string
  full_zip_url?: string
}

export class MineruParser implements DocumentParser {
  constructor(
    private readonly apiToken: string,
    private readonly pollInterval = POLL_INTERVAL_MS,
  ) {}

  async parse(path: string, { filename }: { filename: string }, signal: AbortSignal): Promise<string> {
    const dataId = `parlane-${crypto.randomUUID()}`
    log.info(`[MINERU] Starting parse for ${filename} (dataId=${dataId})`)
    const { size } = await stat(path)
    if (size > MAX_FILE_SIZE) {
      throw new MineruError(`File too large: ${size} bytes (max: ${MAX_FILE_SIZE})`, 'FILE_TOO_LARGE')
    }
    const { batchId, uploadUrl } = await this.getBatchUploadUrl(filename, dataId, signal)
    await uploadFile(path, uploadUrl, signal)
    const { full_zip_url: resultUrl } = await this.pollBatchResult(batchId, dataId, signal)
    if (!resultUrl) throw new MineruError('No result URL returned from MinerU', 'PARSE_FAILED')
    const text = await downloadAndExtract(resultUrl, signal)
    log.info(`[MINERU] Parse completed for ${filename}, content length=${text.length}`)
    return text
  }

  private async getBatchUploadUrl(name: string, dataId: string, signal: AbortSignal) {
    const answer = await ask(
      this.apiToken,
      '/file-urls/batch',
      { files: [{ name, data_id: dataId }], model_version: 'vlm', enable_formula: true, enable_table: true },
      signal,
    )
    const { batch_id: batchId, file_urls: [uploadUrl] = [] } = readData(answer, 'Failed to get upload URL')
    if (!batchId || !uploadUrl) throw new MineruError('Failed to get upload URL', 'NETWORK_ERROR')
    return { batchId, uploadUrl }
  }

  private async pollBatchResult(batchId: string, dataId: string, signal: AbortSignal): Promise<Extraction> {
    for (let attempt = 1; attempt <= MAX_POLL_ATTEMPTS; attempt++) {
      await wait(this.pollInterval, undefined, { signal })
      const answer = await ask(this.apiToken, `/extract-results/batch/${batchId}`, undefined, signal)
      const { extract_result: results = [] } = readData(answer, 'Failed to get result')
      const result = results.find(({ data_id }) => data_id === dataId)
      if (!result) {
        log.info(`[MINERU] Result not found yet for dataId=${dataId}, attempt ${attempt}/${MAX_POLL_ATTEMPTS}`)
      } else if (result.state === 'done') return result
      else if (result.state === 'failed') throw new MineruError(result.err_msg || 'Parsing failed', 'PARSE_FAILED')
    }
    throw new MineruError(`Polling timeout after ${(MAX_POLL_ATTEMPTS * this.pollInterval) / 1000} seconds`, 'TIMEOUT')
  }
}

/** Whether the service takes the token. */
export async function testMineruConnection(apiToken: string): Promise<Outcome> {
  try {
    const request = { files: [], model_version: 'vlm' }
    const answer = await ask(apiToken, '/file-urls/batch', request, AbortSignal.timeout(30_000))
    if (mapErrorCode(answer.msgCode) === 'AUTH_FAILED') return { success: false, error: 'Token invalid or expired' }
    if (answer.status >= 400) throw new Error(`The service answered with status ${answer.status}`)
    return { success: true }
  } catch (error) {
    return { success: false, error: `Network error: ${error instanceof Error ? error.message : error}` }
  }
}

/** Sends a body, or asks for what is there. Failures are told in the answer, whatever its status. */
async function ask(apiToken: string, path: string, body: object | undefined, signal: AbortSignal): Promise<Answer> {
  await prepareFetch()
  const headers = { Authorization: `Bearer ${apiToken}`, ...(body && { 'Content-Type': 'application/json' }) }
  const response = await fetch(addresses.mineruApi + path, {
    method: body ? 'POST' : 'GET',
    headers,
    body: body && JSON.stringify(body),
    signal,
  })
  return { ...((await boundedAnswer(response).json()) as object), status: response.status }
}

function readData({ code, msgCode, msg, data }: Answer, failure: string): NonNullable<Answer['data']> {
  if (code === 0) return data ?? {}
  throw new MineruError(msg || failure, mapErrorCode(code ?? msgCode))
}

/** The storage refuses a "Content-Type", and a blob without a type brings none. */
async function uploadFile(path: string, url: string, signal: AbortSignal): Promise<void> {
  const { ok, status } = await fetch(checkAddress(url), { method: 'PUT', body: await openAsBlob(path), signal })
  if (!ok) throw new MineruError(`File upload failed with status ${status}`, 'NETWORK_ERROR')
}

async function downloadAndExtract(url: string, signal: AbortSignal): Promise<string> {
  const response = await fetch(checkAddress(url), { signal })
  if (!response.ok) throw new MineruError(`Failed to download result: ${response.status}`, 'NETWORK_ERROR')
  const { Archive } = await import('../../files/parsing/archive')
  const result = boundedAnswer(response, MAX_FILE_SIZE, 'The result is too large')
  const archive = await Archive.fromBytes(new Uint8Array(await result.arrayBuffer()))
  const [first] = findMarkdownFiles(archive.names)
  if (!first) throw new MineruError('No markdown file found in result', 'PARSE_FAILED')
  return archive.readText(first)
}

/** As one meets them who goes through each folder by name. */
export function findMarkdownFiles(names: readonly string[]): string[] {
  const inOrder = (one: string, other: string) => (one < other ? -1 : Number(one > other))
  // A folder stands where its name does: the sign between names must come before all others.
  const toKey = (name: string) => name.replaceAll('/', '\0')
  return names.filter(name => name.endsWith('.md')).sort((one, other) => inOrder(toKey(one), toKey(other)))
}

/** The service names where files go and come from; none of that may go in the clear where the service itself doesn't. */
function checkAddress(url: string): string {
  const { protocol } = new URL(url)
  if (protocol === 'https:' || (protocol === 'http:' && addresses.mineruApi.startsWith('http:'))) return url
  throw new MineruError('The service named an address that is not safe', 'NETWORK_ERROR')
}
