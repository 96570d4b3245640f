import type { JSONRPCMessage, Transport } from '@modelcontextprotocol/client'
import type { MCPStdioTransportConfig } from '../../../shared/settings/settings'
import { platform } from '../../platform/desktop/platform'

/** The page's end of a server that the main process runs as a program. */
export class IPCStdioTransport implements Transport {
  onclose?: () => void
  onerror?: (error: Error) => void
  onmessage?: (message: JSONRPCMessage) => void
  /** With these two the library takes a server that doesn't answer its first question for an old one. */
  readonly stderr = null
  readonly pid = undefined
  /** What the server wrote to its error output, known when it has ended. */
  errorText = ''
  /** Nobody has asked it to. */
  hasEndedByItself = false

  private hasEnded = false
  private closing: Promise<void> | undefined
  private readonly subscriptions: (() => void)[]

  static async create(server: MCPStdioTransportConfig): Promise<IPCStdioTransport> {
    return new IPCStdioTransport(await platform.createMcpTransport(server))
  }

  private constructor(private readonly id: string) {
    this.subscriptions = [
      platform.onMcpTransportEvent(id, 'onmessage', (...messages) => {
        for (const message of messages) this.onmessage?.(message as JSONRPCMessage)
      }),
      platform.onMcpTransportEvent(id, 'onerror', message => this.onerror?.(new Error(message))),
      platform.onMcpTransportEvent(id, 'onclose', errorText => {
        this.errorText = errorText.trim()
        if (!this.closing) this.hasEndedByItself = true
        if (this.errorText) this.onerror?.(new Error(this.errorText))
        this.end()
      }),
    ]
  }

  start(): Promise<void> {
    return platform.startMcpTransport(this.id)
  }

  async send(message: JSONRPCMessage): Promise<void> {
    try {
      await platform.sendToMcpTransport(this.id, message)
    } catch (error) {
      if (!this.closing) this.hasEndedByItself = true // which is seen here first
      throw error
    }
  }

  /** Done when the program has ended. */
  close(): Promise<void> {
    this.closing ??= this.hasEnded
      ? Promise.resolve()
      : platform
          .closeMcpTransport(this.id)
          .catch(() => {}) // it has ended by itself just now
          .finally(() => this.end())
    return this.closing
  }

  private end(): void {
    if (this.hasEnded) return
    this.hasEnded = true
    for (const unsubscribe of this.subscriptions) unsubscribe()
    this.onclose?.()
  }
}
