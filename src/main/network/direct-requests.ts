// Web requests that the main process makes for the page, whose answers the page reads piece by piece.
import type { ReadableStreamDefaultReader } from 'node:stream/web'
import { z } from 'zod'
import {
  type DirectRequest,
  type DirectRequestChunk,
  DirectRequestSchema,
  type DirectResponse,
} from '../../shared/requests/direct-request'
import { onPageGone } from '../shell/page-gone'
import type { ShellWindow } from '../shell/shell'
import { checked } from '../startup/door'
import type { Service } from '../startup/services'
import { assertHttpUrl, request } from './network'

interface RunningRequest {
  controller: AbortController
  /** The page that started it. */
  ownerId: number
  reader?: ReadableStreamDefaultReader<Uint8Array>
}

export class DesktopDirectRequestManager {
  private readonly requests = new Map<string, RunningRequest>()

  constructor(private readonly fetch = request) {}

  async start(ownerId: number, { requestId, url, method, headers, body }: DirectRequest): Promise<DirectResponse> {
    if (this.requests.has(requestId)) throw new Error(`Desktop direct request already exists: ${requestId}`)
    assertHttpUrl(new URL(url))
    const running: RunningRequest = { controller: new AbortController(), ownerId }
    this.requests.set(requestId, running)
    try {
      const response = await this.fetch(url, { method, headers, body, signal: running.controller.signal })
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
      throw error
    }
  }

  async read(ownerId: number, requestId: string): Promise<DirectRequestChunk> {
    const running = this.getOwnedRequest(ownerId, requestId)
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
  cancel(ownerId: number, requestId: string): void {
    if (this.requests.has(requestId)) this.abort(requestId, this.getOwnedRequest(ownerId, requestId), 'aborted')
  }

  /** Ends all requests of a page that is gone. */
  cancelOwner(ownerId: number): void {
    for (const [requestId, running] of this.requests) {
      if (running.ownerId === ownerId) this.abort(requestId, running, 'renderer unavailable')
    }
  }

  private abort(requestId: string, running: RunningRequest, reason: string): void {
    this.deleteIfCurrent(requestId, running)
    running.controller.abort()
    running.reader?.cancel(reason).catch(() => {}) // it fails with the abort, which nobody waits for any more
  }

  private getOwnedRequest(ownerId: number, requestId: string): RunningRequest {
    const running = this.requests.get(requestId)
    if (!running) throw new Error(`Desktop direct request not found: ${requestId}`)
    if (running.ownerId !== ownerId) {
      throw new Error(`Desktop direct request belongs to another renderer: ${requestId}`)
    }
    return running
  }

  /** A newer request may have the same id. */
  private deleteIfCurrent(requestId: string, running: RunningRequest): void {
    if (this.requests.get(requestId) === running) this.requests.delete(requestId)
  }
}

export function createDirectRequestService(): Service {
  const manager = new DesktopDirectRequestManager()
  // Each page that a window loads is an owner of its own.
  const owners = new WeakMap<ShellWindow, number>()
  let pages = 0
  const ownerOf = (window: ShellWindow) => {
    const known = owners.get(window)
    if (known) return known
    owners.set(window, ++pages)
    onPageGone(window, () => {
      manager.cancelOwner(owners.get(window) ?? 0)
      owners.set(window, ++pages)
    })
    return pages
  }

  const id = z.string()
  return {
    name: 'Direct requests',
    answers: {
      'desktop-direct-request:start': checked(DirectRequestSchema, (window, start) =>
        manager.start(ownerOf(window), start),
      ),
      'desktop-direct-request:read': checked(id, (window, requestId) => manager.read(ownerOf(window), requestId)),
      'desktop-direct-request:cancel': checked(id, (window, requestId) => manager.cancel(ownerOf(window), requestId)),
    },
  }
}
