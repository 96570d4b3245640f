// Web requests that the main process makes for the page, whose answers the page reads piece by piece.
import type { ReadableStreamDefaultReader } from 'node:stream/web'
import { z } from 'zod'
import {
  type DirectRequest,
  type DirectRequestChunk,
  DirectRequestSchema,
  type DirectResponse,
  NOT_SENT,
} from '../../shared/requests/direct-request'
import { checked } from '../door/door'
import type { Service } from '../door/services'
import { assertHttpUrl, request } from './network'

interface RunningRequest {
  controller: AbortController
  /** Stands for the page that started it. */
  owner: unknown
  reader?: ReadableStreamDefaultReader<Uint8Array>
}

export class DesktopDirectRequestManager {
  private readonly requests = new Map<string, RunningRequest>()

  constructor(private readonly fetch = request) {}

  async start(
    owner: unknown,
    { requestId, url, method, headers, body, redirect }: DirectRequest,
  ): Promise<DirectResponse> {
    if (this.requests.has(requestId)) throw new Error(`Desktop direct request already exists: ${requestId}`)
    assertHttpUrl(new URL(url))
    const running: RunningRequest = { controller: new AbortController(), owner }
    this.requests.set(requestId, running)
    try {
      const response = await this.fetch(url, { method, headers, body, redirect, signal: running.controller.signal })
      running.reader = response.body?.getReader()
      if (!running.reader) this.deleteIfCurrent(requestId, running)
      return {
        status: response.status,
        statusText: response.statusText,
        headers: [...response.headers],
        hasBody: running.reader !== undefined,
      }
    } catch (error) {
      this.deleteIfCurrent(requestId, running)
      throw explainUnsent(error)
    }
  }

  async read(owner: unknown, requestId: string): Promise<DirectRequestChunk> {
    const running = this.getOwnedRequest(owner, requestId)
    try {
      const piece = await running.reader?.read()
      if (piece && !piece.done) return { done: false, chunk: piece.value }
    } catch (error) {
      this.deleteIfCurrent(requestId, running)
      throw error
    }
    this.deleteIfCurrent(requestId, running)
    return { done: true }
  }

  /** One that has ended already is no fault. */
  cancel(owner: unknown, requestId: string): void {
    if (this.requests.has(requestId)) this.abort(requestId, this.getOwnedRequest(owner, requestId), 'aborted')
  }

  cancelAll(): void {
    for (const [requestId, running] of this.requests) this.abort(requestId, running, 'renderer unavailable')
  }

  private abort(requestId: string, running: RunningRequest, reason: string): void {
    this.deleteIfCurrent(requestId, running)
    running.controller.abort()
    running.reader?.cancel(reason).catch(() => {}) // it fails with the abort, which nobody waits for any more
  }

  private getOwnedRequest(owner: unknown, requestId: string): RunningRequest {
    const running = this.requests.get(requestId)
    if (!running) throw new Error(`Desktop direct request not found: ${requestId}`)
    if (running.owner !== owner) {
      throw new Error(`Desktop direct request belongs to another renderer: ${requestId}`)
    }
    return running
  }

  /** A newer request may have the same id. */
  private deleteIfCurrent(requestId: string, running: RunningRequest): void {
    if (this.requests.get(requestId) === running) this.requests.delete(requestId)
  }
}

/** Whoever pays for a request has to know whether the service can have it. */
function explainUnsent(error: unknown): unknown {
  const cause = error instanceof Error ? error.cause : undefined
  if (!(cause instanceof Error)) return error
  // A name can have several addresses, each of which was tried.
  const attempts: readonly { syscall?: string }[] = cause instanceof AggregateError ? cause.errors : [cause]
  const isUnsent = attempts.every(({ syscall = '' }) => ['getaddrinfo', 'connect'].includes(syscall))
  return isUnsent ? Object.assign(new Error(cause.message || 'connect failed', { cause }), { code: NOT_SENT }) : error
}

export function createDirectRequestService(): Service {
  const manager = new DesktopDirectRequestManager()
  const endAll = () => manager.cancelAll()
  const id = z.string()
  return {
    name: 'Direct requests',
    answers: {
      'desktop-direct-request:start': checked(DirectRequestSchema, ({ pageGone }, start) => {
        pageGone.addEventListener('abort', endAll)
        return manager.start(pageGone, start)
      }),
      'desktop-direct-request:read': checked(id, ({ pageGone }, requestId) => manager.read(pageGone, requestId)),
      'desktop-direct-request:cancel': checked(id, ({ pageGone }, requestId) => manager.cancel(pageGone, requestId)),
    },
  }
}
